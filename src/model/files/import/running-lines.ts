// What stands above or below the text on one page after the other: its number, the title, the author.
import { isPageNumber, type PrintedPage, type PrintedRow, rowsOf, rowText } from "./printed-rows";

/** At either end of a page. */
const MOST_LINES = 3;
/** In points: nearer to the edge stands no text. */
const MARGIN = 56;

type Edge = {
  readonly y: number;
  readonly size: number;
  readonly text: string;
  /** The same on all its pages. A sign or a gap parts the page's number from it, since "Chapter 3" is a heading. */
  readonly key: string;
};

function edgeOf({ cells, y, size }: PrintedRow, { height }: PrintedPage): Edge {
  const text = rowText({ cells: cells.filter((cell) => cells.length === 1 || !isPageNumber(cell.text)) });
  const isOutside = y < MARGIN || y > height - MARGIN + 12;
  const constant = text.replace(isOutside ? /\d+/g : /^\d+\s*[^\s\w]+\s*|\s*[^\s\w]+\s*\d+$/g, "");
  return { y, size, text, key: `${Math.round(y)} ${constant}` };
}

function edgesOf(page: PrintedPage): readonly (readonly Edge[])[] {
  const rows = rowsOf(page).map((row) => edgeOf(row, page));
  return [rows.slice(0, MOST_LINES), rows.slice(-MOST_LINES).reverse()];
}

/** The keys of the lines that return at least on every third page, as the two sides of a book and its chapters differ. */
function returning(pages: readonly (readonly (readonly Edge[])[])[]): ReadonlySet<string> {
  const places = new Map<string, number[]>();
  for (const [page, edges] of pages.entries())
    for (const key of new Set(edges.flat().map((edge) => edge.key))) {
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
  const bare = pages.map((page, index) => {
    const found = edges[index]!.flatMap((lines) => {
      const number = lines.findIndex(({ text }) => isPageNumber(text));
      const end = lines.findIndex(({ key }, place) => place !== number && !keys.has(key));
      return end < 0 ? lines : lines.slice(0, end);
    });
    for (const { text, key } of found) if (!isPageNumber(text) && !running.has(key)) running.set(key, text);
    const isText = ({ y }: { readonly y: number }) =>
      !found.some((edge) => Math.abs(y - edge.y) < 0.4 * edge.size);
    return found.length > 0 ? { ...page, pieces: page.pieces.filter(isText) } : page;
  });
  return { pages: bare, running: [...running.values()] };
}
