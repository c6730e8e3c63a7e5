import { type Keyword, lookup } from "@model/data";
import { type DocumentFormat, paragraphFormat } from "../document-format";
import { type ElementFormat, reachOf, SCENE_REACH } from "../element-kinds";
import type { NumberRecord, Paragraph } from "../paragraph";
import type { ParagraphId } from "../rich-text";
import { isNumberedScene, nextSceneNumber } from "../screenplay/scene-number";
import { imageLineCount, paragraphLines, wrappedText, wrapWidth } from "./paragraph-lines";
import { wrapByChars } from "./wrap-lines";

type SplitPoint = {
  /** Index of the last character that stays on the page; 0 when the whole paragraph moves on. */
  readonly offset: number;
  /** Lines that stay empty at the foot of the page. */
  readonly "lost-lines": number;
};

/** Where the paragraph stands. Pages are counted from 0, their labels are number records. */
type PaginationOptions = {
  readonly "lines-left": number;
  readonly "prev-page": number;
  readonly "prev-page*"?: NumberRecord;
  /** The paragraph's own locked page when a new one starts with it. */
  readonly "locked-page"?: NumberRecord;
  /** The locked page in force. */
  readonly "prev-locked-page"?: NumberRecord;
  readonly "next-locked-page"?: NumberRecord;
  /** The next locked number above the current one. */
  readonly "next-base"?: number;
  /** How many unlocked pages stand between the locked page in force and the current one. */
  readonly "unlocked-index"?: number;
  readonly "page-lock-level"?: number;
  readonly "character-name"?: string;
  readonly "current-scene-number"?: NumberRecord;
  readonly "temp-numbers?"?: boolean;
  /** Nothing stands on the page yet, so that moving on would leave it blank. */
  readonly "untouched?"?: boolean;
};

/** One page break: the first entry of a paragraph tells where it breaks, each further one of a page it fills. */
export type PageEntry = SplitPoint & {
  readonly page: number;
  readonly "prev-page": number;
  readonly "page*": NumberRecord;
  readonly "prev-page*": NumberRecord;
  readonly "prev-locked-page"?: NumberRecord;
  readonly "next-locked-page"?: NumberRecord;
  readonly "locked-page"?: NumberRecord;
  readonly "next-base"?: number;
  readonly "pages-missing"?: number;
  readonly "page-lock-level"?: number;
  readonly "paragraph-id": ParagraphId;
  readonly "previous-lines-left"?: number;
  readonly "unlocked-index": number;
  readonly kind: Keyword;
  readonly "character-name"?: string;
  readonly "current-scene-number"?: NumberRecord;
  /** The column beside this one shows the break; here it only takes its room. */
  readonly "beside?"?: boolean;
};

type Pagination = {
  readonly "page-entries": readonly PageEntry[];
  readonly lines: readonly string[];
  readonly "num-lines-remaining": number;
};

/** Sentences with the one or two spaces after them, which wide stops don't need; joined they give the text back. */
export const splitSentences = (text: string): readonly string[] =>
  text.match(/.*?(?:[.?!](?: »)? {1,2}(?!»)|[。？！]+[」』）”’]* {0,2})|.+$/gs) ?? [text];

const endsSentence = (text: string): boolean => /(?:[.?!](?: »)?|[。？！][」』）”’]*) *$/.test(text);

const charCount = (lines: readonly string[]): number => lines.reduce((sum, line) => sum + line.length, 0);

/** Breaks after a sentence so that two lines stay and two move on; anywhere when partial sentences may stand. */
function pageSplitPoint(
  lines: readonly string[],
  fitting: number,
  linesLeft: number,
  maxChars: number,
  allowsPartialSentences = false,
): SplitPoint {
  const whole: SplitPoint = { offset: 0, "lost-lines": linesLeft };
  if (fitting < 2 || lines.length < 4) return whole;
  const kept = lines.slice(0, fitting);
  const rest = lines.slice(fitting);
  const text = kept.join("");
  // It fits, but may not end the page: a break after its last line would leave it there all the same.
  if (allowsPartialSentences && rest.length === 0) return whole;
  if (allowsPartialSentences || (endsSentence(text) && rest.length > 1))
    return { offset: text.length - 1, "lost-lines": 0 };

  const sentences = [...splitSentences(text)];
  let carried = sentences.pop() + rest.join("");
  while (sentences.length > 0 && wrapByChars(carried, maxChars).length < 2)
    carried = sentences.pop() + carried;
  if (sentences.length === 0) return whole;
  const stays = sentences.join("");
  const staying = wrapByChars(stays, maxChars).length;
  return staying === 1 ? whole : { offset: stays.length - 1, "lost-lines": fitting - staying };
}

const fittingLines = (linesLeft: number, top: number, lineHeight: number): number =>
  Math.floor(Math.max(0, Math.floor(linesLeft - top)) / lineHeight);

/** Whether the lines are those of the paragraph's content, which is the only text that a page can break in. */
const linesAreContent = (paragraph: Paragraph, format: DocumentFormat): boolean =>
  paragraph.kind !== ":dual" &&
  wrappedText(paragraph, paragraphFormat(format, paragraph)) !== paragraph["right-content"];

function splitPoint(
  paragraph: Paragraph,
  format: DocumentFormat,
  lines: readonly string[],
  options: PaginationOptions,
): SplitPoint {
  const own = paragraphFormat(format, paragraph);
  const { "lines-left": linesLeft } = options;
  const whole: SplitPoint = { offset: 0, "lost-lines": linesLeft };
  const isUntouched = options["untouched?"] ?? false;
  if (paragraph.kind === ":image") return whole;
  if ((options["locked-page"] || own["page-break?"]) && !isUntouched) return whole;
  const lineHeight = own["line-height"] ?? 1;
  const fitting = fittingLines(linesLeft, own.top ?? 0, lineHeight);
  const maxChars = wrapWidth(paragraph, format);
  const split = linesAreContent(paragraph, format)
    ? pageSplitPoint(lines, fitting, linesLeft, maxChars, format["partial-sentences?"])
    : whole;
  if (split.offset > 0 && lineHeight !== 1) {
    const staying = (fitting - split["lost-lines"]) * lineHeight;
    return { ...split, "lost-lines": Math.max(0, linesLeft - (own.top ?? 0) - staying) };
  }
  // A speech that no page can hold begins under its cue, which would be left alone otherwise.
  const isEndlessSpeech =
    paragraph.kind === ":dialogue" && fitting > 1 && lines.length * lineHeight > format.page.lines - 1;
  if (split.offset > 0 || !(isUntouched || isEndlessSpeech) || fitting === 0 || fitting >= lines.length)
    return split;
  return { offset: charCount(lines.slice(0, fitting)) - 1, "lost-lines": 0 };
}

/** Offsets are counted on the paragraph's own text; citations and the like may show another one. */
function linesOfText(paragraph: Paragraph, format: DocumentFormat, lines: readonly string[]) {
  const text = paragraph.content?.t ?? "";
  if (charCount(lines) === text.length || !linesAreContent(paragraph, format)) return lines;
  return wrapByChars(text, wrapWidth(paragraph, format));
}

/** The lines before and after a page break. Text is wrapped anew; columns keep their lines. */
function linesAround(
  paragraph: Paragraph,
  format: DocumentFormat,
  lines: readonly string[],
  at: number,
): readonly [staying: readonly string[], continued: readonly string[]] {
  if (linesAreContent(paragraph, format)) {
    const [text, maxChars] = [paragraph.content?.t ?? "", wrapWidth(paragraph, format)];
    return [wrapByChars(text.slice(0, at), maxChars), wrapByChars(text.slice(at), maxChars)];
  }
  const count = lines.findIndex((_, i) => charCount(lines.slice(0, i)) >= at);
  return [lines.slice(0, count), lines.slice(count)];
}

/** Breaks a paragraph that does not fit: where, onto which pages, and how many lines the last of them has left. */
export function paginateParagraph(
  paragraph: Paragraph,
  format: DocumentFormat,
  options: PaginationOptions,
  shownLines: readonly string[] = paragraphLines(paragraph, format),
): Pagination {
  const { kind, id } = paragraph;
  const isDialogue = (kind === ":dialogue" || kind === ":parens") && !paragraph["alt?"];
  const isScene =
    reachOf(kind) >= SCENE_REACH ||
    Boolean(paragraph["scene-number"]) ||
    Boolean(options["temp-numbers?"] && isNumberedScene(paragraph));
  // One line of a page of dialogue tells that it goes on.
  const pageLines = format.page.lines - (isDialogue ? 1 : 0);
  const lineHeight = paragraphFormat(format, paragraph)["line-height"] ?? 1;
  const linesPerPage = Math.max(1, Math.floor(pageLines / lineHeight));
  const lines = linesOfText(paragraph, format, shownLines);
  const split = splitPoint(paragraph, format, lines, options);

  const locked = options["locked-page"];
  const lockInForce = options["prev-locked-page"];
  const nextLock = options["next-locked-page"];
  const nextBase = options["next-base"];
  const unlockedIndex = options["unlocked-index"] ?? 0;
  const previousPage = options["prev-page"];
  const label: NumberRecord = locked
    ? { ...locked, "locked?": true }
    : lockInForce
      ? nextSceneNumber(lockInForce, nextLock, unlockedIndex)
      : { base: previousPage + 1 };
  const missing =
    options["page-lock-level"] && nextBase !== undefined ? nextBase - ((label.base ?? 0) + 1) : undefined;
  const speaker = isDialogue ? options["character-name"] : undefined;
  const sceneNumber = isScene ? undefined : options["current-scene-number"];
  const entries: PageEntry[] = [
    {
      // Not spread: adding this many keys to a copy is several times slower.
      offset: split.offset,
      "lost-lines": split["lost-lines"],
      page: previousPage + 1,
      "prev-page": previousPage,
      "page*": label,
      "prev-page*":
        options["prev-page*"] ??
        (lockInForce ? { base: previousPage, "locked?": true } : { base: previousPage }),
      "prev-locked-page": lockInForce,
      "next-locked-page": nextLock,
      "locked-page": locked,
      "next-base": nextBase,
      "pages-missing": missing,
      "page-lock-level": options["page-lock-level"],
      "paragraph-id": id,
      "previous-lines-left": options["lines-left"],
      "unlocked-index": unlockedIndex,
      kind,
      "character-name": speaker,
      "current-scene-number": sceneNumber,
    },
  ];

  const isWhole = split.offset === 0;
  // Only further breaks need offsets in the paragraph's own text; without them it takes the lines that it shows.
  const moved = shownLines.length > linesPerPage ? lines : shownLines;
  const [staying, continued] = isWhole
    ? [[], moved]
    : linesAround(paragraph, format, lines, split.offset + 1);
  const imageLines = imageLineCount(paragraph);
  const chunks: (readonly string[])[] = imageLines > 0 ? [continued.slice(0, imageLines)] : [];
  for (let i = imageLines; i < continued.length; i += linesPerPage)
    chunks.push(continued.slice(i, i + linesPerPage));

  const lockSource = locked ?? lockInForce;
  let offset = isWhole ? -1 : split.offset;
  for (const chunk of chunks.slice(0, -1)) {
    const previous = entries.at(-1)!;
    offset += charCount(chunk);
    const index = previous["page*"]["locked?"] ? 0 : previous["unlocked-index"] + 1;
    entries.push({
      offset,
      "lost-lines": 0,
      page: previous.page + 1,
      "prev-page": previous.page,
      "page*": lockSource ? nextSceneNumber(lockSource, nextLock, index) : { base: previous.page + 1 },
      "prev-page*": previous["page*"],
      "unlocked-index": index,
      "next-base": nextBase,
      "paragraph-id": id,
      kind,
      "character-name": speaker,
      "current-scene-number": sceneNumber,
    });
  }

  const lastLines = chunks.at(-1)?.length ?? 0;
  return {
    "page-entries": entries,
    lines: isWhole ? shownLines : [...staying, ...continued],
    "num-lines-remaining": Math.max(
      0,
      pageLines - lastLines * lineHeight - (chunks.length === 1 ? imageLines : 0),
    ),
  };
}

/** Whether a paragraph fits in the lines, or can at least begin there. A missing one always does. */
export function fitsInLines(
  paragraph: Paragraph | undefined,
  available: number,
  format: DocumentFormat,
  lines?: readonly string[],
): boolean {
  if (!paragraph) return true;
  const shown = lines ?? paragraphLines(paragraph, format);
  const { top = 0, "line-height": lineHeight = 1 } = lookup(format.elements, paragraph.kind) ?? {};
  if (shown.length * lineHeight + imageLineCount(paragraph) + top <= available) return true;
  if (shown.length < 4) return false;
  const own = linesOfText(paragraph, format, shown);
  return splitPoint(paragraph, format, own, { "lines-left": available, "prev-page": 1 }).offset > 0;
}

const CONDENSED_LINES = 2;
/** Above a paragraph. A document has no sheets on the screen: there a line shows where one begins on paper. */
export const linesAbove = (format: ElementFormat, isDocument: boolean): number =>
  isDocument && format["page-break?"] ? CONDENSED_LINES : (format.top ?? 0);

/** The lower margin of one page and the upper one of the next. */
const MARGIN_LINES = 12;

/** The lines that a page break takes on the screen: the rest of the page, both margins and a repeated cue. */
export const pageBreakLines = (
  entry: Pick<PageEntry, "lost-lines" | "character-name">,
  isCondensed: boolean,
): number =>
  isCondensed ? CONDENSED_LINES : MARGIN_LINES + entry["lost-lines"] + (entry["character-name"] ? 1 : 0);
