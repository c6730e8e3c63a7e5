// What stands above or below the text on one page after the other: its number, the title, the author.
import {
  type Cell,
  commonest,
  isPageNumber,
  PAGE_NUMBER,
  type PrintedPage,
  type PrintedRow,
  rowsOf,
  rowText,
} from "./printed-rows";

/** At either end of a page. */
const MOST_LINES = 3;
/** In points: nearer to the edge stands no text. */
const MARGIN = 56;
const LINES_OF_FULL_PAGE = 20;
/** Of a line that may return. */
const MOST_CHARACTERS = 200;

/** A sign or a gap parts the page's number from the words of a line above the text: "Chapter 3" is a heading. */
const PARTED_NUMBER = new RegExp(
  `^${PAGE_NUMBER}\\s*[^\\s\\p{L}\\p{N}]+\\s*|\\s*[^\\s\\p{L}\\p{N}]+\\s*${PAGE_NUMBER}$`,
  "iu",
);

type Edge = {
  readonly y: number;
  readonly size: number;
  readonly text: string;
  /** One of them is the same on all its pages. All but the first leave out a number that counts the pages. */
  readonly keys: readonly string[];
  /** Whether it may tell that a line with such a number returns. */
  readonly mayCount: boolean;
  /** Whether it is the page's number, whatever the other pages have. */
  readonly isNumber: boolean;
};

/** Of the `ends` one may return while the rest of the line changes. */
function edgeOf(
  { cells, y, size }: PrintedRow,
  height: number,
  number: number,
  { mayCount, ends }: { readonly mayCount: boolean; readonly ends: readonly Cell[] },
): Edge {
  const text = rowText({ cells: cells.filter((cell) => cells.length === 1 || !isPageNumber(cell.text)) });
  const isOutside = y < MARGIN || y > height - MARGIN + 12;
  const constant = text.replace(isOutside ? /\d+/g : PARTED_NUMBER, "");
  const counted = Array.from(
    text.slice(0, MOST_CHARACTERS).matchAll(/\d{1,4}/g),
    ({ 0: digits, index }) =>
      `${text.slice(0, index)}#${Number(digits) - number}#${text.slice(index + digits.length)}`,
  );
  const beside = ends.map(({ text: end }) => `| ${/^\d+$/.test(end) ? Number(end) - number : end}`);
  return {
    y,
    size,
    text,
    keys: [constant, ...counted, ...beside].map((line) => `${Math.round(y)} ${line}`),
    mayCount,
    isNumber: isPageNumber(text),
  };
}

function edgesOf(page: PrintedPage, number: number): readonly (readonly Edge[])[] {
  const rows = rowsOf(page);
  const size = commonest(rows.map((row) => row.size)) ?? 0;
  const step = commonest(rows.slice(1).map((row, index) => row.y - rows[index]!.y)) ?? 0;
  // What a table or a poem says again and again is text.
  const inside = rows.slice(1, -1);
  const isInside = (row: PrintedRow, text: string) =>
    inside.some(
      (other) => other !== row && (rowText(other) === text || other.cells.some((cell) => cell.text === text)),
    );
  const edges = (some: readonly PrintedRow[], isFoot: boolean) =>
    some.map((row, index) => {
      // "Chapter 3" above a few lines is a heading, and so is a larger one.
      const mayCount = isFoot || (rows.length > LINES_OF_FULL_PAGE && row.size < 1.05 * size);
      // Beside the page's number, or what else returns, may stand the name of a section.
      const isApart = index === 0 && Math.abs((some[1]?.y ?? row.y) - row.y) > 1.6 * step;
      const ends = isApart && row.cells.length > 1 ? [row.cells[0]!, row.cells.at(-1)!] : [];
      const found = ends.filter(({ text }) => !isInside(row, text));
      const edge = edgeOf(row, page.height, number, { mayCount, ends: found });
      // Large numbers that don't count the pages are those of chapters.
      if (!isFoot && row.size > 1.1 * size && /\d/.test(edge.text))
        return { ...edge, keys: edge.keys.slice(1), mayCount: true, isNumber: false };
      return isInside(row, rowText(row)) ? { ...edge, keys: [] } : edge;
    });
  return [edges(rows.slice(0, MOST_LINES), false), edges(rows.slice(1).slice(-MOST_LINES).reverse(), true)];
}

/** The keys of the lines that return at least on every third page, as the two sides of a book and its chapters differ. */
function returning(pages: readonly (readonly (readonly Edge[])[])[]): ReadonlySet<string> {
  const places = new Map<string, number[]>();
  for (const [page, edges] of pages.entries())
    for (const key of new Set(
      edges.flat().flatMap(({ keys, mayCount }) => (mayCount ? keys : keys.slice(0, 1))),
    )) {
      const found = places.get(key);
      if (found) found.push(page);
      else places.set(key, [page]);
    }
  const least = pages.length > 6 ? 3 : 2;
  const isRunning = (found: readonly number[]) =>
    found.length >= least && found.length * 3 > found.at(-1)! - found[0]!;
  return new Set(Array.from(places).flatMap(([key, found]) => (isRunning(found) ? [key] : [])));
}

/** The pages with nothing but their text, and what else their lines said. */
export function withoutRunningLines(pages: readonly PrintedPage[]): {
  readonly pages: readonly PrintedPage[];
  readonly running: readonly string[];
} {
  const edges = pages.map(edgesOf);
  const keys = returning(edges);
  const running = new Map<string, string>();
  const keyOf = (edge: Edge) => edge.keys.find((key) => keys.has(key));
  const bare = pages.map((page, index) => {
    const found = edges[index]!.flatMap((lines) => {
      const number = lines.findIndex(({ isNumber }) => isNumber);
      const end = lines.findIndex((edge, place) => place !== number && !keyOf(edge));
      return end < 0 ? lines : lines.slice(0, end);
    });
    for (const edge of found) {
      const key = keyOf(edge) ?? "";
      if (!isPageNumber(edge.text) && !running.has(key)) running.set(key, edge.text);
    }
    const isText = ({ y }: { readonly y: number }) =>
      !found.some((edge) => Math.abs(y - edge.y) < 0.4 * edge.size);
    return found.length > 0 ? { ...page, pieces: page.pieces.filter(isText) } : page;
  });
  return { pages: bare, running: [...running.values()] };
}
