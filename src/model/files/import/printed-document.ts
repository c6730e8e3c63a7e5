import type { Keyword } from "@model/data";
import { listKinds } from "@model/document/element-kinds";
import { newParagraph } from "@model/document/new-paragraph";
import { regionsOf } from "./printed-columns";
import { linesWithRoomAbove } from "./printed-edges";
import { commonest, endsSentence, joinedLines, type PrintedPage, rowsOf, rowText } from "./printed-rows";
import type { ReadFile } from "./read-file";
import { withoutRunningLines } from "./running-lines";

/** The letters of a font of signs, which Word takes, have no meaning of their own. */
const BULLET = /^[•◦▪●○■·–*\ue000-\uf8ff-]\s+/;
const NUMBER = /^\d{1,3}[.)]\s+/;

function kindOf(text: string, sizeFactor: number): Keyword {
  if (sizeFactor > 1.1)
    return sizeFactor > 1.5 ? ":heading-1" : sizeFactor > 1.25 ? ":heading-2" : ":heading-3";
  return BULLET.test(text) ? ":list" : NUMBER.test(text) ? ":list-numbered" : ":general";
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
  printed: readonly PrintedPage[],
  {
    keepsMarkers,
    words = wholeWords(printed),
  }: { readonly keepsMarkers?: boolean; readonly words?: ReadonlySet<string> } = {},
): ReadFile {
  const { pages, running } = withoutRunningLines(printed);
  const rows = pages.flatMap(regionsOf).flatMap((region) =>
    rowsOf(region).map((row, index, all) => {
      const [left, right] = [row.cells[0]!.x, row.cells.at(-1)!.right];
      const next = all[index + 1];
      return {
        ...row,
        start: row.isReversed ? region.width - right : left,
        end: row.isReversed ? region.width - left : right,
        step: index > 0 ? row.y - all[index - 1]!.y : 0,
        isColumn: region.isColumn,
        mayEnd: !next || /^\P{L}*\p{Lu}(?!\p{Lu})/u.test(rowText(next)),
      };
    }),
  );
  const size = commonest(rows.map((row) => row.size)) || 12;
  const hadRoom = linesWithRoomAbove(rows, { size, width: pages[0]?.width ?? 0 });
  // Below a full line the text goes on at its own leading, whatever space parts its paragraphs.
  const steps = rows.map((row) => row.step);
  const stepsInside = steps.filter((step, index) => step > 0 && !hadRoom[index]);
  const step = Math.min(2.4 * size, commonest(stepsInside) ?? commonest(steps.filter(Boolean)) ?? size);
  const drafts: { kind: Keyword; t: string }[] = [];
  for (const [index, row] of rows.entries()) {
    const [text, above, last] = [rowText(row), rows[index - 1], drafts.at(-1)];
    const kind = kindOf(text, row.size / size);
    const isClose = row.step > 0 ? row.step < (1.25 * step * row.size) / size : !endsSentence(last?.t ?? "");
    const isIndented =
      last?.kind === ":general" && row.start > (above?.start ?? 0) + size && endsSentence(last.t);
    const isAlike = Math.abs(row.size - (above?.size ?? 0)) < 0.5 && !listKinds.has(kind);
    if (last && isClose && isAlike && !isIndented && !hadRoom[index])
      last.t = withNextLine(last.t, text, words);
    else drafts.push({ kind, t: listKinds.has(kind) && !keepsMarkers ? text.replace(/^\S+\s+/, "") : text });
  }
  return {
    paragraphs: drafts.map(({ kind, t }) => newParagraph(kind, { content: { t } })),
    unprinted: running,
  };
}
