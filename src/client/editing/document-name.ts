// A document without a name takes that of its title line, and follows what is corrected there.

import { type AppEvent, event } from "@client/core/loop/events";
import { editedScriptId, findScript, type ScriptId } from "@client/core/records/script-records";
import { openDraftId } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { PathOperation } from "@model/operations/types";
import { wordsOf } from "@model/outline/namesakes";
import { roleAllows } from "@model/sharing/rights";
import { isPlumetta } from "./paragraphs/kind-choices";

declare module "@client/core/state/state" {
  interface EditState {
    /** What the title line and the script were both called. Who has named the script otherwise since keeps that name. */
    readonly "title-name"?: string;
  }
}

/** Whether "Duplicate" has named the script, in any language. It is called so until its title line is another. */
const isCopyOf = (title: string, name = ""): boolean =>
  ["copy", "copie"].some((word) => name === `${title} (${word})`);

const firstId = (state: State) => state.document?.["paragraph-order"][0];

const namedScript = (state: State) => {
  const id = isPlumetta(state) ? editedScriptId(state) : undefined;
  return id && findScript(state, id);
};

function titleIn(state: State): string {
  const line = paragraphById(state, firstId(state));
  return line?.kind === ":title" ? wordsOf(line).trim() : "";
}

function naming(state: State): AppEvent | undefined {
  const script = namedScript(state);
  if (!script?.id || !roleAllows(script.role, ":scripts/update")) return undefined;
  const name = script.title?.trim();
  // A copy is for trying things out, and a teacher knows a student's by the assignment's name.
  const isOwn = script["master-id"] === openDraftId(state) && !script.info?.["assigned-to"];
  // Without a line nobody hears that it was renamed elsewhere. It follows once the caret moves on after that.
  const follows = isOwn && state.edit?.["subscribed?"] && name === state.edit["title-name"];
  if (name && !follows) return undefined;
  const title = titleIn(state);
  const isOther = title && title !== name && !isCopyOf(title, name);
  return isOther ? event(":scripts/name", { "script-id": script.id, title }) : undefined;
}

/** For a script that is called as its title line is. */
export const keepTitleOps = (state: State, id: ScriptId, title: string): readonly PathOperation[] =>
  editedScriptId(state) === id && state.edit?.["title-name"] !== title
    ? [setAt([":edit", ":title-name"], title)]
    : [];

/** For a caret that has come to a paragraph. */
export function titleSeenOps(state: State, caretIn: ParagraphId): readonly PathOperation[] {
  const script = caretIn === firstId(state) ? namedScript(state) : undefined;
  const name = script?.title?.trim();
  if (!script?.id || !name) return [];
  const title = titleIn(state);
  return name === title || isCopyOf(title, name) ? keepTitleOps(state, script.id, name) : [];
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
