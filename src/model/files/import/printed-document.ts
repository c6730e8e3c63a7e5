import type { Keyword } from "@model/data";
import { headingKindOrder, headingLevel, listKinds } from "@model/document/element-kinds";
import { newParagraph } from "@model/document/new-paragraph";
import { withNextLine, wordsInLines } from "./joined-lines";
import { regionsOf } from "./printed-columns";
import { linesWithRoomAbove, type PrintedLine } from "./printed-edges";
import { commonest, endsSentence, type PrintedPage, type PrintedRow, rowsOf, rowText } from "./printed-rows";
import { partsScenes, type ReadFile, withEmptyLines } from "./read-file";
import { withoutRunningLines } from "./running-lines";

/** The letters of a font of signs, which Word takes, have no meaning of their own. */
const BULLET = /^[•◦▪●○■·*\ue000-\uf8ff]\s+(?=.*[\p{L}\p{N}])/u;
const DASH = /^[–-]\s+/;
/** A large number fills the room before the words. */
const NUMBER = /^\d{1,3}[.)](?:\s+|(?=\p{L}))/u;

/** `step` leads from the last line of the text above, not of a heading. */
type Draft = { kind: Keyword; t: string; step?: number };

function kindOf(text: string, sizeFactor: number, isItem: boolean): Keyword {
  if (sizeFactor > 1.1)
    return sizeFactor > 1.5 ? ":heading-1" : sizeFactor > 1.25 ? ":heading-2" : ":heading-3";
  return isItem || BULLET.test(text) ? ":list" : NUMBER.test(text) ? ":list-numbered" : ":general";
}

/**
 * The lines that a dash makes an item of a list: there are several, and what goes on below them is set in. Novels in many
 * languages begin with one whatever is said.
 */
function itemsWithDash(rows: readonly PrintedLine[], startsAnew: readonly boolean[]): ReadonlySet<number> {
  const dashes = rows.flatMap((row, index) => (DASH.test(rowText(row)) ? [index] : []));
  const goingOn = dashes.filter((index) => startsAnew[index + 1] === false && !dashes.includes(index + 1));
  const setIn = goingOn.filter(
    (index) => rows[index + 1]!.start > rows[index]!.start + 0.5 * rows[index]!.size,
  );
  return new Set(dashes.length > 1 && 2 * setIn.length >= goingOn.length ? dashes : []);
}

/** The words that stand whole in some line. */
export const wholeWords = (pages: readonly PrintedPage[]): ReadonlySet<string> =>
  wordsInLines(pages.flatMap(regionsOf).flatMap((region) => rowsOf(region).map(rowText)));

/** What a footnote begins with: a raised number, or a sign. */
const NOTE_MARK = /^(?:[¹²³⁰⁴-⁹]+|[*†‡§¶]+)/;

const textsOf = (rows: readonly PrintedRow[]): readonly string[] => rows.map(rowText);

/** Those behind the words of a page. Where each sentence has a number, that stands before it. */
const marksBehindWords = (texts: readonly string[]): ReadonlySet<string> =>
  new Set(texts.flatMap((text) => text.match(/(?<=[^\s*†‡§¶¹²³⁰⁴-⁹])(?:[¹²³⁰⁴-⁹]+|[*†‡§¶]+)/g) ?? []));

const stepsOf = (rows: readonly PrintedRow[]): readonly number[] =>
  rows.slice(1).map((row, index) => row.y - rows[index]!.y);

/**
 * Where the footnotes begin below the text of a page or a column: with a mark that leads there. A table has its own.
 * Those in the size of the text have no other paragraph below them.
 */
function footnotesStart(rows: readonly PrintedRow[], size: number, marks: ReadonlySet<string>): number {
  const [texts, steps] = [textsOf(rows), stepsOf(rows)];
  const leading = commonest(steps) ?? size;
  const endsNotes = (row: PrintedRow, index: number) =>
    row.size > 0.95 * size && !NOTE_MARK.test(texts[index]!) && steps[index - 1]! > 1.25 * leading;
  const start = texts.findIndex((text, index) => {
    const [mark = ""] = NOTE_MARK.exec(text) ?? [];
    const own = rows[index]!.size;
    return (
      marks.has(mark) &&
      (own < 0.95 * size || /\d/.test(mark.normalize("NFKC"))) &&
      rows.every((row, k) => k < index || (row.size < own + 0.5 && !(k > index && endsNotes(row, k))))
    );
  });
  return start > 0 ? start : rows.length;
}

function footnotesOf(rows: readonly PrintedRow[], words: ReadonlySet<string>): Draft[] {
  const notes: Draft[] = [];
  for (const text of textsOf(rows)) {
    const last = notes.at(-1);
    if (last && !NOTE_MARK.test(text)) last.t = withNextLine(last.t, text, words);
    else notes.push({ kind: ":general", t: text });
  }
  return notes;
}

/** How much further in than on the first page the text begins on every other one, as in a book. */
function shiftOfSides(pages: readonly (readonly PrintedRow[])[]): number {
  const [first, second] = [0, 1].map((side) => {
    const starts = pages.flatMap((rows, index) =>
      index % 2 === side ? rows.map(({ cells }) => cells[0]!.x) : [],
    );
    const start = starts.reduce((least, x) => Math.min(least, x), Number.POSITIVE_INFINITY);
    return starts.filter((x) => Math.abs(x - start) < 1).length > 0.4 * starts.length ? start : undefined;
  });
  return first === undefined || second === undefined ? 0 : second - first;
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
  const parted = pages.map((page) =>
    regionsOf(page).map((region) => ({ region, printedRows: rowsOf(region) })),
  );
  const shift = shiftOfSides(parted.map((parts) => parts.flatMap(({ printedRows }) => printedRows)));
  const regions = parted.flatMap((parts, number) => {
    const marks = marksBehindWords(parts.flatMap(({ printedRows }) => textsOf(printedRows)));
    return parts.map((part) => ({ ...part, marks, shift: number % 2 === 1 ? shift : 0 }));
  });
  const size = commonest(regions.flatMap(({ printedRows }) => printedRows.map((row) => row.size))) || 12;
  const rows = regions.flatMap(({ region, printedRows, marks, shift: outer }) => {
    const notesStart = footnotesStart(printedRows, size, marks);
    return printedRows.slice(0, notesStart).map((row, index, all) => {
      const [left, right] = [row.cells[0]!.x - outer, row.cells.at(-1)!.right - outer];
      const next = all[index + 1];
      return {
        ...row,
        start: row.isReversed ? region.width - right : left,
        end: row.isReversed ? region.width - left : right,
        step: index > 0 ? row.y - all[index - 1]!.y : 0,
        isColumn: region.isColumn,
        mayEnd: !next || /^\P{L}*\p{Lu}(?!\p{Lu})/u.test(rowText(next)),
        notes: next ? [] : printedRows.slice(notesStart),
      };
    });
  });
  const hadRoom = linesWithRoomAbove(rows, { size, width: pages[0]?.width ?? 0 });
  const items = itemsWithDash(rows, hadRoom);
  // Below a full line the text goes on at its own leading, whatever space parts its paragraphs.
  const steps = rows.map((row) => row.step);
  const stepsInside = steps.filter((step, index) => step > 0 && !hadRoom[index]);
  const step = Math.min(2.4 * size, commonest(stepsInside) ?? commonest(steps.filter(Boolean)) ?? size);
  const textStart = commonest(rows.map(({ start }) => start)) ?? 0;
  const firstLines = rows.filter(
    (row, index) => hadRoom[index] && kindOf(rowText(row), row.size / size, items.has(index)) === ":general",
  );
  const indent = commonest(firstLines.map(({ start }) => start - textStart)) ?? 0;
  const isIndented = indent > 0.5 * size;
  const drafts: Draft[] = [];
  // They wait for the end of the paragraph that goes on overleaf.
  const notes: Draft[] = [];
  let lastNumber = Number.NaN;
  for (const [index, row] of rows.entries()) {
    const [text, above, last] = [rowText(row), rows[index - 1], drafts.at(-1)];
    const found = kindOf(text, row.size / size, items.has(index));
    const number = found === ":list-numbered" ? Number.parseInt(text, 10) : 0;
    // A number that doesn't count on is a part of the text, such as a section's or a day's.
    const kind = number > 1 && number !== lastNumber + 1 ? ":general" : found;
    const startsAt = (place: number) => isIndented && Math.abs(row.start - textStart - place) < 0.2 * size;
    // Overleaf or in the next column a sentence goes on, but not in what stands below both. Where each paragraph is
    // indented, so does one whose sentence has ended.
    const isBelowColumns = above?.isColumn && !row.isColumn && row.y > above.y;
    const isClose =
      row.step > 0
        ? row.step < (1.25 * step * row.size) / size
        : !isBelowColumns && (!endsSentence(last?.t ?? "") || startsAt(0));
    const further = row.start - (above?.start ?? 0);
    // Below an item of a list a paragraph begins where the text does.
    const isBelowList =
      last !== undefined &&
      listKinds.has(last.kind) &&
      further < -0.5 * size &&
      Math.abs(row.start - textStart) < 0.5 * size;
    const isSetOff =
      (isBelowList || (last?.kind === ":general" && (further > 0.9 * size || startsAt(indent)))) &&
      endsSentence(last?.t ?? "");
    const isAlike = Math.abs(row.size - (above?.size ?? 0)) < 0.5 && !listKinds.has(kind);
    if (last && isClose && isAlike && !isSetOff && !hadRoom[index])
      last.t = withNextLine(last.t, text, words);
    else {
      const sign = kind === ":list-numbered" ? NUMBER : /^\S+\s+/;
      const t = listKinds.has(kind) && !keepsMarkers ? text.replace(sign, "") : text;
      drafts.push(...notes.splice(0), { kind, t, step: last?.kind === ":general" ? row.step : 0 });
      if (kind !== ":list") lastNumber = kind === ":list-numbered" ? number : Number.NaN;
    }
    notes.push(...footnotesOf(row.notes, words));
  }
  const levels = drafts.flatMap(({ kind }) => headingLevel(kind) || []);
  const top = levels.reduce((least, level) => Math.min(least, level), 4);
  const all = [...drafts, ...notes].map(({ kind, t, step = 0 }) => ({
    step,
    // The largest headings are the first level, however large they are.
    paragraph: newParagraph(headingKindOrder[headingLevel(kind) - top] ?? kind, {
      content: { t },
      ...(partsScenes(t) && { format: { align: ":center" } }),
    }),
  }));
  // An empty line more than usual. Where there is room for several, a picture stood.
  const usual = commonest(all.flatMap((each) => each.step || [])) ?? 0;
  const below = all.filter((each) => each.step > usual + 0.8 * step && each.step < usual + 4 * step);
  return {
    paragraphs: withEmptyLines(
      all.map(({ paragraph }) => paragraph),
      new Set(below.map(({ paragraph }) => paragraph.id)),
    ),
    unprinted: running,
  };
}
