// A document shows its footnotes apart from the text. On paper they follow it, with the references.
import { entryParagraph } from "@model/document/citations/bibliography";
import { newParagraph } from "@model/document/new-paragraph";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { emptyRichText, joinRichTexts, markSegments, type RichText } from "@model/document/rich-text";
import { fileWords } from "@model/files/export-form";
import { markedText } from "@model/files/markdown-inline";
import { footnotesOf, referencesOf } from "@model/files/markdown-writer";
import { withParagraphs, withTexts } from "./printed-document";

const section = (heading: string, texts: readonly Paragraph[]): readonly Paragraph[] =>
  texts.length === 0 ? [] : [newParagraph(":heading-2", { content: { t: heading } }), ...texts];

export function withEndnotes(document: Document, words = fileWords): Document {
  const text = orderParagraphs({ document });
  const { annotations, citations } = footnotesOf({ document }, text);
  const signs = new Map(annotations.map(({ id }, index) => [id, `[${index + 1}]`]));
  const numbered = (value: RichText): RichText =>
    markSegments((words, marks) => {
      const sign = marks.footnote && signs.get(marks.footnote);
      return sign ? { t: sign } : markedText(words, marks);
    }, value).reduce(joinRichTexts, emptyRichText);
  const notes = annotations.map(({ id, content = emptyRichText }) =>
    newParagraph(":general", { content: joinRichTexts({ t: `${signs.get(id)} ` }, content) }),
  );
  return withParagraphs(document, [
    ...text.map((paragraph) => withTexts(paragraph, numbered)),
    ...section(words.footnotes, notes),
    ...section(words.references, referencesOf({ document }, citations).map(entryParagraph)),
  ]);
}
