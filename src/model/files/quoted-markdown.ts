import { type Dict, type Keyword, lookup } from "@model/data";
import { deleteText, insertText, type ParagraphId, type RichText } from "@model/document/rich-text";
import { markdownToParagraphs, type ReadParagraph } from "./markdown-reader";

/** Turns each `<quotation id="N">` of the assistant's text into quoted words with the footnote of that number. */
export function quotationsToFootnotes(value: RichText, footnotes: Dict<number, ParagraphId>): RichText {
  const quotations = [...value.t.matchAll(/(<quotation\s+id="?([^">]*)"?>)(.*?)<\/quotation>/gs)];
  // From the last to the first, so that earlier positions stay valid.
  return quotations.reduceRight((text, { 0: whole, 2: number, 3: quoted, index }) => {
    const words = `“${quoted}”`;
    const spoken = insertText(deleteText(text, index, whole.length), index, words);
    return insertText(spoken, index + words.length, "*", { footnote: lookup(footnotes, Number(number)) });
  }, value);
}

/** Reads Markdown that quotes sources by the numbers of their footnotes. */
export const quotedMarkdownToParagraphs = (
  text: string,
  defaultKind: Keyword,
  { "quotation-map": footnotes }: { readonly "quotation-map": Dict<number, ParagraphId> },
): readonly ReadParagraph[] =>
  markdownToParagraphs(text, defaultKind).map((paragraph) => ({
    ...paragraph,
    ...(paragraph.content && { content: quotationsToFootnotes(paragraph.content, footnotes) }),
  }));
