import { type Dict, lookup } from "@model/data";
import { type DocumentFormat, paragraphFormat } from "../document-format";
import { type ElementFormat, listKinds } from "../element-kinds";
import type { Paragraph } from "../paragraph";
import {
  emptyRichText,
  type ParagraphId,
  type RichText,
  richTextDisplayText,
  substituteFootnoteCitations,
} from "../rich-text";
import { measureLineWords } from "./measure-lines";
import { hasWide } from "./wide-characters";
import { growsInCapitals, wrapByChars } from "./wrap-lines";

/** Describes the view that lines are for; without it they are the lines of the printed page. */
export type EditorInfo = {
  readonly font?: string;
  readonly "font-size"?: number;
  /** Lines are measured in the font instead of counted on the character grid. */
  readonly "measure?"?: boolean;
  readonly "max-chars"?: number | null;
  readonly "squish-ratio"?: number | null;
  readonly width?: number | null;
  /** How much narrower paragraphs in conflict are, since they stand side by side. */
  readonly "conflict-ratio"?: number | null;
  /** There is no room beside the text, so a translation stands below each paragraph. */
  readonly "translation-below?"?: boolean;
};

declare module "../document-format" {
  interface DocumentFormat {
    readonly "editor-info"?: EditorInfo;
    /** What stands in place of each footnote's marker. */
    readonly "footnote-citations"?: Dict<ParagraphId, string>;
    readonly "translation-id"?: string | null;
  }
}

declare module "../element-kinds" {
  interface ElementFormat {
    readonly "conflict?"?: boolean;
  }
}

const CHARS_PER_INCH = 10;
const PX_PER_INCH = 96;
const PX_PER_CM = PX_PER_INCH / 2.54;
export const COLUMN_CHARS = 28;
/** What a column may take of a narrow view. */
const COLUMN_SHARE = 0.48;

/** The lines that the printed picture covers; none for other kinds. */
export function imageLineCount(paragraph: Paragraph): number {
  if (paragraph.kind !== ":image") return 0;
  const lines = paragraph["dims-printed"]?.lines;
  if (lines === undefined) console.warn(":editor.analysis.lines/no-lines-for-image", paragraph);
  return lines ?? 0;
}

export function charsPerLine(paragraph: Paragraph, format: DocumentFormat): number {
  const ofKind = lookup(format.elements, paragraph.kind);
  const chars = paragraph.format?.["max-chars"] ?? ofKind?.["max-chars"] ?? format.page["max-chars"];
  return chars - listLevel(paragraph) * (ofKind?.indent ?? 0);
}

const listLevel = ({ kind, "indent-level": level = 0 }: Paragraph): number =>
  listKinds.has(kind) ? level : 0;

const widestLine = (format: DocumentFormat): number =>
  format["editor-info"]?.["max-chars"] ?? format.page["max-chars"];

/** The same for a narrow or squeezed view. */
export function editorCharsPerLine(paragraph: Paragraph, format: DocumentFormat): number {
  const info = format["editor-info"];
  const { indent = 0, "size-factor": sizeFactor = 1 } = paragraphFormat(format, paragraph);
  const squish = info?.["squish-ratio"] ?? 1;
  const shift = Math.ceil(squish * indent) + listLevel(paragraph) * indent * squish;
  return Math.floor((widestLine(format) - shift) / sizeFactor);
}

/** The width of the lines in characters of the page's normal size. */
export function lineWidthChars(chars: number, paragraph: Paragraph, format: DocumentFormat): number {
  const sizeFactor = paragraphFormat(format, paragraph)["size-factor"] ?? 1;
  const pageChars = widestLine(format);
  // As `chars` was rounded.
  const round = format["editor-info"]?.["max-chars"] ? Math.floor : Math.round;
  if (chars === round(pageChars / sizeFactor)) return pageChars;
  return sizeFactor === 1 ? chars : Math.min(pageChars, chars * sizeFactor);
}

const columnChars = (room: number): number => Math.min(COLUMN_CHARS, Math.floor(COLUMN_SHARE * (room + 0.1)));

/** The characters at which the printed text wraps: of two columns, those of one. */
export function wrapWidth(paragraph: Paragraph, format: DocumentFormat): number {
  const room = charsPerLine(paragraph, format);
  return paragraphFormat(format, paragraph)["columns?"] ? columnChars(room) : room;
}

/** The lines of two speeches side by side, each after its cue. */
const speechLines = (paragraph: Paragraph, chars: number): readonly [left: string[], right: string[]] => [
  [paragraph.character?.t ?? "", ...wrapByChars(paragraph.content?.t ?? "", chars)],
  [paragraph["right-character"]?.t ?? "", ...wrapByChars(paragraph["right-content"]?.t ?? "", chars)],
];

/** The cue and the lines of the taller column; on a tie the left one counts. */
function dualLines(paragraph: Paragraph, format: DocumentFormat): string[] {
  const room = format["editor-info"]?.["max-chars"] ? editorCharsPerLine(paragraph, format) : Infinity;
  const [left, right] = speechLines(paragraph, columnChars(room));
  return left.length >= right.length ? left : right;
}

/** The text that decides the height: of two columns the taller one in print, else the longer one. */
export function wrappedText(paragraph: Paragraph, format: ElementFormat): RichText {
  const { content = emptyRichText, "right-content": right } = paragraph;
  if (!format["columns?"] || !right) return content;
  const height = ({ t }: RichText) => wrapByChars(t, COLUMN_CHARS).length;
  return (height(right) - height(content) || right.t.length - content.t.length) >= 0 ? right : content;
}

/** The lines that a paragraph takes, each with the spaces at its end; an empty paragraph has one. */
export function paragraphLines(paragraph: Paragraph, format: DocumentFormat): readonly string[] {
  if (paragraph.kind === ":dual") return dualLines(paragraph, format);
  const info = format["editor-info"];
  const own = paragraphFormat(format, paragraph);
  const text = wrappedText(paragraph, own);
  const citations = format["footnote-citations"];
  const room = info?.["max-chars"] ? editorCharsPerLine(paragraph, format) : charsPerLine(paragraph, format);
  const chars = own["columns?"] ? columnChars(room) : room;
  const firstIndent = own["indent-first"] ?? 0;

  if (info?.["measure?"]) {
    const inches = lineWidthChars(chars, paragraph, format) / CHARS_PER_INCH;
    const conflictRatio = own["conflict?"] ? (info["conflict-ratio"] ?? 1) : 1;
    const width = (info.width ?? inches * PX_PER_INCH) * conflictRatio;
    return measureLineWords(citations ? substituteFootnoteCitations(text, citations) : text, width, {
      "indent-first-px": PX_PER_CM * firstIndent,
      "font-size-px": (info["font-size"] ?? 16) * (own["size-factor"] ?? 1),
      font: info.font ?? "courier_prime",
      "p-format": own,
    });
  }
  const shown = text.ms ? richTextDisplayText(text, { citations }) : text.t;
  const isUpperCase = Boolean(own["upper-case?"]);
  const mayGrow = hasWide(shown) || (isUpperCase && growsInCapitals(shown));
  if (shown.length + firstIndent <= chars && !shown.includes("\n") && !mayGrow) return [shown];
  return wrapByChars(shown, chars, firstIndent, isUpperCase);
}
