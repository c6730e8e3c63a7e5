import { isMultiParagraphSelection } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { focusedId } from "@client/editing/focus/focus-ops";
import type { SelectedPart } from "@client/richtext/selected-paragraphs";
import { selectedParts } from "@client/richtext/selected-paragraphs";
import type { HighlightCopy } from "@model/comments/records";
import { highlightCopy } from "@model/comments/records";
import type { Paragraph } from "@model/document/paragraph";
import { paragraphById } from "@model/document/paragraph";
import { fieldTextLength, isSameField } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";

const copyOfPart = ([paragraph, start, end]: SelectedPart): HighlightCopy =>
  highlightCopy(paragraph.id, paragraph.content?.t ?? "", [start, end]);

export const wholeCopy = (paragraph: Paragraph): HighlightCopy =>
  copyOfPart([paragraph, 0, fieldTextLength(paragraph)]);

/** What a new comment is about: the selection, else all of the named or focused paragraph, else nothing. */
export function selectedCopies(state: State, named?: ParagraphId): readonly HighlightCopy[] {
  const parts = isMultiParagraphSelection(state) ? selectedParts(state) : [];
  if (parts.length > 0) return parts.map(copyOfPart);
  const { "paragraph-id": selectedId, field, offset = 0, length = 0 } = state.edit?.tfm ?? {};
  const paragraph = paragraphById(state, named ?? selectedId ?? focusedId(state));
  if (!paragraph) return [];
  const isSelected = paragraph.id === selectedId && length > 0 && isSameField(field, ":content");
  return [isSelected ? copyOfPart([paragraph, offset, offset + length]) : wholeCopy(paragraph)];
}
