import type { Effects } from "@client/core/loop/effects";
import type { State } from "@client/core/state/state";
import { backToPage, currentOrder } from "@client/editing/focus/focus-ops";
import { containerKind } from "@model/document/containers";
import { paragraphById } from "@model/document/paragraph";
import type { ShownId } from "./state";

export const noteParam = (id: ShownId | null | undefined) => ({
  p: "note-id",
  v: id === ":footnote" ? "footnote" : (id ?? null),
});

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
