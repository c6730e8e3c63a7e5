// A document shows its footnotes apart from the text. On paper they follow it, with the references.
import { entryParagraph } from "@model/document/citations/bibliography";
import { newParagraph } from "@model/document/new-paragraph";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { fileWords } from "@model/files/export-form";
import { finishedText, withNumbers } from "@model/files/finished-text";
import { withParagraphs } from "./printed-document";

/**
 * Without texts there is no heading either.
 */
const section = (heading: string, texts: readonly Paragraph[]): readonly Paragraph[] =>
  texts.length === 0 ? [] : [newParagraph(":heading-1", { content: { t: heading } }), ...texts];

export function withEndnotes(document: Document, words = fileWords): Document {
  // Read once and used twice: `withNumbers` parts the notes from the text, while the references
  // come from `text` itself. The order of the array below is the order on paper.
  const text = finishedText({ document }, orderParagraphs({ document }));
  const { paragraphs, notes } = withNumbers(text);
  // Notes become ordinary paragraphs, in the order `withNumbers` gives them.
  const noteParagraphs = notes.map((content) => newParagraph(":general", { content }));
  return withParagraphs(document, [
    ...paragraphs,
    ...section(words.footnotes, noteParagraphs),
    ...section(words.references, text.references.map(entryParagraph)),
  ]);
}
