// A printed screenplay in which nothing is set in but the names, or not even those: names and empty lines tell what is
// said. Here it gets the columns that others have.
import {
  canBeName,
  isFirstTransition,
  isHeadingInCapitals,
  isPlainCapitals,
  isTransitionLine,
  TITLE_KEY,
} from "../screenplay-lines";
import { indentOf } from "./joined-lines";
import { commonest, isPageNumber } from "./printed-rows";
import { isContinued } from "./printed-screenplay";

/** Counted from where headings begin. */
const COLUMNS = { speech: 10, aside: 16, name: 22, number: 58 };

/** So far apart, in lines, stand the numbers of two pages. */
const LINES_OF_PAGE = { least: 20, most: 100 };

const MOST_CHARACTERS_OF_NAME = 45;

export const isHeading = (line: string): boolean => isHeadingInCapitals(line.trim());
export const isOpening = (line: string): boolean => isHeading(line) || isFirstTransition(line.trim());

/** A sign by which a writer tells a program how to read a line. */
const isForced = (line: string): boolean => /^(?:[@!>~]|\.(?!\.))\s*\p{L}|\[\[/u.test(line);

/** Whether a margin has ended its lines, and no writer: many go on in the next one with a small letter. */
function isBroken(lines: readonly string[]): boolean {
  const followed = lines.filter((line, index) => line.trim().length > 25 && lines[index + 1]?.trim());
  const goingOn = lines.filter(
    (line, index) => line.trim().length > 25 && /^\s*\p{Ll}/u.test(lines[index + 1] ?? ""),
  );
  const first = lines.find((line) => line.trim()) ?? "";
  const isTyped = TITLE_KEY.test(first) || lines.some(isForced);
  return goingOn.length > 1 && goingOn.length * 3 > followed.length && !isTyped;
}

/** The lines that hold nothing but the number of a page, and that. */
function pageNumbers(lines: readonly string[]): ReadonlyMap<number, number> {
  const alone = lines.flatMap((line, index) =>
    isPageNumber(line.trim()) && !lines[index - 1]?.trim()
      ? [[index, Number(/\d+/.exec(line)?.[0])] as const]
      : [],
  );
  return new Map(
    alone.flatMap((found, k) => {
      const next = alone[k + 1];
      const distance = (next?.[0] ?? 0) - found[0];
      const isNext = distance >= LINES_OF_PAGE.least && distance <= LINES_OF_PAGE.most;
      return next && isNext && next[1] === found[1] + 1 ? [found, next] : [];
    }),
  );
}

/** Sets a text into a column. */
const columnsOf = (lines: readonly string[]) => {
  const left = commonest(lines.filter(isHeading).map(indentOf)) ?? 0;
  return (column: keyof typeof COLUMNS, text: string) => " ".repeat(left + COLUMNS[column]) + text;
};

function eachLine(
  sheets: readonly (readonly string[])[],
  change: (line: string, index: number) => string,
): readonly (readonly string[])[] {
  let next = 0;
  return sheets.map((sheet) => sheet.map((line) => change(line, next++)));
}

/** The same sheets with the numbers of their pages at the right, wherever those stood. */
export function withNumbersAtRight(sheets: readonly (readonly string[])[]): readonly (readonly string[])[] {
  const lines = sheets.flat();
  const numbers = pageNumbers(lines);
  const at = columnsOf(lines);
  return eachLine(sheets, (line, index) =>
    numbers.has(index) ? at("number", `${numbers.get(index)}`) : line,
  );
}

/** The lines with the names of those who speak. */
function cuesIn(lines: readonly string[]): ReadonlySet<number> {
  const opening = lines.findIndex(isOpening);
  const isFurtherIn = (index: number) => indentOf(lines[index]!) > indentOf(lines[index + 1] ?? "") + 2;
  const names = lines.flatMap((line, index) => {
    const [text, next] = [line.trim(), lines[index + 1]?.trim()];
    const isName =
      index > opening &&
      next &&
      !isHeading(next) &&
      text.length < MOST_CHARACTERS_OF_NAME &&
      /^[^(]*\p{L}/u.test(text) &&
      !isTransitionLine(text) &&
      !isContinued(text) &&
      (isFurtherIn(index) ? canBeName(text) : !lines[index - 1]?.trim() && isPlainCapitals(text));
    return isName ? [index] : [];
  });
  const areSetIn = names.filter(isFurtherIn).length * 2 > names.length;
  return new Set(names.filter((index) => isFurtherIn(index) === areSetIn));
}

/** The same sheets for any other text. */
export function withColumns(sheets: readonly (readonly string[])[]): readonly (readonly string[])[] {
  const lines = sheets.flat();
  const cues = isBroken(lines) ? cuesIn(lines) : new Set();
  // In a novel only the titles of its chapters look so.
  if (cues.size * 50 < lines.length) return sheets;
  const at = columnsOf(lines);
  let isSpoken = false;
  return eachLine(sheets, (line, index) => {
    const text = line.trim();
    isSpoken = cues.has(index) || (isSpoken && text !== "" && !isHeading(text));
    if (!isSpoken) return line;
    return at(cues.has(index) ? "name" : text.startsWith("(") ? "aside" : "speech", text);
  });
}
