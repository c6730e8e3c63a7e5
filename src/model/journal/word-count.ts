import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { countWords } from "@model/document/text-patterns";

const known = new WeakMap<Paragraph, number>();

function wordsOf(paragraph: Paragraph): number {
  const words = known.get(paragraph) ?? countWords(paragraph.content?.t ?? "");
  known.set(paragraph, words);
  return words;
}

/** In the main text, as a writer's progress is counted. */
export const wordsIn = (document: Document): number =>
  orderParagraphs({ document }).reduce((sum, paragraph) => sum + wordsOf(paragraph), 0);
