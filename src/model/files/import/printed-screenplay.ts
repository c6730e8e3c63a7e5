import type { Keyword } from "@model/data";
import { saysContinued } from "@model/document/lines/page-seams";
import { newParagraph } from "@model/document/new-paragraph";
import type { Paragraph } from "@model/document/paragraph";
import { joinDialogueContent } from "@model/document/screenplay/dual-dialogue";
import { parseNumberText } from "@model/document/screenplay/scene-number";
import { inAllLanguages } from "@model/document/script-words";
import {
  canBeName,
  hasScenePrefix,
  isFirstTransition,
  isHeadingInCapitals,
  isPlainCapitals,
  isTransitionLine,
  looksInCapitals,
} from "../screenplay-lines";
import { joinedLines } from "./joined-lines";
import {
  type Cell,
  commonest,
  endsSentence,
  isPageNumber,
  type PrintedPage,
  type PrintedRow,
  rowsOf,
  rowText,
} from "./printed-rows";
import type { ReadFile } from "./read-file";
import { withoutNumber } from "./scene-numbers";
import { creditOf, readsAsText, readTitlePage, type TitleLine } from "./title-lines";

const CHAR = 7.2;
const MARGIN = 56;

/** A row of the text itself. */
type Line = {
  readonly cells: readonly Cell[];
  readonly number: string | undefined;
  /** Empty lines above it; nothing at the top of a page. */
  readonly gap: number | undefined;
  /** It follows a "(MORE)" and the repeated cue. */
  readonly goesOn: boolean;
};

const isCue = (text: string): boolean => /\p{L}/u.test(text) && canBeName(text);
const isSign = (text: string): boolean => /^[*+~-]+$/.test(text);
const isSceneNumber = (text: string): boolean => /^[A-Z]{0,3}\d[\w.'-]{0,6}$/.test(text);

/** Others need their brackets, or the colon: a "SUITE" is a room. */
const FOREIGN_CONTINUED = new RegExp(
  "^\\((?:W)\\)$|^(?:\\d\\S{0,5} )?(?:W) ?:(?: \\d\\S{0,5})?$".replaceAll("W", inAllLanguages("continued")),
);
export const isContinued = (text: string): boolean =>
  /^(?:\S{1,6} )?\(?CONTINUED\)?:?(?: \(\d+\))?(?: \S{1,6})?$/.test(text) || FOREIGN_CONTINUED.test(text);

const someCell = (page: PrintedPage, is: (text: string) => boolean): boolean =>
  rowsOf(page).some(({ cells }) => cells.some(({ text }) => is(text)));

/** Whether it is a screenplay. Others have lines such as "4 OFFICE EXT. 12", too. */
export const hasScenes = (pages: readonly PrintedPage[]): boolean =>
  pages.slice(0, 4).some((page) => someCell(page, (text) => hasScenePrefix(text) && looksInCapitals(text)));

/** Where headings and actions begin in this file. */
function leftEdge(rows: readonly PrintedRow[]): number {
  const cells = rows.flatMap((row) => row.cells);
  const all = cells.filter(({ text }) => isHeadingInCapitals(text));
  // A number may stand in the margin.
  const bare = all.filter(({ text }) => !/^\d/.test(text));
  const headings = bare.length > 0 ? bare : all;
  const long = cells.filter(({ text }) => text.length > 45);
  const least = cells.reduce((x, cell) => (cell.text.length > 8 ? Math.min(x, cell.x) : x), 1.5 * 72);
  return commonest(headings.map(({ x }) => x)) ?? commonest(long.map(({ x }) => x)) ?? least;
}

function titleLines(rows: readonly PrintedRow[], { width }: PrintedPage): TitleLine[] {
  return rows.flatMap((row, index): TitleLine[] => {
    const gap = Math.round((row.y - (rows[index - 1]?.y ?? row.y)) / row.size) - 1;
    const empty = Array.from({ length: Math.min(4, gap) }, () => ({ text: "", align: ":center" as const }));
    const lines = row.cells.map(({ text, x, right }): TitleLine => {
      const offset = (x + right - width) / 2;
      return { text, align: Math.abs(offset) < 50 ? ":center" : offset < 0 ? ":left" : ":right" };
    });
    return [...empty, ...lines];
  });
}

const mores = new Set(inAllLanguages("more").split("|"));
const isMore = (text: string): boolean => /^\(.*\)$/.test(text) && mores.has(text.slice(1, -1));

/** The words of a page's last line, if they may be no part of the text. */
function footerOf(rows: readonly PrintedRow[]): string | undefined {
  const text = rowText(rows.at(-1) ?? { cells: [] });
  const isText = isMore(text) || isContinued(text) || isTransitionLine(text) || isHeadingInCapitals(text);
  return isText ? undefined : text.replace(/\P{L}/gu, "");
}

/** What stands apart below the text of most pages, and is the same but for its numbers, goes to `unprinted`. */
function withoutFooters(pages: readonly PrintedRow[][], unprinted: Set<string>): readonly PrintedRow[][] {
  const counts = new Map<string, number>();
  for (const rows of pages) {
    const [above, last] = rows.slice(-2);
    const footer = footerOf(rows);
    if (footer !== undefined && last && last.y - above!.y > 1.5 * above!.size)
      counts.set(footer, (counts.get(footer) ?? 0) + 1);
  }
  const [running] = [...counts].find(([, count]) => count > 1 && 2 * count >= pages.length) ?? [];
  if (running === undefined) return pages;
  const isFooter = (rows: readonly PrintedRow[]) => footerOf(rows) === running;
  unprinted.add(rowText(pages.find(isFooter)!.at(-1)!));
  return pages.map((rows) => (isFooter(rows) ? rows.slice(0, -1) : rows));
}

/** Without page numbers, stars and all that only says that something goes on. Headers go to `unprinted`. */
function bodyLines(pages: readonly PrintedPage[], left: number, unprinted: Set<string>): Line[] {
  const lines: Line[] = [];
  let awaits: "cue" | "speech" | undefined;
  // A footer may have two lines, or the page's number below it.
  const bare = withoutFooters(withoutFooters(pages.map(rowsOf), unprinted), unprinted);
  for (const [pageIndex, rows] of bare.entries()) {
    const { height } = pages[pageIndex]!;
    const isBelowText = (row: PrintedRow) => row.y > height - MARGIN + 12;
    const isText = (row: PrintedRow) =>
      !isBelowText(row) && !isContinued(rowText(row)) && !isPageNumber(rowText(row));
    let above: number | undefined;
    for (const [index, row] of rows.entries()) {
      const first = row.cells[0]!;
      const number = first.right < left && isSceneNumber(first.text) ? first.text : undefined;
      const isMarginal = ({ text, x }: Cell) =>
        text === number ||
        (x > left + 55 * CHAR &&
          (isSign(text) || isSceneNumber(text.replace(/\s*\*+$/, "")) || /^\[[\d,]+\]$/.test(text)));
      const cells = row.cells.slice(number ? 1 : 0).filter((cell) => !isMarginal(cell));
      const text = rowText({ cells });
      const isOuter = index === 0 || index === rows.length - 1;
      // Between other lines "SUITE:" is a room, and "(SEGUE)" a word of its own.
      const goesOn =
        (isMore(text) || isContinued(text)) &&
        (/MORE|CONTINUED/.test(text) || above === undefined || !rows.slice(index + 1).some(isText));
      if (
        text === "" ||
        (goesOn && !isMore(text)) ||
        (isOuter && isPageNumber(text) && cells[0]!.x > left + 25 * CHAR)
      )
        continue;
      const isOutside = isOuter && (row.y < MARGIN || isBelowText(row));
      if (isOutside && !isMore(text) && !isHeadingInCapitals(text)) {
        unprinted.add(rowText({ cells: cells.filter((cell) => !isPageNumber(cell.text)) }));
      } else if (goesOn) awaits = "cue";
      else if (awaits === "cue" && above === undefined && saysContinued(text)) awaits = "speech";
      else {
        const gap = above === undefined ? undefined : Math.round((row.y - above) / row.size) - 1;
        // Some scripts have their numbers on the right side only.
        const beside = row.cells.at(-1)!.text.replace(/\s*\*+$/, "");
        const isBeside =
          !number && isHeadingInCapitals(text) && isMarginal(row.cells.at(-1)!) && isSceneNumber(beside);
        lines.push({ cells, number: isBeside ? beside : number, gap, goesOn: awaits !== undefined });
        [above, awaits] = [row.y, undefined];
      }
    }
  }
  return lines;
}

type Draft = {
  kind: Keyword;
  text: string;
  x: number;
  /** Of the words behind a name in the same line, below which they go on. */
  behindName?: number;
  number?: string | undefined;
  isCentred?: boolean;
};

const isOpen = ({ kind, text }: Draft): boolean => kind === ":parens" && !text.includes(")");

/** Adds a line to the speech that the drafts end with. */
function addSpoken(drafts: Draft[], text: string, x: number): void {
  const last = drafts.at(-1);
  // With words behind the bracket it is a speech that begins so.
  const isAside = /^\((?!.*\)[^)]*\p{L})/u.test(text) && (last?.kind !== ":dialogue" || x > last.x + CHAR);
  if (last && (isOpen(last) || (last.kind === ":dialogue" && !isAside)))
    last.text = joinedLines(last.text, text);
  else drafts.push({ kind: isAside ? ":parens" : ":dialogue", text, x });
}

const paragraphOf = ({ kind, text, number, isCentred }: Draft): Paragraph =>
  newParagraph(kind, {
    // A number may stand in the line itself.
    ...(kind === ":scene" && !number ? withoutNumber({ t: text }) : { content: { t: text } }),
    ...(number && { "scene-number": parseNumberText(number.replace(/\.$/, "")) }),
    ...(isCentred && { format: { align: ":center" } }),
  });

function dualOf([cues, ...lines]: readonly Line[], middle: number): Paragraph {
  const speech = (isRight: boolean) => {
    const drafts: Draft[] = [];
    for (const { text, x } of lines.flatMap(({ cells }) => cells))
      if (x > middle === isRight) addSpoken(drafts, text, x);
    return joinDialogueContent(drafts.map(paragraphOf));
  };
  return newParagraph(":dual", {
    character: { t: cues?.cells[0]?.text ?? "" },
    content: speech(false),
    "right-character": { t: cues?.cells[1]?.text ?? "" },
    "right-content": speech(true),
  });
}

const speechKinds: readonly (Keyword | undefined)[] = [":character", ":parens", ":dialogue"];

type Layout = {
  /** Where headings and actions begin. */
  readonly left: number;
  /** How many empty lines stand between a name and its speech: word processors leave a space below each paragraph. */
  readonly speechGap: number;
};

/** It stands further in than what is below it. */
function isCueAbove(next: Line | undefined, line: Line, { left, speechGap }: Layout): boolean {
  const under = next && ((next.gap ?? 0) <= speechGap || next.goesOn) ? next.cells[0]!.x : 0;
  const name = rowText(line);
  const isName = canBeName(name) && !isTransitionLine(name);
  return isName && under >= left + 3 * CHAR && under < line.cells[0]!.x - CHAR;
}

/** Acts begin on a page of their own. */
const ACT = /^(end of )?(?:act \S+|teaser|cold open|tag)$/i;

/** The kind of a line that begins a paragraph. Columns are told by how they lie to each other, whatever the file. */
function draftOf(line: Line, next: Line | undefined, layout: Layout): Draft {
  const { left, speechGap } = layout;
  const text = rowText(line);
  const { x } = line.cells[0]!;
  const { right } = line.cells.at(-1)!;
  const draft = (kind: Keyword): Draft => ({ kind, text, x, behindName: line.cells.at(-1)!.x });
  if (x < left + 3 * CHAR) {
    if (line.number || isHeadingInCapitals(text)) return { ...draft(":scene"), number: line.number };
    if (isTransitionLine(text)) return draft(":transition");
    return draft(looksInCapitals(text) && (line.gap ?? 0) >= 2 + speechGap ? ":shot" : ":action");
  }
  if (isCueAbove(next, line, layout)) return draft(":character");
  const isCentred = Math.abs((x + right) / 2 - left - 30 * CHAR) < 3 * CHAR;
  const act = isCentred && looksInCapitals(text) ? ACT.exec(text) : null;
  if (act?.[1]) return draft(":end-act");
  if (act && line.gap === undefined) return draft(":start-act");
  if (isCentred) return { ...draft(":action"), isCentred };
  const isTransition = isCue(text) && (isTransitionLine(text) || x > left + 28 * CHAR);
  return draft(isTransition ? ":transition" : ":action");
}

function layoutOf(lines: readonly Line[], left: number): Layout {
  const any = { left, speechGap: Number.POSITIVE_INFINITY };
  // In the middle of the page a short speech is no further out than its name.
  const isNameInside = (line: Line) =>
    line.cells[0]!.x > left + 10 * CHAR && isPlainCapitals(rowText(line)) && isCue(rowText(line));
  const gap = commonest(
    lines.flatMap((line, index) => {
      const next = lines[index + 1];
      return isCueAbove(next, line, any) || isNameInside(line) ? (next?.gap ?? []) : [];
    }),
  );
  return { left, speechGap: Math.min(1, gap ?? 0) };
}

/** Where others have them, counted from the headings. */
const COLUMNS = { speech: 10, aside: 16, name: 22 };

/**
 * Who types a screenplay in a word processor may have speeches in the middle, or set in nothing at all. Then capitals tell
 * the names, and what stands right below them gets the columns of others.
 */
function withSpeechColumns(lines: readonly Line[], layout: Layout): readonly Line[] {
  const { left, speechGap } = layout;
  const isOther = (text: string) =>
    isHeadingInCapitals(text) || isTransitionLine(text) || isFirstTransition(text);
  const names = lines.flatMap((line, index) => {
    const [text, next] = [rowText(line), lines[index + 1]];
    const isName =
      line.gap !== 0 && line.cells.length === 1 && isPlainCapitals(text) && isCue(text) && !isOther(text);
    const hasSpeech = next?.gap !== undefined && next.gap <= speechGap && !isOther(rowText(next));
    return isName && hasSpeech ? [index] : [];
  });
  const isSetIn = (line: Line | undefined) => line !== undefined && line.cells[0]!.x >= left + 3 * CHAR;
  const further = names.filter((index) => isSetIn(lines[index]));
  const cues = new Set(further.length > 1 ? further : names);
  const speeches = Array.from(cues, (index) => lines[index + 1]!).filter(
    (line) => !rowText(line).startsWith("("),
  );
  const column = commonest(speeches.filter(isSetIn).map((line) => line.cells[0]!.x)) ?? Number.NaN;
  const inColumn = speeches.filter((line) => Math.abs(line.cells[0]!.x - column) < CHAR);
  const hasColumns = further.length > 1 && inColumn.length * 3 > speeches.length * 2;
  if (cues.size < 2 || hasColumns) return lines;
  let isSpoken = false;
  return lines.map((line, index) => {
    const text = rowText(line);
    const isTorn = line.gap === undefined && !endsSentence(rowText(lines[index - 1] ?? line));
    const isBelow = line.gap === 0 || (line.gap === speechGap && isSetIn(line));
    const goesOn = cues.has(index - 1) || isBelow || isTorn;
    isSpoken = cues.has(index) || (isSpoken && goesOn && !isOther(text));
    if (!isSpoken) return line;
    const place = cues.has(index) ? "name" : text.startsWith("(") ? "aside" : "speech";
    const x = left + COLUMNS[place] * CHAR;
    return { ...line, cells: [{ text, x, right: x + text.length * CHAR }] };
  });
}

function paragraphsOf(lines: readonly Line[], layout: Layout): Paragraph[] {
  const { left, speechGap } = layout;
  const paragraphs: Paragraph[] = [];
  const drafts: Draft[] = [];
  for (let index = 0; index < lines.length; index++) {
    const line = lines[index]!;
    const [text, { x }, last] = [rowText(line), line.cells[0]!, drafts.at(-1)];
    const isBelow =
      last !== undefined && [last.x, last.behindName ?? last.x].some((place) => Math.abs(x - place) < CHAR);
    const isOverleaf = line.gap === undefined;
    const isCarried = isOverleaf && isBelow && !endsSentence(last.text);
    // Not every text file keeps the empty line above a name.
    const isNewSpeaker =
      (line.gap || (last?.kind === ":dialogue" && x > last.x + 2 * CHAR)) &&
      isCueAbove(lines[index + 1], line, layout);
    // A transition, or what stands in the middle, below a speech with empty lines between its own.
    const isSetOff = last?.kind === ":dialogue" && Boolean(line.gap) && x > last.x + 8 * CHAR;
    // Who sets a speech in with blanks or tabs has its next lines at the margin.
    const isBackAtMargin =
      last?.kind === ":dialogue" && line.gap === 0 && !endsSentence(last.text) && /^\p{Ll}/u.test(text);
    // Nor the one below a heading. Overleaf nobody sees it, but a small letter goes on with a sentence.
    const isUnderHeading =
      last !== undefined &&
      (last.kind === ":scene" || (isOverleaf && !/^\p{Ll}/u.test(text))) &&
      looksInCapitals(last.text) &&
      !looksInCapitals(text);
    const middle = left + 26 * CHAR;
    const isDual =
      line.gap !== 0 &&
      line.cells.length === 2 &&
      line.cells[1]!.x > middle &&
      line.cells.every((cell) => isCue(cell.text));
    if (isDual && lines[index + 1]?.gap === 0) {
      const start = index;
      while (lines[index + 1]?.gap === 0) index++;
      paragraphs.push(...drafts.splice(0).map(paragraphOf), dualOf(lines.slice(start, index + 1), middle));
    } else if (
      isBackAtMargin ||
      (speechKinds.includes(last?.kind) &&
        x >= left + 3 * CHAR &&
        !isNewSpeaker &&
        !isSetOff &&
        ((line.gap !== undefined && line.gap <= speechGap) ||
          line.goesOn ||
          (isOverleaf && (isBelow || last?.kind !== ":dialogue" || text.startsWith("(")))))
    )
      addSpoken(drafts, text, x);
    else if (
      isBelow &&
      !isUnderHeading &&
      !line.number &&
      !isHeadingInCapitals(text) &&
      (line.gap === 0 || (isCarried && last.kind === ":action"))
    )
      last.text = joinedLines(last.text, text);
    else drafts.push(draftOf(line, lines[index + 1], layout));
  }
  return [...paragraphs, ...drafts.map(paragraphOf)];
}

export function readPrintedScreenplay(pages: readonly PrintedPage[]): ReadFile {
  const [first, ...others] = pages;
  // A film with a credit may be called "Act One".
  const isCredited = first && someCell(first, (text) => creditOf(text) !== undefined);
  const isOfText = (text: string) =>
    isHeadingInCapitals(text) || (!isCredited && (isFirstTransition(text) || ACT.test(text)));
  const front = first && others.length > 0 && !someCell(first, isOfText) ? rowsOf(first) : [];
  const hasTitlePage = front.length > 0 && front.length < 25 && !readsAsText(front.map(rowText));
  const body = hasTitlePage ? others : pages;
  const left = leftEdge(body.flatMap(rowsOf));
  const unprinted = new Set<string>();
  const lines = bodyLines(body, left, unprinted);
  const layout = layoutOf(lines, left);
  const paragraphs = paragraphsOf(withSpeechColumns(lines, layout), layout);
  const isA4 = Math.abs((first?.height ?? 0) - 842) < 3;
  return {
    ...(first && hasTitlePage && readTitlePage(titleLines(front, first))),
    ...(isA4 && { format: { page: { type: ":a4", lines: 58 } } }),
    paragraphs,
    unprinted: [...unprinted],
  };
}
