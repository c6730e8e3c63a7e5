import { lookup } from "@model/data";
import { type Document, type HoldsDocument, type Paragraph, paragraphById } from "../paragraph";
import type { MarkKey, ParagraphId, RichText } from "../rich-text";

/** A paragraph with the texts of its wrapped lines, each with the spaces at its end. */
export type AnalysedParagraph = Pick<Paragraph, "content"> & { readonly lines?: readonly string[] };

export const isOffsetOnFirstLine = ({ lines = [] }: AnalysedParagraph, offset: number): boolean =>
  lines.length <= 1 || offset <= lines[0]!.length;

export function isOffsetOnLastLine({ lines = [], content }: AnalysedParagraph, offset: number): boolean {
  if (lines.length <= 1) return true;
  const length = content?.t.length ?? lines.join("").length;
  return offset >= length - lines.at(-1)!.length;
}

export type CaretRange = { readonly offset: number; readonly length: number | ":end" };

/** From the caret to the end of the field, or from the field's start to the caret. */
export const caretRange = (offset: number, isToEnd: boolean): CaretRange =>
  isToEnd ? { offset, length: ":end" } : { offset: 0, length: offset };

const rangesWith = (value: RichText | undefined, key: MarkKey) =>
  (value?.ms ?? []).filter(({ marks }) => marks[key]);

/** The offset counted without the characters that carry the mark; inside of them, where they stood. */
export function offsetWithoutMarkedRanges(offset: number, value: RichText | undefined, key: MarkKey): number {
  let left = offset;
  for (const { start, end } of rangesWith(value, key)) left -= Math.max(0, Math.min(offset, end) - start);
  return left;
}

/** The inverse: an offset that doesn't count the marked characters, widened to count them. */
export function offsetWithMarkedRanges(offset: number, value: RichText | undefined, key: MarkKey): number {
  let wide = offset;
  for (const { start, end } of rangesWith(value, key)) if (start < wide) wide += end - start;
  return wide;
}

type HoldsDiff = HoldsDocument & {
  readonly edit?: {
    readonly diff?: { readonly document?: Pick<Document, "paragraphs"> | null } | null;
  } | null;
};

/** The place in the stored text for a place in the shown one, which may hold deleted text as well. */
export function displayOffsetToContentOffset(
  state: HoldsDiff,
  id: ParagraphId,
  offset: number,
  { showsDeletions }: { readonly showsDeletions: boolean },
): number {
  const compared = lookup(state.edit?.diff?.document?.paragraphs, id);
  const stored = showsDeletions ? offsetWithoutMarkedRanges(offset, compared?.content, "del") : offset;
  return offsetWithMarkedRanges(stored, paragraphById(state, id)?.content, "footnote");
}
