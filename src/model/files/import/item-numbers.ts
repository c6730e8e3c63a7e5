import { type ListOrders, nextListOrder } from "@model/document/list-numbers";
import { emptyRichText, joinRichTexts, type ParagraphId } from "@model/document/rich-text";
import type { ReadParagraph } from "../markdown-reader";

/** Of the items of numbered lists, as their file or page shows them. */
export type ItemNumbers = Map<ParagraphId, number>;

/**
 * Behind other text a list begins at 1 again here, so items that go on there become text with their numbers. What
 * follows a picture in its item has none.
 */
export function withItemNumbers(paragraphs: readonly ReadParagraph[], numbers: ItemNumbers): ReadParagraph[] {
  let orders: ListOrders = [];
  return paragraphs.map((paragraph) => {
    const [order, next] = nextListOrder(orders, paragraph);
    const number = numbers.get(paragraph.id);
    const isLoose = paragraph.kind === ":list-numbered" && number !== 1 && order === 1;
    orders = isLoose ? [] : next;
    if (!isLoose) return paragraph;
    const { "indent-level": _, content = emptyRichText, ...text } = paragraph;
    const start = number ? { t: `${number}. ` } : emptyRichText;
    return { ...text, kind: ":general", content: joinRichTexts(start, content) };
  });
}
