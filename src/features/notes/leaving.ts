import type { Effects } from "@client/core/loop/effects";
import type { State } from "@client/core/state/state";
import { backToPage, currentOrder, focusedId } from "@client/editing/focus/focus-ops";
import { containerKind } from "@model/document/containers";
import { paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { noteById } from "@model/notes/note-ops";
import type { ShownId } from "./state";

export const noteParam = (id: ShownId | null | undefined) => ({
  p: "note-id",
  v: id === ":footnote" ? "footnote" : (id ?? null),
});

/** Of several open ones, that in which the writer is. */
export const writtenNoteId = (state: State): ParagraphId | undefined =>
  noteById(state, String(currentOrder(state)[2] ?? focusedId(state)))?.id;

/** No key may go on into a note that is no longer shown, and the script gets its tools back. */
export function leaveNoteEffects(state: State, isLeft: (id: unknown) => boolean = () => true): Effects {
  const path = currentOrder(state);
  const isElsewhere = path[1] === ":paragraphs" && paragraphById(state, String(path[2]));
  const kind = containerKind(state, path);
  const isInNote =
    kind === ":note" || kind === ":source-content" || (path[1] === ":paragraphs" && !isElsewhere);
  const { "focus-id": focused, blurred } = state.edit?.selection ?? {};
  // The title isn't in the note's own order.
  if (!isInNote || !isLeft(path[2] ?? focused ?? blurred?.["paragraph-id"])) return {};
  return backToPage(state);
}
