import { entries, lookup } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import { isRichText } from "@model/document/rich-text";
import type { DocumentOperation, TextEdit } from "@model/operations/types";

const isWords = (edit: TextEdit): boolean => ("i" in edit && edit.i !== "") || ("d" in edit && edit.d !== "");

const hasText = (paragraph: Paragraph): boolean => richTextKeys(paragraph).some((key) => paragraph[key]?.t);

/** Another element may write the same words in capitals. */
const wordsOf = (value: unknown): string => (isRichText(value) ? value.t.toLowerCase() : "");

/** For text that a window puts in for its writer: a template's, or the assistant's. */
export const asImported = ([kind, params]: DocumentOperation) =>
  // Safe: operations of every kind may carry the flag.
  [kind, { ...params, "imported?": true }] as DocumentOperation;

/** Whether it is writing: it adds or removes text, and is neither a repair nor a template's doing. */
export function changesText([kind, params]: DocumentOperation): boolean {
  if (params["auto-fix"] || params["imported?"]) return false;
  switch (kind) {
    case ":change-content":
      return params.change.some(isWords);
    case ":insert-paragraphs-after":
    case ":remove-paragraphs-after":
      return !params["only-refs?"] && params.paragraphs.some(hasText);
    case ":set-fields":
      return [...entries(params.to)].some(
        ([field, value]) => isRichText(value) && wordsOf(value) !== wordsOf(lookup(params.from, field)),
      );
    default:
      return false;
  }
}
