// Puts every row where the analysis has counted it, so the pages on paper are those of the screen.

import { lookup } from "@model/data";
import { analyseDocument } from "@model/document/analysis/analyse-document";
import type { Analysis } from "@model/document/analysis/analysis";
import { pageEntriesOf } from "@model/document/analysis/analysis-readers";
import { mergeAnalysis } from "@model/document/analysis/merge-analysis";
import { footnoteCitations } from "@model/document/citations/citations";
import { colorToHex6 } from "@model/document/colors";
import { type DocumentFormat, effectiveFormat, paragraphFormat } from "@model/document/document-format";
import { nameKey } from "@model/document/letter-case";
import { breaksByRow } from "@model/document/lines/break-rows";
import { saysContinued } from "@model/document/lines/page-seams";
import type { PageEntry } from "@model/document/lines/paginate-paragraph";
import { imageLineCount } from "@model/document/lines/paragraph-lines";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { characterParts } from "@model/document/paragraph-parts";
import { cardOfSpeaker } from "@model/document/paragraph-text";
import { type ParagraphId, revisionMarksInRange } from "@model/document/rich-text";
import {
  dialogueNumberText,
  formatSceneNumber,
  isNumberedScene,
} from "@model/document/screenplay/scene-number";
import { scriptLanguage } from "@model/document/script-language";
import { scriptWords } from "@model/document/script-words";
import type { ExportRequest } from "@model/files/export-form";
import { marginMarks } from "./margin-marks";
import { type Cell, paragraphRows, type Row } from "./paragraph-rows";
import { CHAR, LINE, type Paper, type PrintedItem, type PrintedLine, paperOf, type Run } from "./sheets";
import { textRuns } from "./text-runs";

/** A row of a paragraph on its page, with all that stands beside it. */
export type PlacedRow = {
  readonly paragraph: Paragraph;
  readonly "scene-id": ParagraphId | undefined;
  /**
   * The top of the text, which in a row higher than one line lies below the top of the row.
   */
  readonly y: number;
  /**
   * The paragraph's own text. A cue's ending is added in `items` only, so what reads the cells
   * does not meet it.
   */
  readonly cells: Row;
  /**
   * Boxes come before the lines of text, so that text drawn in this order stays above its
   * background.
   */
  readonly items: readonly PrintedItem[];
};

export type LaidPage = {
  readonly index: number;
  /** The break that begins it; the first page has none. */
  readonly entry: PageEntry | undefined;
  readonly rows: PlacedRow[];
};

export type Layout = {
  readonly document: Document;
  readonly format: DocumentFormat;
  readonly analysis: Analysis;
  readonly paper: Paper;
  readonly pages: readonly LaidPage[];
};

type Context = Omit<Layout, "pages"> & {
  readonly settings: ExportRequest;
  /**
   * By the key of the name, as `speakerOf` returns it.
   */
  readonly highlights: ReadonlyMap<string, string | undefined>;
  readonly shadedAlternates: ReadonlySet<ParagraphId>;
};

const SHADE = "#F0F2F6";
const ALTERNATE_BAR = "#1919EC";
const GREY = "#A0A0A0";
const speechKinds: readonly string[] = [":character", ":parens", ":dialogue"];

/** The format of the printed page, whatever a window shows. */
export function printFormat(document: Document, app: string): DocumentFormat {
  const format = effectiveFormat({ document, "env-info": { app } });
  // These come after the spread so that they win over the document's own format.
  return { ...format, "no-page-breaks?": false, "editor-info": undefined, "translation-id": undefined };
}

export const printAnalysis = (document: Document, app: string): Analysis =>
  mergeAnalysis(
    undefined,
    analyseDocument({ document }, { format: printFormat(document, app), "analyzer?": true }),
  );

const textAt = (
  x: number,
  y: number,
  runs: readonly Run[],
  width: number,
  align?: ":right",
): PrintedLine => ({
  kind: "line",
  x,
  y,
  width,
  runs,
  align,
});

/** A number in the left margin, and in the right one when the script has them on both sides. */
export function sceneNumberItems({ format, paper }: Omit<Layout, "pages">, text: string, y: number) {
  const scene = lookup(format.elements, ":scene");
  const runs = [{ text, bold: scene?.["bold?"] }];
  // Ends 3 characters before the text. With a margin of 15 characters the box is 12 wide; a number
  // of 14 widens it to the right, as it cannot begin left of the sheet.
  const left = textAt(0, y, runs, Math.max(paper.left - 3 * CHAR, text.length * CHAR), ":right");
  return scene?.["right-margin?"]
    ? [left, textAt(paper.right + CHAR, y, runs, Math.max(4, text.length) * CHAR)]
    : [left];
}

function listSign({ kind, "checked?": isChecked }: Paragraph, order = 1): string {
  if (kind === ":list-numbered") return `${order}.`;
  return kind === ":list-check" ? (isChecked ? "[x]" : "[ ]") : "•";
}

/** What stands beside the first row only. */
function labelItems(context: Context, paragraph: Paragraph, cells: Row, y: number): PrintedItem[] {
  const { settings, format, analysis, paper } = context;
  // Leaves one character between label and text. For an indent of 10 and a width of 30 the label
  // ends at 9, or begins at 41 when the cell is mirrored.
  const before = ({ indent, width, isMirrored }: Cell, run: Run): PrintedLine =>
    isMirrored
      ? {
          ...textAt(paper.left + (indent + width + 1) * CHAR, y, [run], run.text.length * CHAR),
          isRightToLeft: true,
        }
      : textAt(0, y, [run], paper.left + (indent - 1) * CHAR, ":right");
  // The first case that applies is the only one: scene number, then list sign, then dialogue
  // number. A scene whose numbers are not wanted goes on to the next two.
  const number = paragraph["scene-number"];
  if (number && settings["scene-numbers?"] && isNumberedScene(paragraph))
    return sceneNumberItems(context, formatSceneNumber(number, lookup(format.elements, ":scene")), y);
  const listOrder = lookup(analysis.paragraphs, paragraph.id)?.["list-order"];
  if (listOrder) return cells.map((cell) => before(cell, { text: listSign(paragraph, listOrder) }));
  const speech = dialogueNumberText(paragraph);
  if (!speech) return [];
  // The second column of a pair gets its own label, so 12 stands beside the first and 12r beside
  // the second.
  return cells.map((cell, side) => before(cell, { text: side > 0 ? `${speech}r` : speech, color: GREY }));
}

/** The key of the name, or nothing. */
function speakerOf({ analysis }: Context, paragraph: Paragraph, cell: Cell | undefined): string {
  // A cell with its own cue names its speaker itself, and the test for undefined lets an empty cue
  // count as well. Other cells take the name that the analysis found for the paragraph.
  if (cell?.cue !== undefined) return nameKey(characterParts(cell.cue)["character/name"]);
  if (!speechKinds.includes(paragraph.kind)) return "";
  return nameKey(lookup(analysis.paragraphs, paragraph.id)?.["character-name"] ?? "");
}

/**
 * Takes the top and full height of the row, not the place of its text, so that the boxes of
 * neighbouring rows meet without a gap.
 */
function backgroundItems(context: Context, paragraph: Paragraph, cells: Row, y: number, height: number) {
  const { paper, settings, shadedAlternates } = context;
  const box = (x: number, right: number, color: string): PrintedItem => ({
    kind: "box",
    x,
    y,
    width: right - x,
    height,
    color,
  });
  const bar = paper.left - CHAR;
  // False unless sides are printed, and then the filter passes no cell.
  const wanted = settings["export-area"] === "sides" && nameKey(settings.character?.trim() ?? "");
  const spoken = cells.filter((cell) => wanted && speakerOf(context, paragraph, cell) === wanted);
  return [
    ...spoken.map(({ cue, indent, width }) =>
      cue === undefined
        ? box(paper.left, paper.right, SHADE)
        : box(paper.left + indent * CHAR, paper.left + (indent + width) * CHAR, SHADE),
    ),
    ...(shadedAlternates.has(paragraph.id) ? [box(bar, paper.right, SHADE)] : []),
    ...(paragraph["alt?"] ? [box(bar - 2, bar, ALTERNATE_BAR)] : []),
  ];
}

function cellItem(
  context: Context,
  paragraph: Paragraph,
  cell: Cell,
  y: number,
  ending: string,
): PrintedLine {
  const { settings, paper, highlights, format } = context;
  const background = highlights.get(speakerOf(context, paragraph, cell));
  const look = { paragraph, format: cell.format, language: format.language, settings, background };
  // The ending must not move the text. For an indent of 20, a width of 30 and an ending of 9, text
  // from right to left starts at 11 and is 39 wide, so its right edge stays at 50.
  return {
    kind: "line",
    x: paper.left + (cell.indent - (cell.isRightToLeft ? ending.length : 0)) * CHAR,
    y,
    width: (cell.width + ending.length) * CHAR,
    runs: [...textRuns(cell.text, look), ...textRuns({ t: ending }, look)],
    align: cell.format.align,
    isRightToLeft: cell.isRightToLeft,
    size: LINE * (cell.format["size-factor"] ?? 1),
  };
}

/** What marks a cue whose character goes on speaking. */
export function cueEnding(
  { document, format, analysis }: Pick<Layout, "document" | "format" | "analysis">,
  { id, kind, content }: Paragraph,
): string {
  // The analysis must find that the speaker goes on, and the format must want it marked for this
  // kind. A cue in which the writer has already said so is left as it is.
  const goesOn =
    lookup(analysis.paragraphs, id)?.["contd?"] && lookup(format.elements, kind)?.["auto-contd?"];
  return goesOn && !saysContinued(content?.t ?? "")
    ? ` (${scriptWords[scriptLanguage({ document })].contd})`
    : "";
}

function pictureItem({ paper, format }: Context, paragraph: Paragraph, y: number): PrintedItem {
  // The same height by which `layOutPages` moves down after the picture; if one changes without
  // the other, the row below overlaps it or leaves a hole.
  const height = imageLineCount(paragraph) * LINE;
  const [across = 1, down = 1] = paragraph["dims-px"] ?? [];
  const room = paper.right - paper.left;
  // A picture of 800 by 400 at a height of 120 becomes 240 wide, if there is room. A width that
  // comes out as zero or no number takes the whole room.
  const width = Math.min(room, (height * across) / down || room);
  const { align } = paragraphFormat(format, paragraph);
  const x = paper.left + (room - width) * (align === ":center" ? 0.5 : align === ":right" ? 1 : 0);
  return { kind: "picture", id: paragraph["image-id"], x, y, width, height };
}

function highlightsOf(document: Document, settings: ExportRequest): Context["highlights"] {
  if (settings["no-character-highlights?"]) return new Map();
  const cards = orderParagraphs({ document }, null, document.outline?.characters ?? []);
  // A name without a card, or whose card has no colour, falls back to yellow. Of two names with
  // the same key the later one decides.
  return new Map(
    Array.from(settings["highlighted-characters"] ?? [], (name) => {
      const card = cardOfSpeaker(cards, name);
      return [nameKey(name), colorToHex6(card?.color, 10) ?? colorToHex6("yellow", 10)];
    }),
  );
}

/**
 * Goes once through the paragraphs with a running `y`. Pages turn only at the breaks of the
 * analysis and `y` is never held against the foot of the page, so a height that differs from the
 * analysis shifts rows but does not move a break.
 */
export function layOutPages(document: Document, app: string, settings: ExportRequest): Layout {
  const own = printFormat(document, app);
  const format = { ...own, "footnote-citations": footnoteCitations({ document }, own.citations?.style) };
  const paragraphs = orderParagraphs({ document });
  // `shadedAlternates` takes the first, third, fifth and so on of a list of alternates, so that
  // neighbours can be told apart.
  const context: Context = {
    document,
    format,
    analysis: printAnalysis(document, app),
    paper: paperOf(format),
    settings,
    highlights: highlightsOf(document, settings),
    shadedAlternates: new Set(paragraphs.flatMap(({ alts }) => alts?.filter((_, k) => k % 2 === 0) ?? [])),
  };
  const { analysis, paper } = context;
  // The first page is there from the start, so an empty document still has one, without rows.
  const pages: LaidPage[] = [{ index: 0, entry: undefined, rows: [] }];
  let y = paper.top;
  const turnPage = (entry: PageEntry) => {
    pages.push({ index: entry.page, entry, rows: [] });
    // A speech that goes on leaves the first line to its cue.
    y = paper.top + (entry["character-name"] ? LINE : 0);
  };

  for (const paragraph of paragraphs) {
    const { top = 0, "line-height": lineHeight = 1 } = paragraphFormat(format, paragraph);
    const record = lookup(analysis.paragraphs, paragraph.id);
    // A paragraph for which the analysis has no lines counts as one empty line.
    const lines = lookup(analysis.lines, paragraph.id) ?? [""];
    const rows = paragraphRows(paragraph, lines, format);
    // Keyed by the index of a row, as the loop below asks for it.
    const breaks = breaksByRow(lines, pageEntriesOf(analysis, paragraph.id));
    const texts = rows.map((cells) => cells.map(({ text }) => text));
    const marks = marginMarks(paragraph, texts, settings);
    const height = lineHeight * LINE;
    // No gap at the top of a page. The first item of a list takes one line in place of its own
    // `top`. If the page turns before the first row, `turnPage` sets `y` anew and the gap is gone.
    if (y > paper.top) y += (record?.["list-order"] === 1 ? 1 : top) * LINE;
    for (const [index, cells] of rows.entries()) {
      const entry = breaks.get(index);
      // Before anything of the row is placed, so that a picture goes to the new page with its row.
      if (entry) turnPage(entry);
      const items: PrintedItem[] = [];
      if (index === 0 && paragraph.kind === ":image") {
        items.push(pictureItem(context, paragraph, y));
        y += imageLineCount(paragraph) * LINE;
      }
      // Centres the text in its row: at a line height of 1.5 it starts a quarter of a line down.
      const at = y + (height - LINE) / 2;
      // Only the last row, so a cue that wraps has its ending after the whole name.
      const ending = index === rows.length - 1 ? cueEnding(context, paragraph) : "";
      items.push(...backgroundItems(context, paragraph, cells, y, height));
      if (index === 0) items.push(...labelItems(context, paragraph, cells, at));
      items.push(...cells.map((cell) => cellItem(context, paragraph, cell, at, ending)));
      const mark = marks[index];
      if (mark) {
        // Behind the number of a scene, however long that is.
        const ends = items.map(({ x, width }) => (x > paper.right ? x + width : 0));
        // Needs the labels in `items` already. A right-hand scene number of 6 characters runs from
        // 1 to 7, so the mark moves from 5 to 7.
        items.push(textAt(Math.max(paper.right + 5 * CHAR, ...ends), at, [{ text: mark }], 2 * CHAR));
      }
      pages.at(-1)!.rows.push({ paragraph, "scene-id": record?.["scene-id"], y: at, cells, items });
      y += height;
    }
  }
  return { document, format, analysis, paper, pages };
}

/**
 * A paragraph set as unmarked has none, whatever its text carries; otherwise one cell with the
 * mark is enough.
 */
export const hasForcedMark = ({ paragraph, cells }: PlacedRow): boolean =>
  !paragraph["un-marked?"] &&
  cells.some(({ text }) => revisionMarksInRange(text.ms, 0, text.t.length).has("forcemark"));
