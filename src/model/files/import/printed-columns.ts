// Papers are set in columns, and a PDF doesn't say so.
import type { PrintedPage, TextPiece } from "./printed-rows";

/** A part of a page that is read from its top to its end. */
type Region = PrintedPage & { readonly isColumn: boolean };

/** Words at the distance of words. */
type Line = { readonly pieces: TextPiece[]; readonly x: number; right: number; readonly y: number };

function linesOf(pieces: readonly TextPiece[]): Line[] {
  const lines: Line[] = [];
  let row: TextPiece[] = [];
  const finish = () => {
    let last: Line | undefined;
    for (const piece of row.sort((a, b) => a.x - b.x)) {
      const right = piece.x + piece.width;
      const size = Math.min(piece.size, last?.pieces.at(-1)?.size ?? 0);
      if (last && piece.x - last.right < 0.97 * size) {
        last.pieces.push(piece);
        last.right = Math.max(last.right, right);
      } else {
        last = { pieces: [piece], x: piece.x, right, y: piece.y };
        lines.push(last);
      }
    }
    row = [];
  };
  for (const piece of pieces.filter(({ text }) => text.trim()).sort((a, b) => a.y - b.y)) {
    if (row[0] && piece.y - row[0].y >= 0.4 * piece.size) finish();
    row.push(piece);
  }
  finish();
  return lines;
}

const isAcross = (line: Line, x: number): boolean => line.x < x && line.right > x;

/** Where two columns of prose part. The cells of a table are shorter than their column. */
function gutterOf(lines: readonly Line[]): number | undefined {
  const left = Math.min(...lines.map(({ x }) => x));
  const right = Math.max(...lines.map((line) => line.right));
  const fills = (column: readonly Line[], width: number) =>
    column.reduce((sum, line) => sum + line.right - line.x, 0) > 0.6 * width * column.length;
  let best: { readonly x: number; readonly across: number } | undefined;
  // Words may stand far outside of the paper.
  const step = Math.max(3, (right - left) / 200);
  for (let x = left + 0.25 * (right - left); x < left + 0.75 * (right - left); x += step) {
    const before = lines.filter((line) => line.right <= x);
    const after = lines.filter((line) => line.x >= x);
    const across = lines.length - before.length - after.length;
    const areColumns =
      Math.min(before.length, after.length) >= 3 &&
      before.length + after.length >= Math.max(8, 2 * across) &&
      fills(before, x - left) &&
      fills(after, right - x);
    if (areColumns && across < (best?.across ?? Number.POSITIVE_INFINITY)) best = { x, across };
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
  const finish = (...parts: readonly (readonly [pieces: TextPiece[], isColumn: boolean])[]) => {
    for (const [pieces, isColumn] of parts)
      if (pieces.length > 0) regions.push({ ...page, pieces, isColumn });
  };
  for (const line of lines) {
    if (isAcross(line, gutter)) {
      finish([first, true], [second, true]);
      [first, second] = [[], []];
      spanning.push(...line.pieces);
      continue;
    }
    finish([spanning, false]);
    spanning = [];
    if (line.x < gutter) first.push(...line.pieces);
    // Under the first column its lines end at the same place.
    else second.push(...line.pieces.map((piece) => ({ ...piece, x: piece.x - shift })));
  }
  finish([spanning, false], [first, true], [second, true]);
  return regions;
}
