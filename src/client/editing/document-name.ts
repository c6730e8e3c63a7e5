// A document without a name takes that of its title line.

import { type AppEvent, event } from "@client/core/loop/events";
import { editedScriptId, findScript } from "@client/core/records/script-records";
import type { State } from "@client/core/state/state";
import { paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { wordsOf } from "@model/outline/namesakes";
import { roleAllows } from "@model/sharing/rights";
import { isPlumetta } from "./paragraphs/kind-choices";

const firstId = (state: State) => state.document?.["paragraph-order"][0];

function naming(state: State): AppEvent | undefined {
  const id = isPlumetta(state) ? editedScriptId(state) : undefined;
  const script = id && findScript(state, id);
  if (!script || script.title?.trim() || !roleAllows(script.role, ":scripts/update")) return undefined;
  const line = paragraphById(state, firstId(state));
  const title = line?.kind === ":title" && wordsOf(line).trim();
  return title ? event(":scripts/name", { "script-id": id, title }) : undefined;
}

/** For a paragraph that the writer has ended by starting another. */
export const nameAfterTitle = (state: State, ended: ParagraphId | undefined): AppEvent | undefined =>
  ended === firstId(state) ? naming(state) : undefined;

/** For a caret that has come to a paragraph or, with null, leaves the document. */
export function nameAwayFromTitle(state: State, caretIn: ParagraphId | null): AppEvent | undefined {
  const others = state.edit?.collab?.sessions;
  // A co-writer may be in the middle of typing the title.
  return caretIn !== firstId(state) && !others?.size ? naming(state) : undefined;
}
