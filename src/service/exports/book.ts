// What Word and ePub both need of a document.

import type { Dict, Keyword } from "@model/data";
import { type CaseLanguage, caseLanguage, caseLanguageIn } from "@model/document/case-language";
import { entryParagraph } from "@model/document/citations/bibliography";
import type { ElementFormat, ElementKind } from "@model/document/element-kinds";
import { withLineBreaks } from "@model/document/further-lines";
import { inCapitals } from "@model/document/letter-case";
import { newParagraph } from "@model/document/new-paragraph";
import { lineOfLink } from "@model/document/own-links";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { colorsOf, withHeldSpaces } from "@model/document/prose-look";
import { emptyRichText, type Marks, markSegments, type ParagraphId } from "@model/document/rich-text";
import { safeLink } from "@model/document/safe-link";
import { breakDualDialogue } from "@model/document/screenplay/dual-dialogue";
import { type ExportRequest, fileWords } from "@model/files/export-form";
import { finishedText } from "@model/files/finished-text";
import { xmlSafe } from "@model/files/xml";
import { wordsOf } from "@model/outline/namesakes";
import { imageSize } from "@service/storage/files";

export type Picture = {
  readonly bytes: Buffer;
  readonly type: "png" | "jpg" | "gif";
  readonly size: readonly [number, number];
};

export type Book = {
  readonly title: string;
  readonly author: string;
  /** As a tag; "und" where nobody knows it. */
  readonly language: string;
  /** What the text itself tells of it. */
  readonly capitals: CaseLanguage;
  /** With the references at the end. */
  readonly paragraphs: readonly Paragraph[];
  /** Those with a text of their own; the first is number 1. */
  readonly footnotes: readonly Paragraph[];
  readonly pictures: ReadonlyMap<string | undefined, Picture>;
  /** The lines to which its cross-references lead. */
  readonly targets: ReadonlySet<ParagraphId>;
  /** What the writer has set for the kinds of the document. */
  readonly elements: Dict<Keyword, ElementFormat> | undefined;
};

/** What a paragraph is in a book. */
export type Role =
  "title" | "heading-1" | "heading-2" | "heading-3" | "heading-4" | "quote" | "caption" | "text";

const roles: Readonly<Record<ElementKind, Role>> = {
  ":title": "title",
  ":heading-1": "heading-1",
  ":heading-2": "heading-2",
  ":heading-3": "heading-3",
  ":heading-4": "heading-4",
  ":scene": "heading-2",
  ":quote": "quote",
  ":image": "caption",
  ":video": "caption",
  ":general": "text",
  ":list": "text",
  ":list-numbered": "text",
  ":list-check": "text",
  ":footnote": "text",
  ":source/page": "text",
  ":research/question": "text",
  ":research/answer": "text",
  ":action": "text",
  ":character": "text",
  ":parens": "text",
  ":dialogue": "text",
  ":shot": "text",
  ":transition": "text",
  ":start-act": "text",
  ":end-act": "text",
  ":dual": "text",
  ":advert": "text",
};

/** The kinds that writers have added are plain text. */
export const roleOf = ({ kind }: Paragraph): Role => roles[kind as ElementKind] ?? "text";

export type Span = Marks & {
  /** A line break stands alone. */
  readonly text: string;
  /** Stands in place of the text. */
  readonly note?: number;
  readonly href?: string | undefined;
  /** The line of the same text to which that leads. Readers of a finished book have no way into the app. */
  readonly target?: ParagraphId | undefined;
  readonly ink?: string | undefined;
  readonly ground?: string | undefined;
};

export function spansOf({ footnotes, capitals, targets }: Book, paragraph: Paragraph): readonly Span[] {
  const format = paragraph["formatted?"] ? undefined : paragraph.format;
  return markSegments(
    (words, marks): readonly Span[] => {
      const note = marks.footnote ? footnotes.findIndex(({ id }) => id === marks.footnote) + 1 : 0;
      const text = marks.footnote ? "" : xmlSafe(words);
      const link = safeLink(marks.link);
      const shown = marks["upper-case"] ? inCapitals(text, caseLanguageIn(paragraph, capitals)) : text;
      const span = {
        b: marks.b || format?.["bold?"] || null,
        i: marks.i || format?.["italic?"] || null,
        u: marks.u || format?.["underline?"] || null,
        s: marks.s || format?.["strike?"] || null,
        ...(note > 0 && { note }),
        href: link && new URL(link).href,
        target: lineOfLink(marks.link, targets),
        ...colorsOf(marks),
      };
      return shown.split(/(?=\n)|(?<=\n)/).map((text) => ({ ...span, text }));
    },
    withHeldSpaces(paragraph.content ?? emptyRichText),
  ).flat();
}

function inOneColumn(paragraph: Paragraph): readonly Paragraph[] {
  if (paragraph.kind === ":dual") return breakDualDialogue(paragraph);
  const content = paragraph["right-content"];
  return content?.t ? [paragraph, newParagraph(":general", { content })] : [paragraph];
}

export async function bookOf(
  document: Document,
  script: {
    readonly title?: string | null;
    readonly "written-by"?: string | null;
    readonly language?: string;
  },
  loadPicture: (id: string) => Promise<Buffer | undefined>,
  { words = fileWords, "translation-id": translationId }: ExportRequest = {},
): Promise<Book> {
  const finished = finishedText({ document }, orderParagraphs({ document }), translationId);
  const text = finished.paragraphs.flatMap(inOneColumn);
  const references = finished.references.map(entryParagraph);
  const appendix = [newParagraph(":heading-1", { content: { t: words.references } }), ...references];
  const pictures = new Map<string | undefined, Picture>();
  for (const { "image-id": id } of text) {
    const bytes = id && !pictures.has(id) ? await loadPicture(id) : undefined;
    const size = bytes && imageSize(bytes);
    if (bytes && size)
      pictures.set(id, { bytes, size, type: bytes[0] === 0xff ? "jpg" : bytes[0] === 0x89 ? "png" : "gif" });
  }
  const first = text.find(({ content }) => content?.t.trim());
  const title = first?.kind === ":title" ? wordsOf(first) : script.title;
  const paragraphs = withLineBreaks(references.length > 0 ? [...text, ...appendix] : text);
  const lines = new Set(paragraphs.map(({ id }) => id));
  const links = [...paragraphs, ...finished.notes].flatMap(({ content }) => content?.ms ?? []);
  return {
    title: xmlSafe(title?.trim() || "Untitled"),
    author: xmlSafe(script["written-by"]?.trim() ?? ""),
    // Which language a translation is in, only its label says.
    language: (!translationId && script.language) || "und",
    capitals: caseLanguage(finished.state),
    paragraphs,
    footnotes: finished.notes,
    pictures,
    targets: new Set(links.flatMap(({ marks }) => lineOfLink(marks.link, lines) ?? [])),
    elements: document.format?.elements,
  };
}
