import { entries, putAll } from "@model/data";
import type { Document, Paragraph } from "./paragraph";
import { richTextKeys } from "./paragraph-parts";
import type { ParagraphId, RichText } from "./rich-text";

/** To which of these lines a cross-reference leads, by what "Copy link" writes. */
export function lineOfLink(link: unknown, lines: ReadonlySet<ParagraphId>): ParagraphId | undefined {
  const id = /\/drafts\/\w+\?(?:[^#]*&)?paragraph-id=([\w-]+)/.exec(String(link))?.[1] as
    | ParagraphId
    | undefined;
  return id && lines.has(id) ? id : undefined;
}

/** The document of a copy, whose links to lines of the same text lead to its own, and not to those of the original. */
export function withOwnLinks(document: Document, from: string, to: string): Document {
  const turned = (text: RichText): RichText => ({
    ...text,
    ms: text.ms?.map((range) => {
      const { link } = range.marks;
      const own = link?.replace(`/drafts/${from}?`, `/drafts/${to}?`);
      return own === link ? range : { ...range, marks: { ...range.marks, link: own } };
    }),
  });
  const isOwn = ({ marks }: { readonly marks: { readonly link?: string | null | undefined } }) =>
    marks.link?.includes(`/drafts/${from}?`);
  const changed = Array.from(entries(document.paragraphs)).flatMap(([id, paragraph]) => {
    const texts = richTextKeys(paragraph).flatMap((key) => {
      const text = paragraph[key];
      return text?.ms?.some(isOwn) ? [[key, turned(text)] as const] : [];
    });
    return texts.length > 0
      ? [[id, { ...paragraph, ...Object.fromEntries(texts) } as Paragraph] as const]
      : [];
  });
  return changed.length > 0 ? { ...document, paragraphs: putAll(document.paragraphs, changed) } : document;
}
