import type { Paragraph } from "../paragraph";
import type { RichText } from "../rich-text";
import type { PageEntry } from "./paginate-paragraph";
import { COLUMN_CHARS } from "./paragraph-lines";
import { wrapByChars } from "./wrap-lines";

/** The page breaks of a paragraph by the row before which they stand. */
export function breaksByRow(lines: readonly string[], entries: readonly PageEntry[]): Map<number, PageEntry> {
  const breaks = new Map<number, PageEntry>();
  let row = 0;
  let start = 0;
  for (const [index, entry] of entries.entries()) {
    const isWhole = index === 0 && entry.offset === 0;
    while (!isWhole && row < lines.length && (start <= entry.offset || breaks.has(row)))
      start += lines[row++]!.length;
    breaks.set(row, entry);
  }
  return breaks;
}

/**
 * The page breaks of a paragraph in two columns, for the text of each. Both go on overleaf with the same row, which
 * the analysis counts in the lines of the taller one.
 */
export function columnBreaks(
  paragraph: Paragraph,
  lines: readonly string[],
  entries: readonly PageEntry[],
): readonly [left: readonly PageEntry[], right: readonly PageEntry[]] {
  const cueRows = paragraph.kind === ":dual" ? 1 : 0;
  const rows = [...breaksByRow(lines, entries)].filter(([row]) => row > cueRows);
  const breaksOf = (text: RichText | undefined) => {
    const own = wrapByChars(text?.t ?? "", COLUMN_CHARS);
    return rows
      .filter(([row]) => row - cueRows < own.length)
      .map(([row, entry]) => ({
        ...entry,
        offset: own.slice(0, row - cueRows).join("").length - 1,
        // Only the analysis knows both columns, so a text that is written in doesn't count its breaks itself.
        "previous-lines-left": undefined,
      }));
  };
  const left = breaksOf(paragraph.content);
  const right = breaksOf(paragraph["right-content"]);
  return [left, right.map((entry, index) => (left[index] ? { ...entry, "beside?": true } : entry))];
}
