import { remembered } from "@model/data";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { countIn } from "@model/document/paragraph-parts";
import { countWords } from "@model/document/text-patterns";

const wordsOf = remembered((paragraph: Paragraph) => countIn(paragraph, countWords));

/** In the main text, as a writer's progress is counted. */
export const wordsIn = (document: Document): number =>
  orderParagraphs({ document }).reduce((sum, paragraph) => sum + wordsOf(paragraph), 0);
