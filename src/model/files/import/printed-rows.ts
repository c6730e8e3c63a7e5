// The text of a PDF, which knows only where its words stand. Places are points from the upper left corner.
import { shiftedNumber } from "@model/document/text-patterns";

export type TextPiece = {
  readonly text: string;
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly size: number;
  /** Read from right to left. */
  readonly isReversed?: boolean;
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
  /** Read from right to left. */
  readonly isReversed: boolean;
};

type Word = Pick<TextPiece, "text" | "isReversed"> & { readonly hasSpace: boolean };

const isFromLeft = ({ text, isReversed }: Word): boolean => !isReversed && /\p{L}/u.test(text);
const isFromRight = ({ isReversed }: Word): boolean => Boolean(isReversed);

/** What stands on the paper for a bracket between words from right to left. */
const mirrored = (text: string): string =>
  text.replace(/[()[\]{}<>«»]/g, (sign) => ")(][}{><»«"["()[]{}<>«»".indexOf(sign)]!);

/** Between words from right to left, the comma behind a name stands on its left. */
function withoutStop(word: Word): readonly Word[] {
  const [, stop, text] = /^([.,:;!?،؛؟…]+)(.*\p{L}.*)$/u.exec(word.isReversed ? "" : word.text) ?? [];
  return stop && text
    ? [
        { ...word, text: stop },
        { text, hasSpace: false },
      ]
    : [word];
}

/** Joins what stands from left to right on the paper. Numbers and signs go with the words around them. */
function inReadingOrder(words: readonly Word[]): string {
  const count = (is: (word: Word) => boolean) =>
    words.filter(is).reduce((sum, { text }) => sum + text.length, 0);
  // Most lines that are set from right to left have more such letters, and few others do.
  const isLineReversed = count(isFromRight) > count(isFromLeft);
  const [isOwn, isOther] = isLineReversed ? [isFromRight, isFromLeft] : [isFromLeft, isFromRight];
  const line = isLineReversed ? words.flatMap(withoutStop).reverse() : words;
  const hasSpace = (at: number) => (isLineReversed ? line[at - 1] : line[at])?.hasSpace;
  const ordered: string[] = [];
  for (let start = 0; start < line.length; start++) {
    let end = start;
    const isTurned = isOther(line[start]!);
    for (let at = start; isTurned && line[at] && !isOwn(line[at]!); at++) if (isOther(line[at]!)) end = at;
    for (let at = end; at >= start; at--) {
      const { text } = line[at]!;
      const isSign = !/[\p{L}\d]/u.test(text);
      ordered.push(hasSpace(at < end ? at + 1 : start) ? " " : "");
      ordered.push(isSign && isTurned !== isLineReversed ? mirrored(text) : text);
    }
    start = end;
  }
  return ordered.join("").trim();
}

/** Pieces with less than two and a half spaces between them are one cell. */
function cellsOf(pieces: readonly TextPiece[]): Cell[] {
  const cells: { words: Word[]; x: number; right: number }[] = [];
  for (const { text, x, width, size, isReversed = false } of pieces.toSorted((a, b) => a.x - b.x)) {
    const last = cells.at(-1);
    const gap = x - (last?.right ?? 0);
    const word = { text, isReversed, hasSpace: gap > 0.15 * size };
    if (!last || gap > 1.5 * size) cells.push({ words: [word], x, right: x + width });
    // Some programs make a word bold by printing it twice.
    else if (Math.abs(x - last.x) > 1 || text !== last.words[0]!.text) {
      last.words.push({ ...word, hasSpace: word.hasSpace && !/\s$/.test(last.words.at(-1)!.text) });
      last.right = x + width;
    }
  }
  return cells.map(({ words, x, right }) => ({ text: inReadingOrder(words), x, right }));
}

/** Small ones above the line lead to a footnote, or are exponents. */
function withRaisedNumbers(row: readonly TextPiece[]): readonly TextPiece[] {
  const largest = row.reduce((most, piece) => (piece.size > most.size ? piece : most));
  return row.map((piece) =>
    piece.size < 0.8 * largest.size && piece.y < largest.y - 0.1 * largest.size
      ? { ...piece, text: shiftedNumber(piece.text, "superscript") }
      : piece,
  );
}

export function rowsOf({ pieces }: PrintedPage): PrintedRow[] {
  // The measure is the first of its row, but for a raised number: a lowered one is far from that. An initial is none.
  const groups: { readonly row: TextPiece[]; measure: TextPiece }[] = [];
  for (const piece of pieces.filter(({ text }) => text.trim()).sort((a, b) => a.y - b.y)) {
    const last = groups.at(-1);
    const isAfterNumber = last && piece.size > last.measure.size && !/\p{L}/u.test(last.measure.text);
    const reach = isAfterNumber && last.measure.size < 0.8 * piece.size ? 0.5 : 0.4;
    if (!last || piece.y - last.measure.y >= reach * piece.size)
      groups.push({ row: [piece], measure: piece });
    else {
      last.row.push(piece);
      if (isAfterNumber) last.measure = piece;
    }
  }
  return groups.map(({ row: group, measure }) => ({
    cells: cellsOf(withRaisedNumbers(group)),
    y: measure.y,
    size: group.reduce((most, { size }) => Math.max(most, size), 0),
    isReversed: group.filter((piece) => piece.isReversed).length * 2 > group.length,
  }));
}

export const rowText = ({ cells }: Pick<PrintedRow, "cells">): string =>
  cells.map(({ text }) => text).join(" ");

/** "12", "A12.", "Page 3 of 6", "Seite 3 von 6". */
export const PAGE_NUMBER = String.raw`(?:(?:pages?|p[aá]g(?:ina)?|seite|sid[ea]|strona|страница|p|s)\.? )?[A-Z]{0,2}\d{1,4}(?:-\d+)?[A-Z]{0,2}(?: (?:of|von|van|de|di|sur|af|av|z|из) \d{1,4})?`;
const IS_PAGE_NUMBER = new RegExp(`^${PAGE_NUMBER}\\.?$`, "iu");

export const isPageNumber = (text: string): boolean => IS_PAGE_NUMBER.test(text);

/** Asked after each line of a paragraph, which may be long. */
export const endsSentence = (text: string): boolean =>
  /[.?!:…。][\p{Pe}\p{Pi}\p{Pf}"'\s]*$|--$/u.test(text.slice(-9));

export function commonest(values: readonly number[]): number | undefined {
  const counts = new Map<number, number>();
  for (const value of values) counts.set(Math.round(value), (counts.get(Math.round(value)) ?? 0) + 1);
  return [...counts].sort((a, b) => b[1] - a[1] || a[0] - b[0])[0]?.[0];
}
