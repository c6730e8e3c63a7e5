import type { State } from "@client/core/state/state";
import { has, lookup } from "@model/data";
import { withoutDeletedText } from "@model/document/deleted-text";
import { documentElementTable } from "@model/document/element-kinds";
import { elementChoices } from "@model/document/kinds-by-template";
import { orderIds, orderParagraphs, type Paragraph, paragraphById } from "@model/document/paragraph";
import { fieldTextLength } from "@model/document/paragraph-text";
import { emptyRichText, layMarks, type ParagraphId, splitRichText } from "@model/document/rich-text";
import { flavourId } from "@model/product/build";

/** A paragraph with the stretch of its content that is selected. */
export type SelectedPart = readonly [paragraph: Paragraph, start: number, end: number];

/** All that a selection over several paragraphs reaches, in the order of the text. */
export function touchedParts(state: State): readonly SelectedPart[] {
  const { selected, "order-path": path } = state.edit?.selection ?? {};
  const ids = selected ? orderIds(state, path).filter((id) => lookup(selected, id)) : [];
  return orderParagraphs(state, path, ids).map((paragraph, index) => {
    const length = fieldTextLength(paragraph);
    const entry = lookup(selected, paragraph.id);
    const edge = typeof entry === "object" ? Math.min(length, entry.offset) : undefined;
    return index === 0 ? [paragraph, edge ?? 0, length] : [paragraph, 0, edge ?? length];
  });
}

export const isWhole = ([paragraph, start, end]: SelectedPart) =>
  start === 0 && end === fieldTextLength(paragraph);
/** What is selected of them. An end of the selection may only touch its paragraph. */
export const selectedParts = (state: State): readonly SelectedPart[] =>
  touchedParts(state).filter((part) => isWhole(part) || part[1] < part[2]);

export const trimmedPart = ([paragraph, start, end]: SelectedPart): Paragraph => ({
  ...paragraph,
  content: splitRichText(splitRichText(paragraph.content ?? emptyRichText, end)[0], start)[1],
});

export const highlightedPart = ([paragraph, start, end]: SelectedPart): Paragraph => ({
  ...paragraph,
  content: layMarks(paragraph.content ?? emptyRichText, [start, end], { highlight: true }),
});

/** Copies of the selected paragraphs, cut to the selection; nothing unless it reaches over several. */
export function selectedParagraphsTrimmed(state: State): readonly Paragraph[] | undefined {
  if (touchedParts(state).length < 2) return undefined;
  const offered = elementChoices(state.document, state["env-info"]?.app ?? flavourId);
  const copies = selectedParts(state).map((part) => {
    const [paragraph] = part;
    if (isWhole(part)) return paragraph;
    const isOffered = offered.some(({ kind }) => kind === paragraph.kind);
    // A part of a title, or a line of a note beside a screenplay.
    const plain = has(documentElementTable, paragraph.kind) ? ":general" : ":action";
    return { ...trimmedPart(part), kind: isOffered ? paragraph.kind : plain };
  });
  // A comparison shows what was deleted, too.
  return copies.map((copy) => {
    const left = withoutDeletedText(copy);
    return left.content?.t ? left : copy;
  });
}

type InParagraph = {
  readonly "paragraph-id"?: ParagraphId;
  readonly offset?: number;
  readonly length?: number;
};

/** Copies with the selected text highlighted: of the selected paragraphs, else of the one named. */
export function selectionHighlightParagraphs(
  state: State,
  named: InParagraph = {},
): readonly Paragraph[] | undefined {
  const parts = selectedParts(state);
  if (parts.length > 0) return parts.map(highlightedPart);
  const paragraph = paragraphById(state, named["paragraph-id"]);
  const { offset = 0, length = fieldTextLength(paragraph) - offset } = named;
  return paragraph && length > 0 ? [highlightedPart([paragraph, offset, offset + length])] : undefined;
}
