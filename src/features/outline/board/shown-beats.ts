import { isDocumentFlavour } from "@client/core/state/accessors";
import { accountSetting } from "@client/core/state/account-settings";
import type { State } from "@client/core/state/state";
import { lookup } from "@model/data";
import { type Paragraph, paragraphById } from "@model/document/paragraph";
import { keysOn } from "@model/outline/cards";
import type { Ids } from "@model/outline/outline";
import { referencedIds } from "../cards/card-parts";
import { type BoardSettings, hiddenBeats } from "../queries";
import { knownCard } from "../season/season-state";

/** What the board's filter has switched on, as far as it still exists. */
export const filterIds = (state: State): Ids =>
  keysOn(state.edit?.cards?.filter?.refs).filter((id) => knownCard(state, id));

type Wanted = {
  readonly settings: BoardSettings | undefined;
  readonly filter: Ids;
  readonly me: string | undefined;
  /** Documents have no key blocks, but the writer may have highlighted key beats in an earlier build. */
  readonly isDocument: boolean | undefined;
};

/** Whether the beat is among those that the toolbar's highlights and the filter single out. */
export function isSingledOut(
  beat: Paragraph | undefined,
  { settings, filter, me, isDocument }: Wanted,
): boolean {
  if (settings?.["key-beats?"] && !isDocument && !beat?.["key-beat?"]) return false;
  if (settings?.["my-beats?"] && !lookup(beat?.assignees, me ?? "")) return false;
  return filter.length === 0 || filter.some((id) => id === beat?.id || referencedIds(beat).includes(id));
}

/** Those of the beats whose cards the writer sees: none that hide under others or that a filter leaves out. */
export function shownBeats(state: State, ids: Ids): Ids {
  const hidden = hiddenBeats(state.edit?.paragraphs, state.document);
  const wanted = {
    // Safe: only the board's toolbar writes there.
    settings: accountSetting(state, [":board"]) as BoardSettings | undefined,
    filter: filterIds(state),
    me: state["current-account"]?.id,
    isDocument: isDocumentFlavour(state),
  };
  return ids.filter((id) => !hidden.includes(id) && isSingledOut(paragraphById(state, id), wanted));
}

export const selectedBeats = (state: State): Ids =>
  shownBeats(state, state.edit?.outline?.board?.["beat-selection"]?.selected ?? []);
