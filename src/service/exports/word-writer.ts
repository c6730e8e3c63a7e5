import { isRightToLeft, RIGHT_TO_LEFT } from "@model/document/direction";
import { imageSizeInFiles } from "@model/document/lines/image-size";
import { type ListOrders, nextListOrder } from "@model/document/list-numbers";
import type { Paragraph } from "@model/document/paragraph";
import { layoutOf } from "@model/document/prose-look";
import { appName } from "@model/product/build";
import * as word from "docx";
import { type Book, type Picture, type Role, roleOf, type Span, spansOf } from "./book";

const LEVELS = 9;
/** In twentieths of a point. */
const STEP = 720;
const CM = 567;
const LINE = 240;

const styles: Readonly<Record<Role, string | undefined>> = {
  title: "Title",
  "heading-1": "Heading1",
  "heading-2": "Heading2",
  "heading-3": "Heading3",
  "heading-4": "Heading4",
  quote: "Quote",
  caption: "Caption",
  text: undefined,
};

/** Word takes one marker for each footnote. Further ones refer to that, and show its number. */
function furtherMarker(note: number): word.ParagraphChild {
  const field = new word.SimpleField(` NOTEREF ${bookmarkOf(note)} \\f \\h `);
  field.addChildElement(new word.TextRun({ text: String(note), style: "FootnoteReference" }));
  return field;
}

const bookmarkOf = (note: number): string => `_RefNote${note}`;

/** `marked` has the footnotes whose first marker stands further up. */
function markerOf(note: number, marked: Set<number>): word.ParagraphChild {
  if (marked.has(note)) return furtherMarker(note);
  marked.add(note);
  return new word.Bookmark({ id: bookmarkOf(note), children: [new word.FootnoteReferenceRun(note)] });
}

/** From a letter to the last one before another direction, with numbers and closed brackets behind it. */
const wordsOf = (letter: string, other: string) =>
  new RegExp(
    `${letter}(?:(?!${other})[^()\\n]|\\((?:(?!${other})[^()\\n])*\\))*(?<=${letter}|[\\p{M}\\p{Nd})])`,
    "gu",
  );
const REVERSED = RIGHT_TO_LEFT.source;
const USUAL = `(?!${REVERSED})\\p{L}`;
const [reversedWords, usualWords] = [wordsOf(REVERSED, USUAL), wordsOf(USUAL, REVERSED)];

type Run = Span & { readonly isReversed?: boolean };

/** Word lets spaces and signs go the way that their run names, so words of each direction get runs of their own. */
function runsOf(spans: readonly Span[], isReversed: boolean): readonly Run[] {
  const text = spans.map((span) => span.text).join("");
  if (!RIGHT_TO_LEFT.test(text)) return spans;
  const marked = text.replace(isReversed ? usualWords : reversedWords, ({ length }) => "\0".repeat(length));
  let end = 0;
  return spans.flatMap((span): readonly Run[] => {
    const start = end;
    end += span.text.length;
    if (span.note) return [span];
    return Array.from(marked.slice(start, end).matchAll(/\0+|[^\0]+/g), ({ 0: part, index }) => ({
      ...span,
      text: span.text.slice(index, index + part.length),
      isReversed: isReversed !== part.startsWith("\0"),
    }));
  });
}

function runOf(
  { text, href, ink, ground, b, i, u, s, isReversed }: Run,
  isLight: boolean,
): word.ParagraphChild {
  if (text === "\n") return new word.TextRun({ break: 1 });
  const run = new word.TextRun({
    text,
    ...(isReversed && { rightToLeft: true }),
    ...((b || isLight) && { bold: Boolean(b) }),
    ...(i && { italics: true }),
    ...(u && { underline: {} }),
    ...(s && { strike: true }),
    ...(ink && { color: ink }),
    ...(ground && { shading: { type: word.ShadingType.CLEAR, fill: ground } }),
    ...(href && { style: "Hyperlink" }),
  });
  return href ? new word.ExternalHyperlink({ link: href, children: [run] }) : run;
}

function pictureParagraph(
  { bytes, type, size }: Picture,
  { "dims-px": shown }: Paragraph,
  layout: Pick<word.IParagraphOptions, "alignment" | "spacing" | "pageBreakBefore">,
): word.Paragraph {
  const [width, height] = imageSizeInFiles(shown ?? size);
  return new word.Paragraph({
    keepNext: true,
    ...layout,
    children: [new word.ImageRun({ type, data: bytes, transformation: { width, height } })],
  });
}

/** `list` names the numbered list that an item belongs to. */
function listOptions({ kind, "indent-level": given }: Paragraph, list: string): word.IParagraphOptions {
  const level = Math.min(LEVELS - 1, given ?? 0);
  if (kind === ":list") return { bullet: { level } };
  if (kind === ":list-numbered") return { numbering: { reference: list, level } };
  return kind === ":list-check"
    ? { style: "ListParagraph", indent: { left: STEP * (level + 1), hanging: STEP / 2 } }
    : {};
}

function paragraphsOf(book: Book, paragraph: Paragraph, list: string, marked: Set<number>): word.Paragraph[] {
  const { kind } = paragraph;
  const layout = layoutOf(book, paragraph);
  const { align, firstLineCm = 0, leftCm = 0, lineHeight, startsPage, topPt, isLight } = layout;
  const above = topPt === undefined ? {} : { before: Math.round(topPt * 20) };
  const picture = book.pictures.get(paragraph["image-id"]);
  const box = kind === ":list-check" ? [{ text: paragraph["checked?"] ? "☒ " : "☐ " }] : [];
  const isReversed = isRightToLeft(paragraph.content?.t);
  const text = new word.Paragraph({
    style: styles[roleOf(paragraph)],
    ...listOptions(paragraph, list),
    alignment: align,
    bidirectional: isReversed,
    ...((firstLineCm || leftCm) && {
      indent: {
        ...(leftCm && { left: Math.round(leftCm * CM) }),
        [firstLineCm < 0 ? "hanging" : "firstLine"]: Math.round(Math.abs(firstLineCm) * CM),
      },
    }),
    spacing: { ...(!picture && above), ...(lineHeight && { line: Math.round(lineHeight * LINE) }) },
    pageBreakBefore: startsPage && !picture,
    children: runsOf([...box, ...spansOf(book, paragraph)], isReversed).map((run) =>
      run.note ? markerOf(run.note, marked) : runOf(run, isLight),
    ),
  });
  if (!picture) return [text];
  const shown = pictureParagraph(picture, paragraph, {
    alignment: align,
    spacing: above,
    pageBreakBefore: startsPage,
  });
  return paragraph.content?.t ? [shown, text] : [shown];
}

const heading = (points: number, outlineLevel?: number) => ({
  run: { size: 2 * points, bold: true, color: "000000" },
  paragraph: { spacing: { before: 320 }, keepNext: true, outlineLevel },
});

const pageNumber = new word.Paragraph({
  alignment: "center",
  children: [new word.TextRun({ children: [word.PageNumber.CURRENT] })],
});

/** The paper of the United States and Canada. Everywhere else it is A4. */
const LETTER = { width: 12240, height: 15840 };

export function wordFile(book: Book, locale = ""): Promise<Uint8Array> {
  // Word goes on counting wherever the same list comes again, so each that begins at 1 is one of its own.
  const lists: string[] = [];
  const current: string[] = [];
  let orders: ListOrders = [];
  const marked = new Set<number>();
  const children = book.paragraphs.flatMap((paragraph) => {
    const { kind, "indent-level": level = 0 } = paragraph;
    const [order, next] = nextListOrder(orders, paragraph);
    orders = next;
    if (order === 1 && kind === ":list-numbered") {
      const name = `list-${lists.length + 1}`;
      current[level] = name;
      lists.push(name);
    }
    return paragraphsOf(book, paragraph, current[level] ?? "", marked);
  });
  const levels = Array.from({ length: LEVELS }, (_, level) => ({
    level,
    format: word.LevelFormat.DECIMAL,
    text: `%${level + 1}.`,
    style: { paragraph: { indent: { left: STEP * (level + 1), hanging: STEP / 2 } } },
  }));
  const footnotes = book.footnotes.map((footnote, index) => {
    const spans = spansOf(book, footnote).filter(({ note }) => !note);
    const isReversed = isRightToLeft(footnote.content?.t);
    const text = new word.Paragraph({
      style: "FootnoteText",
      spacing: { before: 0 },
      bidirectional: isReversed,
      children: runsOf([{ text: " " }, ...spans], isReversed).map((run) => runOf(run, false)),
    });
    return [index + 1, { children: [text] }] as const;
  });
  const file = new word.Document({
    title: book.title,
    creator: book.author,
    lastModifiedBy: book.author || appName,
    styles: {
      default: {
        document: {
          run: {
            font: "Calibri",
            size: 22,
            ...(book.language !== "und" && { language: { value: book.language } }),
          },
          paragraph: { spacing: { before: 160, line: 276, lineRule: word.LineRuleType.AUTO } },
        },
        title: heading(24),
        heading1: heading(18, 0),
        heading2: heading(15, 1),
        heading3: heading(13, 2),
        heading4: heading(11, 3),
        listParagraph: { paragraph: { contextualSpacing: true } },
      },
      paragraphStyles: [
        {
          id: "Quote",
          name: "Quote",
          basedOn: "Normal",
          paragraph: { indent: { left: STEP } },
        },
        { id: "Caption", name: "Caption", basedOn: "Normal", run: { size: 18, color: "505761" } },
      ],
    },
    numbering: { config: lists.map((reference) => ({ reference, levels })) },
    footnotes: Object.fromEntries(footnotes),
    sections: [
      {
        properties: /^en-(?:US|CA)$/.test(locale) ? { page: { size: LETTER } } : {},
        children,
        footers: { default: new word.Footer({ children: [pageNumber] }) },
      },
    ],
  });
  return word.Packer.toBuffer(file);
}
