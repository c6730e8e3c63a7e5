import type { MarkRange } from "@model/document/rich-text";
import type { Transaction } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import type { EditorMarkKey } from "../marks/mark-html";
import { editorMarkKeys } from "../marks/mark-html";
import { commonMarks, markOf, markTypeOf } from "./editor-document";

// Edits that count as the writer's own, for commands, keys and the clipboard.

/** Sets a mark over a stretch, or takes it away without a value. At a caret it holds for what is typed next. */
export function setMark(
  transaction: Transaction,
  key: EditorMarkKey,
  value: unknown,
  { from, to }: { readonly from: number; readonly to: number } = transaction.selection,
): Transaction {
  const { schema } = transaction.doc.type;
  const type = markTypeOf(schema, key);
  const mark = markOf(schema, key, value);
  if (!type) return transaction;
  if (from === to) return mark ? transaction.addStoredMark(mark) : transaction.removeStoredMark(type);
  return mark ? transaction.addMark(from, to, mark) : transaction.removeMark(from, to, type);
}

/** A style goes when all of the selection has it, and comes otherwise. */
export function toggleMark(transaction: Transaction, key: EditorMarkKey): Transaction {
  const { doc, selection, storedMarks } = transaction;
  const { from, to, $from } = selection;
  const present = from === to ? (storedMarks ?? $from.marks()) : commonMarks(doc, from, to);
  return setMark(transaction, key, !markTypeOf(doc.type.schema, key)?.isInSet(present));
}

/** With only a caret, the link that it stands in is changed; elsewhere the address becomes the link's text. */
export function setLink(transaction: Transaction, target: string | null | undefined): Transaction {
  const { doc, selection } = transaction;
  if (!selection.empty) return setMark(transaction, "link", target || null);
  const at = selection.from;
  const links: { from: number; to: number; target: unknown }[] = [];
  doc.forEach((node, from) => {
    const link = markTypeOf(doc.type.schema, "link")?.isInSet(node.marks);
    if (!link) return;
    const last = links.at(-1);
    if (last?.to === from && last.target === link.attrs["target"]) last.to += node.nodeSize;
    else links.push({ from, to: from + node.nodeSize, target: link.attrs["target"] });
  });
  const around = links.find(({ from, to }) => from <= at && at <= to);
  if (around) return setMark(transaction, "link", target || null, around);
  if (!target) return transaction;
  return setMark(transaction.insertText(target), "link", target, { from: at, to: at + target.length });
}

/** Makes a link of each web address in a text that stands in the document from `start` on. */
function linkUrls(transaction: Transaction, text: string, start: number): Transaction {
  for (const { 0: url, index } of text.matchAll(
    /https?:\/\/(?:[^\s()]|\([^\s()]*\))+(?<![.,;:!?"'”»\]>）。、」])/g,
  ))
    setMark(transaction, "link", url, { from: start + index, to: start + index + url.length });
  return transaction;
}

/** Replaces the selection by a text with these marks, and with links on its web addresses. */
export function pasteText(view: EditorView, text: string, ranges: readonly MarkRange[] = []): void {
  const { tr, selection } = view.state;
  linkUrls(tr.insertText(text), text, selection.from);
  for (const { start, end, marks } of ranges) {
    const stretch = { from: selection.from + start, to: selection.from + end };
    for (const key of editorMarkKeys) if (marks[key]) setMark(tr, key, marks[key], stretch);
  }
  view.dispatch(tr.scrollIntoView());
}
