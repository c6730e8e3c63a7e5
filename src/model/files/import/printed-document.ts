import type { Keyword } from "@model/data";
import { listKinds } from "@model/document/element-kinds";
import { newParagraph } from "@model/document/new-paragraph";
import { regionsOf } from "./printed-columns";
import {
  commonest,
  endsSentence,
  isPageNumber,
  joinedLines,
  type PrintedPage,
  type PrintedRow,
  rowsOf,
  rowText,
  type TextPiece,
} from "./printed-rows";
import type { ReadFile } from "./read-file";

const BULLET = /^[•◦▪●○■–*-]\s+/;
const NUMBER = /^\d{1,3}[.)]\s+/;

function kindOf(text: string, sizeFactor: number): Keyword {
  if (sizeFactor > 1.1)
    return sizeFactor > 1.5 ? ":heading-1" : sizeFactor > 1.25 ? ":heading-2" : ":heading-3";
  return BULLET.test(text) ? ":list" : NUMBER.test(text) ? ":list-numbered" : ":general";
}

function widthOfFirstWord({ cells: [first] }: PrintedRow): number {
  const { text = "", x = 0, right = 0 } = first ?? {};
  return ((right - x) * text.split(" ", 1)[0]!.length) / text.length;
}

/** A page's number stands in its first or last line. */
function withoutNumber(page: PrintedPage): PrintedPage {
  const rows = rowsOf(page);
  const numbers = [rows[0], rows.at(-1)].filter((row) => row && isPageNumber(rowText(row)));
  const isNumber = ({ y, size }: TextPiece) => numbers.some((row) => Math.abs(y - row!.y) < 0.4 * size);
  return numbers.length > 0 ? { ...page, pieces: page.pieces.filter((piece) => !isNumber(piece)) } : page;
}

/** A word that was broken at the end of a line; prose is set that way. */
const BROKEN = /([\p{L}\p{M}]+)([-\u2010\u00ad])$/u;

/** The words that stand whole in some line. */
export function wholeWords(pages: readonly PrintedPage[]): ReadonlySet<string> {
  const words = new Set<string>();
  let isRest = false;
  for (const text of pages.flatMap(regionsOf).flatMap((region) => rowsOf(region).map(rowText))) {
    const found = text.toLowerCase().match(/[\p{L}\p{M}]+(?:-[\p{L}\p{M}]+)*/gu) ?? [];
    const isBroken = BROKEN.test(text.slice(-40));
    for (const word of found.slice(isRest ? 1 : 0, isBroken ? -1 : undefined)) words.add(word);
    isRest = isBroken;
  }
  return words;
}

/** Whether the hyphen belongs to the word is told by the rest of the text. */
function withNextLine(before: string, after: string, words: ReadonlySet<string>): string {
  const [, first = "", hyphen] = BROKEN.exec(before.slice(-40)) ?? [];
  const [rest] = /^[\p{Ll}\p{M}]+/u.exec(after.slice(0, 40)) ?? [];
  if (!hyphen || !rest) return joinedLines(before, after);
  const start = first.toLowerCase();
  const isCompound =
    hyphen !== "\u00ad" &&
    !words.has(start + rest) &&
    (words.has(`${start}-${rest}`) || (words.has(start) && words.has(rest)));
  return (isCompound ? before : before.slice(0, -1)) + after;
}

/**
 * Prose: headings are told by their size, paragraphs by the space above them, their indent, or a line before them that
 * had room for their first word.
 */
export function readPrintedDocument(
  pages: readonly PrintedPage[],
  {
    keepsMarkers,
    words = wholeWords(pages),
  }: { readonly keepsMarkers?: boolean; readonly words?: ReadonlySet<string> } = {},
): ReadFile {
  const rows = pages
    .map(withoutNumber)
    .flatMap(regionsOf)
    .flatMap((region) =>
      rowsOf(region).map((row, index, all) => ({
        ...row,
        x: row.cells[0]!.x,
        step: index > 0 ? row.y - all[index - 1]!.y : 0,
        isColumn: region.isColumn,
      })),
    );
  const size = commonest(rows.map((row) => row.size)) || 12;
  /** Where lines are broken, but for a few things that are wider. */
  const edgeOf = (ofColumns: boolean): number => {
    const edges = rows.flatMap((row) =>
      row.isColumn === ofColumns && Math.abs(row.size - size) < 1 ? [row.cells.at(-1)!.right] : [],
    );
    return edges.sort((a, b) => a - b)[Math.floor(0.9 * edges.length)] ?? 0;
  };
  const [edge, columnEdge] = [edgeOf(false), edgeOf(true)];
  const step = Math.min(2.4 * size, commonest(rows.map((row) => row.step).filter(Boolean)) ?? size);
  const drafts: { kind: Keyword; t: string }[] = [];
  for (const [index, row] of rows.entries()) {
    const [text, above, last] = [rowText(row), rows[index - 1], drafts.at(-1)];
    const kind = kindOf(text, row.size / size);
    const isClose = row.step > 0 ? row.step < (1.25 * step * row.size) / size : !endsSentence(last?.t ?? "");
    const isIndented = last?.kind === ":general" && row.x > (above?.x ?? 0) + size && endsSentence(last.t);
    const { right = 0 } = above?.cells.at(-1) ?? {};
    const hadRoom =
      row.step > 0 && right + widthOfFirstWord(row) + 0.6 * size < (row.isColumn ? columnEdge : edge);
    const isAlike = Math.abs(row.size - (above?.size ?? 0)) < 0.5 && !listKinds.has(kind);
    if (last && isClose && isAlike && !isIndented && !hadRoom) last.t = withNextLine(last.t, text, words);
    else drafts.push({ kind, t: listKinds.has(kind) && !keepsMarkers ? text.replace(/^\S+\s+/, "") : text });
  }
  return { paragraphs: drafts.map(({ kind, t }) => newParagraph(kind, { content: { t } })) };
}
