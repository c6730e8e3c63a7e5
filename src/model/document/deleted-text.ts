import type { Paragraph } from "./paragraph";
import { richTextKeys } from "./paragraph-parts";
import { emptyRichText, joinRichTexts, type RichText, splitRichText } from "./rich-text";

/** A text as it reads without what was deleted; the same one if it holds nothing of that. */
export const valueLeft = (value: RichText): RichText =>
  (value.ms ?? [])
    .filter(({ marks }) => marks.del)
    .reduceRight(
      (left, { start, end }) => joinRichTexts(splitRichText(left, start)[0], splitRichText(left, end)[1]),
      value,
    );

/** The paragraph as it reads without the deleted text that is only kept in view; the same one if it has none. */
export function withoutDeletedText(paragraph: Paragraph): Paragraph {
  const changed = richTextKeys(paragraph).flatMap((key) => {
    const value = paragraph[key];
    const left = value && (paragraph.del ? emptyRichText : valueLeft(value));
    return left === value ? [] : [[key, left] as const];
  });
  return changed.length > 0 ? { ...paragraph, ...Object.fromEntries(changed) } : paragraph;
}
