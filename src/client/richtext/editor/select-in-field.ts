import { type EditorState, TextSelection, type Transaction } from "prosemirror-state";
import type { FieldSelection } from "../commands";
import type { ReferenceKind } from "../marks/mark-html";
import { positionsOf } from "./editor-document";

// Transactions that place the field's selection.

export const select = (transaction: Transaction, selection: FieldSelection): Transaction =>
  transaction.setSelection(TextSelection.create(transaction.doc, ...positionsOf(transaction.doc, selection)));

/** A transaction that has selected what the argument names, if it names anything. */
export function selecting(state: EditorState, selection: FieldSelection | null | undefined): Transaction {
  if (!selection || (selection.offset ?? selection.anchor ?? undefined) === undefined) return state.tr;
  const [anchor, head] = positionsOf(state.doc, selection);
  const { from, to } = state.selection;
  // Setting the same selection would forget the styles that were chosen for the next letter.
  const isSame = from === Math.min(anchor, head) && to === Math.max(anchor, head);
  return isSame ? state.tr : select(state.tr, selection);
}

const triggers = { tag: "#", mention: "@", "container-ref": "/" } as const;

/** Puts a reference in place of the sign that opened its picker, or of what is `written` there. */
export function insertReference(
  { tr, doc, schema, selection }: EditorState,
  kind: Exclude<ReferenceKind, "footnote">,
  offset: number,
  target: unknown,
  written: string = triggers[kind],
): Transaction {
  const type = schema.nodes[kind];
  if (!type) return tr;
  const [at] = positionsOf(doc, { offset });
  const behind = Math.min(at + written.length, doc.content.size);
  const end = doc.nodeAt(at)?.isText && doc.textBetween(at, behind) === written ? behind : at;
  const changed = tr.replaceWith(at, end, type.create({ target }));
  // A new tag comes with the service's answer. Whoever has typed on by then stays behind their words.
  return selection.head > end ? changed : select(changed, { offset: at + 1 });
}
