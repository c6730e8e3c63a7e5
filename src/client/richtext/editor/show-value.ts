import type { RichText } from "@model/document/rich-text";
import { isDelete, isInsert } from "@model/operations/text/text-change";
import type { TextChange } from "@model/operations/types";
import type { Node } from "prosemirror-model";
import { type EditorState, TextSelection, type Transaction } from "prosemirror-state";
import { documentOf } from "./editor-document";

/** Whether the transaction only brings what the state has already. */
export const isFromState = (transaction: Transaction): boolean => transaction.getMeta("origin") === "api";

const isLowSurrogate = (text: string, at: number) => /[\udc00-\udfff]/.test(text[at] ?? "");

/** One replacement that turns a text into another: all but their common beginning and end. */
function differenceOf(before: string, after: string): TextChange {
  const most = Math.min(before.length, after.length);
  let start = 0;
  while (start < most && before[start] === after[start]) start++;
  if (isLowSurrogate(before, start)) start = Math.max(0, start - 1);
  let tail = 0;
  while (tail < most - start && before.at(-1 - tail) === after.at(-1 - tail)) tail++;
  if (tail > 0 && isLowSurrogate(before, before.length - tail)) tail--;
  return [
    { p: start, d: before.slice(start, before.length - tail) },
    { p: start, i: after.slice(start, after.length - tail) },
  ];
}

/** An input method may have left letters in the editor that whoever made the change didn't know. */
function fits(change: TextChange, before: Node, after: Node): boolean {
  let { size } = before.content;
  for (const edit of change) {
    const taken = isDelete(edit) ? edit.d.length : 0;
    if (edit.p + taken > size) return false;
    size += (isInsert(edit) ? edit.i.length : 0) - taken;
  }
  return size === after.content.size;
}

/** Gives a document of the same length the marks and references of the target, touching only what differs. */
function align(transaction: Transaction, target: Node): void {
  target.forEach((node, from) => {
    const to = from + node.nodeSize;
    const { content: present } = transaction.doc.slice(from, to);
    if (present.childCount === 1 && present.child(0).eq(node)) return;
    const isSameText =
      present.content.every(({ isText }) => isText) && present.textBetween(0, present.size) === node.text;
    if (!isSameText) transaction.replaceWith(from, to, node);
    else {
      transaction.removeMark(from, to);
      for (const mark of node.marks) transaction.addMark(from, to, mark);
    }
  });
}

/**
 * The transaction after which the editor shows the value. The change that led to
 * the value tells how caret and decorations move; without it they keep to the text that stayed.
 */
export function showValue(
  state: EditorState,
  value: RichText,
  change?: TextChange,
  caretAt: ":start" | ":end" = ":start",
): Transaction {
  const target = documentOf(state.schema, value);
  const transaction = state.tr.setMeta("origin", "api").setMeta("addToHistory", false);
  const known = change && fits(change, state.doc, target) ? change : undefined;
  for (const edit of known ?? differenceOf(state.doc.textContent, target.textContent)) {
    if (isDelete(edit)) transaction.delete(edit.p, edit.p + edit.d.length);
    else if (isInsert(edit) && edit.i) transaction.insert(edit.p, state.schema.text(edit.i));
  }
  // What comes in at the caret stands after it, or two writers at one place would interleave their letters. Only what
  // stood before it comes back there.
  const { from, to, anchor, empty } = state.selection;
  const end = transaction.mapping.map(to, caretAt === ":end" ? 1 : -1);
  const start = empty ? end : Math.min(end, transaction.mapping.map(from, 1));
  align(transaction, target);
  const [newAnchor, newHead] = anchor === from ? [start, end] : [end, start];
  return transaction
    .setSelection(TextSelection.create(transaction.doc, newAnchor, newHead))
    .setStoredMarks(state.storedMarks);
}
