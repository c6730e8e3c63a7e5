import { type AppEvent, event, type HandlerContext } from "@client/core/loop/events";
import {
  displayTitle,
  draftToOpen,
  editedAt,
  findScript,
  type Script,
} from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import type { State } from "@client/core/state/state";
import { fuzzySearch } from "@client/ui/lists/fuzzy";
import { keys } from "@model/data";

const mainDraftOf = (script: Script) => draftToOpen(script, undefined) ?? script["master-id"];

/** The last edited first. */
export function knownScripts(state: State): readonly Script[] {
  const ids = new Set([...keys(state.scripts), ...keys(state["scripts/stale"])]);
  return [...ids]
    .flatMap((id) => findScript(state, id) ?? [])
    .filter((script) => !script["deleted-at"] && mainDraftOf(script))
    .sort((a, b) => editedAt(b) - editedAt(a));
}

export const bestScript = (
  { state, text }: Pick<HandlerContext, "state" | "text">,
  query: string,
): Script | undefined =>
  fuzzySearch(query, knownScripts(state), (script) => displayTitle(script, text), { limit: 1 })[0]?.item;

export const openScript = (script: Script): AppEvent =>
  event(":transition", { topic: topic(":drafts", mainDraftOf(script)!) });
