// A document shows its footnotes apart from the text. On paper they follow it, with the references.
import { newParagraph } from "@model/document/new-paragraph";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { emptyRichText, joinRichTexts, markSegments, type RichText } from "@model/document/rich-text";
import { fileWords } from "@model/files/export-form";
import { markedText } from "@model/files/markdown-inline";
import { footnotesOf, referencesText } from "@model/files/markdown-writer";
import { withParagraphs, withTexts } from "./printed-document";

const section = (heading: string, texts: readonly RichText[]): Paragraph[] =>
  texts.length === 0
    ? []
    : [
        newParagraph(":heading-2", { content: { t: heading } }),
        ...texts.map((content) => newParagraph(":general", { content })),
      ];

export function withEndnotes(document: Document, words = fileWords): Document {
  const text = orderParagraphs({ document });
  const { annotations, citations } = footnotesOf({ document }, text);
  const signs = new Map(annotations.map(({ id }, index) => [id, `[${index + 1}]`]));
  const numbered = (value: RichText): RichText =>
    markSegments((words, marks) => {
      const sign = marks.footnote && signs.get(marks.footnote);
      return sign ? { t: sign } : markedText(words, marks);
    }, value).reduce(joinRichTexts, emptyRichText);
  const notes = annotations.map(({ id, content }) =>
    joinRichTexts({ t: `${signs.get(id)} ` }, content ?? emptyRichText),
  );
  const references = referencesText({ document }, citations).split("\n").filter(Boolean);
  return withParagraphs(document, [
    ...text.map((paragraph) => withTexts(paragraph, numbered)),
    ...section(words.footnotes, notes),
    ...section(
      words.references,
      references.map((t) => ({ t })),
    ),
  ]);
}
