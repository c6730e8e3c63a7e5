// Papers are set in columns, and a PDF doesn't say so.
import type { PrintedPage, TextPiece } from "./printed-rows";

/** A part of a page that is read from its top to its end. */
type Region = PrintedPage & { readonly isColumn: boolean };

/** Words at the distance of words. */
type Line = { readonly pieces: TextPiece[]; readonly x: number; right: number; readonly y: number };

/** In the size of the words: further apart stand those of two columns, or of a table. */
const WIDEST_SPACE = 0.97;

function piecesInRows(pieces: readonly TextPiece[]): TextPiece[][] {
  const rows: TextPiece[][] = [];
  for (const piece of pieces.filter(({ text }) => text.trim()).sort((a, b) => a.y - b.y)) {
    const row = rows.at(-1);
    if (row && piece.y - row[0]!.y < 0.4 * piece.size) row.push(piece);
    else rows.push([piece]);
  }
  return rows.map((row) => row.sort((a, b) => a.x - b.x));
}

/** How far a piece is from the one before it in its row. */
const gapBefore = (row: readonly TextPiece[], index: number): number => {
  const last = row[index - 1];
  return last ? (row[index]!.x - last.x - last.width) / Math.min(row[index]!.size, last.size) : WIDEST_SPACE;
};

/** Whether lines begin at a place in the middle of the page. A second column may be as near as two spaces. */
function columnStarts(rows: readonly (readonly TextPiece[])[]): (x: number) => boolean {
  const left = rows.reduce((least, [first]) => Math.min(least, first!.x), Number.POSITIVE_INFINITY);
  const right = rows.flat().reduce((most, { x, width }) => Math.max(most, x + width), 0);
  const counts = new Map<number, number>();
  for (const row of rows)
    for (const [index, { x }] of row.entries())
      if (gapBefore(row, index) > 0.6) counts.set(Math.round(x), (counts.get(Math.round(x)) ?? 0) + 1);
  const countAt = (x: number) => [-1, 0, 1].reduce((sum, near) => sum + (counts.get(x + near) ?? 0), 0);
  return (x) => Math.abs((x - left) / (right - left) - 0.5) < 0.1 && countAt(Math.round(x)) >= 3;
}

function linesOf(pieces: readonly TextPiece[]): Line[] {
  const rows = piecesInRows(pieces);
  const startsColumn = columnStarts(rows);
  const lines: Line[] = [];
  for (const row of rows) {
    let last: Line | undefined;
    for (const [index, piece] of row.entries()) {
      const gap = gapBefore(row, index);
      const right = piece.x + piece.width;
      // A bullet is no column.
      const isColumn = last && piece.x - last.x > 8 * piece.size && gap > 0.6 && startsColumn(piece.x);
      if (last && gap < WIDEST_SPACE && !isColumn) {
        last.pieces.push(piece);
        last.right = Math.max(last.right, right);
      } else {
        last = { pieces: [piece], x: piece.x, right, y: piece.y };
        lines.push(last);
      }
    }
  }
  return lines;
}

const isAcross = (line: Line, x: number): boolean => line.x < x && line.right > x;

/** Where two columns of prose part, or the first from two others. Few cells of a table are as long as a full line. */
function gutterOf(lines: readonly Line[], mayHaveThird = true): number | undefined {
  const left = Math.min(...lines.map(({ x }) => x));
  const right = Math.max(...lines.map((line) => line.right));
  const fills = (column: readonly Line[], width: number) =>
    column.filter((line) => line.right - line.x > 0.8 * width).length > 0.3 * column.length;
  let best: { readonly x: number; readonly across: number } | undefined;
  // Words may stand far outside of the paper.
  const step = Math.max(3, (right - left) / 200);
  for (let x = left + 0.25 * (right - left); x < left + 0.75 * (right - left); x += step) {
    const before = lines.filter((line) => line.right <= x);
    const after = lines.filter((line) => line.x >= x);
    const across = lines.length - before.length - after.length;
    const areColumns =
      across < (best?.across ?? Number.POSITIVE_INFINITY) &&
      Math.min(before.length, after.length) >= 3 &&
      before.length + after.length >= Math.max(8, 2 * across) &&
      fills(before, x - left) &&
      (fills(after, right - x) || (mayHaveThird && gutterOf(after, false) !== undefined));
    if (areColumns) best = { x, across };
  }
  return best?.x;
}

/** The parts of a page in the order in which they are read. What spans the columns parts what stands above and below. */
export function regionsOf(page: PrintedPage): readonly Region[] {
  const lines = linesOf(page.pieces);
  const gutter = lines.length > 0 ? gutterOf(lines) : undefined;
  if (gutter === undefined) return [{ ...page, isColumn: false }];
  const edge = (column: readonly Line[]) => Math.min(...column.map(({ x }) => x));
  const shift =
    edge(lines.filter(({ x }) => x >= gutter)) - edge(lines.filter(({ right }) => right <= gutter));
  const regions: Region[] = [];
  let [spanning, first, second]: [TextPiece[], TextPiece[], TextPiece[]] = [[], [], []];
  const finishSpanning = () => {
    if (spanning.length > 0) regions.push({ ...page, pieces: spanning, isColumn: false });
    spanning = [];
  };
  const finishColumns = () => {
    if (first.length > 0) regions.push({ ...page, pieces: first, isColumn: true });
    for (const region of second.length > 0 ? regionsOf({ ...page, pieces: second }) : [])
      regions.push({ ...region, isColumn: true });
    [first, second] = [[], []];
  };
  for (const line of lines) {
    if (isAcross(line, gutter)) {
      finishColumns();
      spanning.push(...line.pieces);
      continue;
    }
    finishSpanning();
    if (line.x < gutter) first.push(...line.pieces);
    // Under the first column its lines end at the same place.
    else second.push(...line.pieces.map((piece) => ({ ...piece, x: piece.x - shift })));
  }
  finishSpanning();
  finishColumns();
  return regions;
}
