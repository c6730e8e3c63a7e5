// The numbers that the pages of a file bear. An article has those of its journal, and a book begins behind its front.
import {
  isPageNumber,
  type PrintedPage,
  type PrintedRow,
  rowsOf,
  rowText,
} from "@model/files/import/printed-rows";

/** At either end of a page. */
const MOST_LINES = 3;

const standingAlone = ({ cells }: PrintedRow): readonly string[] =>
  cells.flatMap(({ text }) => (isPageNumber(text) ? (/\d+/.exec(text)?.[0] ?? []) : []));

const besideWords = (row: PrintedRow): readonly string[] =>
  rowText(row).match(/^\d{1,4}(?=\s)|(?<=\s)\d{1,4}$/g) ?? [];

/** By how much the numbers are ahead of the sheets on most pages. */
function leadOf(
  pages: readonly (readonly PrintedRow[])[],
  numbersIn: (row: PrintedRow) => readonly string[],
): number | undefined {
  const counts = new Map<number, number>();
  for (const [index, rows] of pages.entries())
    for (const lead of new Set(rows.flatMap(numbersIn).map((number) => Number(number) - index - 1)))
      counts.set(lead, (counts.get(lead) ?? 0) + 1);
  const [lead, count] = [...counts].reduce((most, each) => (each[1] > most[1] ? each : most), [0, 0]);
  return count > 1 && count * 2 > pages.length ? lead : undefined;
}

/** Of each page. A cover before the first one has none. */
export function pageNumbersOf(pages: readonly PrintedPage[]): readonly (number | undefined)[] {
  const ends = pages.map((page) => {
    const rows = rowsOf(page);
    return [...rows.slice(0, MOST_LINES), ...rows.slice(MOST_LINES).slice(-MOST_LINES)];
  });
  // Footnotes and items of lists begin with numbers, too.
  const lead = leadOf(ends, standingAlone) ?? leadOf(ends, besideWords) ?? 0;
  return pages.map((_, index) => (index + 1 + lead > 0 ? index + 1 + lead : undefined));
}
