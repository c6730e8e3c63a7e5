// A screenplay that a program has printed into a text file: each line of the paper is one of the text, and columns are
// made of spaces.
import { canBeName } from "../screenplay-lines";
import { indentOf } from "./joined-lines";
import { isHeading, isOpening, withColumns, withNumbersAtRight } from "./missing-columns";
import { commonest, isPageNumber, type PrintedPage, type TextPiece } from "./printed-rows";
import { creditOf } from "./title-lines";

/** In points. */
const CHAR = 7.2;
const LINE = 12;
/** Nobody knows where the paper ended, so nothing stands below the text. */
const PAPER = { width: 612, height: Number.POSITIVE_INFINITY };
const LEFT_EDGE = 108;
/** Counted from there. */
const MIDDLE = 27.5;
const HEADER = 36;
const TEXT = 72;

/** Where the line of a typewriter ends, with all that stands beside it. */
const MOST_CHARACTERS = 100;

const withoutTabs = (line: string): string => {
  const [first = "", ...others] = line.split("\t");
  return others.reduce(
    (before, after) => before.padEnd(8 * Math.floor(before.length / 8 + 1)) + after,
    first,
  );
};

/**
 * Names stand further in than what is said, and that further in than the headings. Others who set their lines in leave
 * them whole.
 */
function isPrintedScreenplay(lines: readonly string[]): boolean {
  const headings = lines.filter(isHeading).map(indentOf);
  const left = commonest(headings) ?? 0;
  const cues = lines.filter((line, index) => {
    const below = lines.slice(index + 1, index + 3);
    const spoken = below.find((each) => !each.trim().startsWith("(")) ?? "";
    return spoken.trim() && indentOf(spoken) >= left + 3 && indentOf(line) > indentOf(spoken) + 1;
  });
  const isBroken = lines.some((line, index) => {
    const next = lines[index + 1] ?? "";
    return line.trim().length > 45 && next.trim() && indentOf(next) === indentOf(line);
  });
  return (
    isBroken &&
    headings.length > 0 &&
    cues.length > 1 &&
    lines.every((line) => line.length < MOST_CHARACTERS + left)
  );
}

/** At the right of a line, which may also name the script. A scene has its number there, too. */
function pageNumberOf(line: string): number {
  const [, words = "", number = ""] =
    (line.length < 2 * MOST_CHARACTERS && /^(\s*|\s*\S.*?\s{3,})(\S+)\s*$/.exec(line)) || [];
  const isHeader = words.length > 25 && !/^\s*\d/.test(words) && !isHeading(words);
  return isHeader && isPageNumber(number) ? Number.parseInt(number, 10) : 0;
}

/** Parted by form feeds, or else where the text begins and where a line holds the next page's number. */
function sheetsOf(sheets: readonly (readonly string[])[]): readonly (readonly string[])[] {
  if (sheets.length > 1) return sheets;
  const lines = sheets.flat();
  const opening = lines.findIndex(isOpening);
  // A title page may have such gaps itself, but none parts a writer from "Written by".
  const credit = lines.slice(0, Math.max(0, opening)).findLastIndex((line) => creditOf(line.trim()));
  const writer = credit < 0 ? -1 : lines.findIndex((line, k) => k > credit && line.trim());
  const gap = lines.findLastIndex(
    (_, k) => k > Math.max(2, writer) && k <= opening && lines.slice(k - 3, k).every((line) => !line.trim()),
  );
  // On one page a heading has an empty line above it.
  const isOnTop = credit >= 0 && (gap < 0 || lines[opening - 1]!.trim() !== "");
  const start = isOnTop ? opening : gap;
  const parted: string[][] = [[]];
  let last = 0;
  for (const [index, line] of lines.entries()) {
    const number = pageNumberOf(line);
    const isNext = number > last && number <= last + 2;
    if (isNext) last = number;
    if (isNext || index === start) parted.push([]);
    parted.at(-1)!.push(line);
  }
  return parted;
}

type Cell = { readonly words: string; readonly column: number; readonly row: number };

const cellsOf = (lines: readonly string[]): Cell[] =>
  lines.flatMap((line, row) =>
    Array.from(line.matchAll(/\S+(?: {1,2}\S+)*/g), ({ 0: words, index: column }) => ({
      words,
      column,
      row,
    })),
  );

/** Where headings and action begin. Numbers in the margin move it from page to page. */
const leftOf = (cells: readonly Cell[]): number | undefined =>
  commonest(cells.filter(({ words }) => isHeading(words) || words.length > 45).map(({ column }) => column));

/** Where what is said begins: right under a name that stands further in. */
const speechOf = (cells: readonly Cell[]): number | undefined =>
  commonest(
    cells.flatMap(({ words, column, row }, index) => {
      const below = cells[index + 1];
      const isAlone = cells[index - 1]?.row !== row && below?.row === row + 1;
      const isName = isAlone && canBeName(words) && !below.words.startsWith("(") && below.column < column - 1;
      return isName ? [below.column] : [];
    }),
  );

/** The pages as they were printed; nothing for any other text. */
export function laidOutPages(text: string): readonly PrintedPage[] | undefined {
  const parts = text.trim().includes("\f") ? text.split("\f") : [text.replaceAll("\f", "\n")];
  const typed = withNumbersAtRight(parts.map((sheet) => sheet.split("\n").map(withoutTabs)));
  const printed = isPrintedScreenplay(typed.flat()) ? typed : withColumns(typed);
  if (!isPrintedScreenplay(printed.flat())) return undefined;
  const sheets = sheetsOf(printed).filter((lines) => lines.some((line) => line.trim()));
  const pages = sheets.map(cellsOf);
  const whole = pages.filter((cells) => leftOf(cells) !== undefined && speechOf(cells) !== undefined);
  const setIn = commonest(whole.map((cells) => speechOf(cells)! - leftOf(cells)!)) ?? 0;
  // Speeches may be as wide as the rest where they got their column here.
  const set = printed === typed ? undefined : commonest(printed.flat().filter(isHeading).map(indentOf));
  let usual: number | undefined;
  const edgeOf = (cells: readonly Cell[]): number => {
    const own = (usual ?? leftOf(cells)) === undefined ? undefined : (set ?? leftOf(cells));
    usual = own ?? usual;
    if (own !== undefined) return own;
    // A title page begins with what stands in its middle.
    if (usual === undefined) return cells[0]!.column + cells[0]!.words.length / 2 - MIDDLE;
    // Some programs begin each page where its first words stand.
    const speech = speechOf(cells);
    return speech === undefined ? usual : speech - setIn;
  };
  return pages.map((cells) => {
    const edge = edgeOf(cells);
    const first = cells.filter(({ row }) => row === cells[0]?.row);
    const last = first.at(-1)?.words ?? "";
    // A scene has its number on both sides.
    const top = isPageNumber(last) && (first.length < 3 || first[0]!.words !== last) ? HEADER : TEXT;
    const pieces = cells.map(
      ({ words, column, row }): TextPiece => ({
        text: words,
        x: LEFT_EDGE + (column - edge) * CHAR,
        y: top + (row - cells[0]!.row) * LINE,
        width: words.length * CHAR,
        size: LINE,
      }),
    );
    return { ...PAPER, pieces };
  });
}
