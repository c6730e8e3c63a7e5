/** The length of a scene is told in eighths of a page of this many lines. */
export const LINES_PER_PAGE = 54;

/** The most lines that still count as one eighth, two eighths and so on. */
const EIGHTH_LIMITS = [7, 13, 20, 27, 33, 40, 47];
const SIGNS = ["⅛", "¼", "⅜", "½", "⅝", "¾", "⅞"];
const ASCII = ["1/8", "1/4", "3/8", "1/2", "5/8", "3/4", "7/8"];

/** The eighths, 0 to 8, that the lines after the last full page count as. */
function eighthsOf(remainder: number): number {
  if (remainder === 0) return 0;
  return EIGHTH_LIMITS.findIndex((limit) => remainder <= limit) + 1 || 8;
}

/** Lines as pages, in whole eighths. */
export const pageCountOfLines = (lines: number): number =>
  Math.floor(lines / LINES_PER_PAGE) + eighthsOf(lines % LINES_PER_PAGE) / 8;

/** The lines of so many pages; each eighth reads as that eighth again. */
export const linesOfPageCount = (pages: number): number =>
  pages > 0 ? Math.max(1, Math.floor(pages * LINES_PER_PAGE)) : 0;

type EighthsOptions = {
  /** With the word "page". */
  readonly "postfix?"?: boolean;
  /** "3/8" in place of "⅜". */
  readonly "ascii?"?: boolean;
  readonly "page-start"?: number | null;
};

function postfixOf(whole: number, remainder: number): string {
  if (whole > 0) return whole === 1 && remainder === 0 ? " page" : " pages";
  if (remainder >= 21 && remainder <= 26) return " a page";
  return remainder > 47 ? " page" : " of a page";
}

/** "2 ⅜"; below one page the text begins with the space. Nothing for no lines. */
export function pageEighthsLabel(
  lines: number | null | undefined,
  options: EighthsOptions = {},
): string | undefined {
  if (!lines) return undefined;
  const whole = Math.floor(lines / LINES_PER_PAGE) + (options["page-start"] ?? 0);
  const remainder = lines % LINES_PER_PAGE;
  const eighths = eighthsOf(remainder);
  const fraction = (options["ascii?"] ? ASCII : SIGNS)[eighths - 1];
  const count = fraction ? `${whole || ""} ${fraction}` : String(whole + eighths / 8);
  return options["postfix?"] ? count + postfixOf(whole, remainder) : count;
}
