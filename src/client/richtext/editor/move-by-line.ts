import { TextSelection } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import type { FieldProps } from "../field-props";
import { caretPointForLineMove, caretRect, fieldOffsetAtPoint } from "../text-offsets";

/** The column that Up and Down keep for as long as the caret stands where they have put it. */
const columns = new WeakMap<EditorView, { readonly head: number; readonly x: number }>();

/** The end of a wrapped line and the start of the next one are one offset; only the browser knows which is meant. */
function isAtLineEnd({ dom }: EditorView, head: number): boolean {
  if (head === 0 || caretRect(dom, head - 1).top === caretRect(dom, head).top) return false;
  const selection = document.getSelection();
  if (!selection?.anchorNode || !selection.focusNode) return false;
  const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
  selection.modify("extend", "backward", "lineboundary");
  const hasMoved = selection.focusNode !== focusNode || selection.focusOffset !== focusOffset;
  selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
  return hasMoved;
}

/**
 * Up and Down in a text that runs over a page break. To the browser the end of the last line before the break and the
 * start of the next page are one place, so it would skip that line if it is short, and forget the column.
 */
export function moveByLine(view: EditorView, { paragraphId }: FieldProps, chord: string): boolean {
  const [, extending, way] = /^(S-)?Arrow(Up|Down)$/.exec(chord) ?? [];
  if (!way || !paragraphId || !view.dom.querySelector(".inset-page-break")) return false;
  const { doc, selection, tr } = view.state;
  const { anchor, head } = selection;
  const from = isAtLineEnd(view, head) ? head - 1 : head;
  const [ownX, y] = caretPointForLineMove(paragraphId, from, way === "Up" ? ":up" : ":down");
  const kept = columns.get(view);
  const x = kept?.head === head ? kept.x : ownX;
  const target = fieldOffsetAtPoint(x, y, paragraphId);
  // On the first and the last line there is nowhere to go.
  if (way === "Up" ? target >= from : target <= from) return false;
  view.dispatch(
    tr.setSelection(TextSelection.create(doc, extending ? anchor : target, target)).scrollIntoView(),
  );
  columns.set(view, { head: target, x });
  return true;
}
