// The text of a PDF, which knows only where its words stand. Places are points from the upper left corner.
export type TextPiece = {
  readonly text: string;
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly size: number;
};

export type PrintedPage = {
  readonly width: number;
  readonly height: number;
  readonly pieces: readonly TextPiece[];
};

export type Cell = { readonly text: string; readonly x: number; readonly right: number };

export type PrintedRow = {
  readonly cells: readonly Cell[];
  readonly y: number;
  readonly size: number;
};

/** Pieces with less than two and a half spaces between them are one cell. */
function cellsOf(pieces: readonly TextPiece[]): Cell[] {
  const cells: Cell[] = [];
  for (const { text, x, width, size } of pieces.toSorted((a, b) => a.x - b.x)) {
    const last = cells.at(-1);
    const gap = x - (last?.right ?? 0);
    if (!last || gap > 1.5 * size) cells.push({ text, x, right: x + width });
    // Some programs make a word bold by printing it twice.
    else if (Math.abs(x - last.x) > 1 || text !== last.text) {
      const space = gap > 0.15 * size && !/\s$/.test(last.text) ? " " : "";
      cells[cells.length - 1] = { text: last.text + space + text, x: last.x, right: x + width };
    }
  }
  return cells.map((cell) => ({ ...cell, text: cell.text.trim() }));
}

export function rowsOf({ pieces }: PrintedPage): PrintedRow[] {
  const groups: TextPiece[][] = [];
  for (const piece of pieces.filter(({ text }) => text.trim()).sort((a, b) => a.y - b.y)) {
    const group = groups.at(-1);
    if (group && piece.y - group[0]!.y < 0.4 * piece.size) group.push(piece);
    else groups.push([piece]);
  }
  return groups.map((group) => ({
    cells: cellsOf(group),
    y: group[0]!.y,
    size: group.reduce((most, { size }) => Math.max(most, size), 0),
  }));
}

export const rowText = ({ cells }: Pick<PrintedRow, "cells">): string =>
  cells.map(({ text }) => text).join(" ");

export const isPageNumber = (text: string): boolean =>
  /^(?:page )?[A-Z]{0,2}\d{1,4}(?:-\d+)?[A-Z]{0,2}\.?$/i.test(text);

/** A line that ends in a hyphen was broken there. */
export const joinedLines = (before: string, after: string): string =>
  before === "" || /[^\s-]-$/.test(before) ? before + after : `${before} ${after}`;

export const endsSentence = (text: string): boolean => /[.?!:…。][)"”’']*$|--$/.test(text);

export function commonest(values: readonly number[]): number | undefined {
  const counts = new Map<number, number>();
  for (const value of values) counts.set(Math.round(value), (counts.get(Math.round(value)) ?? 0) + 1);
  return [...counts].sort((a, b) => b[1] - a[1] || a[0] - b[0])[0]?.[0];
}
