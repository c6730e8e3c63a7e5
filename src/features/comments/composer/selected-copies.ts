import { isMultiParagraphSelection } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { focusedId } from "@client/editing/focus/focus-ops";
import type { SelectedPart } from "@client/richtext/selected-paragraphs";
import { selectedParts } from "@client/richtext/selected-paragraphs";
import type { CommentedField, HighlightCopy, Stretch } from "@model/comments/records";
import { commentedTexts, highlightCopy, isCommentedField } from "@model/comments/records";
import { valueLeft } from "@model/document/deleted-text";
import type { Paragraph } from "@model/document/paragraph";
import { paragraphById } from "@model/document/paragraph";
import { fieldTextLength, fieldValue } from "@model/document/paragraph-text";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import { emptyRichText, splitRichText } from "@model/document/rich-text";

/**
 * What was deleted since the last review, or is only kept in view, is no part of the commented words, unless the comment
 * is about nothing else.
 */
function copyOf(
  id: ParagraphId,
  value: RichText,
  [start, end]: Stretch,
  field?: CommentedField,
): HighlightCopy {
  const offsetIn = (offset: number) => valueLeft(splitRichText(value, offset)[0]).t.length;
  const left: Stretch = [offsetIn(start), offsetIn(end)];
  return left[0] === left[1]
    ? highlightCopy(id, value, [start, end], field)
    : highlightCopy(id, valueLeft(value), left, field);
}

export function wholeCopies(paragraph: Paragraph): readonly HighlightCopy[] {
  const texts = commentedTexts(paragraph);
  return texts.length > 0
    ? texts.map(({ field, value }) => copyOf(paragraph.id, value, [0, value.t.length], field))
    : [highlightCopy(paragraph.id, "", [0, 0])];
}

/** A selection over several paragraphs takes a dual dialogue whole. */
const copiesOfPart = ([paragraph, start, end]: SelectedPart): readonly HighlightCopy[] =>
  start === 0 && end === fieldTextLength(paragraph)
    ? wholeCopies(paragraph)
    : [copyOf(paragraph.id, paragraph.content ?? emptyRichText, [start, end])];

/** What a new comment is about: the selection, else all of the named or focused paragraph, else nothing. */
export function selectedCopies(state: State, named?: ParagraphId): readonly HighlightCopy[] {
  const parts = isMultiParagraphSelection(state) ? selectedParts(state) : [];
  if (parts.length > 0) return parts.flatMap(copiesOfPart);
  const { "paragraph-id": selectedId, field, offset = 0, length = 0 } = state.edit?.tfm ?? {};
  const paragraph = paragraphById(state, named ?? selectedId ?? focusedId(state));
  if (!paragraph) return [];
  const chosen = field ?? ":content";
  if (paragraph.id !== selectedId || length <= 0 || !isCommentedField(chosen)) return wholeCopies(paragraph);
  return [copyOf(paragraph.id, fieldValue(paragraph, chosen), [offset, offset + length], chosen)];
}
