// A paragraph as the rows that the analysis has counted for it.
import { type Dict, lookup } from "@model/data";
import { isMirrored, isRightToLeft } from "@model/document/direction";
import { type DocumentFormat, paragraphFormat } from "@model/document/document-format";
import { type ElementFormat, listKinds } from "@model/document/element-kinds";
import { COLUMN_CHARS, charsPerLine, wrappedText } from "@model/document/lines/paragraph-lines";
import { wrapByChars } from "@model/document/lines/wrap-lines";
import type { Paragraph } from "@model/document/paragraph";
import {
  emptyRichText,
  insertText,
  joinRichTexts,
  markSegments,
  type ParagraphId,
  type RichText,
  splitRichText,
} from "@model/document/rich-text";

/** One column of a row. Places are characters from the left edge of the text area. */
export type Cell = {
  readonly text: RichText;
  readonly indent: number;
  readonly width: number;
  readonly format: ElementFormat;
  readonly isRightToLeft: boolean;
  /** What belongs before the text stands on its right. */
  readonly isMirrored?: boolean;
  /** The cue that the cell belongs to, where that is not the paragraph's speaker. */
  readonly cue?: string;
};

export type Row = readonly Cell[];

function cutIntoLines(value: RichText, lines: readonly string[]): RichText[] {
  if (!value.ms) return lines.map((t) => ({ t }));
  let rest = value;
  return lines.map(({ length }) => {
    const [line, after] = splitRichText(rest, length);
    rest = after;
    return line;
  });
}

/** The analysis' lines with their marks. Those count on the stored text, while the lines may hold citations. */
function markedLines(value: RichText, lines: readonly string[], citations?: Dict<ParagraphId, string>) {
  const whole = lines.join("");
  if (whole === value.t) return cutIntoLines(value, lines);
  const shown = markSegments((text, marks) => {
    const cited = marks.footnote ? lookup(citations, marks.footnote) : undefined;
    return insertText(emptyRichText, 0, cited ?? text, marks);
  }, value).reduce(joinRichTexts, emptyRichText);
  return cutIntoLines(shown.t === whole ? shown : { t: whole }, lines);
}

const columnLines = (value: RichText = emptyRichText): RichText[] =>
  cutIntoLines(value, wrapByChars(value.t, COLUMN_CHARS));

const sideBySide = (left: readonly Cell[], right: readonly Cell[]): Row[] =>
  Array.from({ length: Math.max(left.length, right.length) }, (_, row) =>
    [left[row], right[row]].filter((cell) => cell !== undefined),
  );

const DUAL_CUE_INDENT = 8;

function dualRows(paragraph: Paragraph, format: DocumentFormat): Row[] {
  const side = (cue: RichText = emptyRichText, speech: RichText | undefined, left: number): Cell[] => {
    const inset = Math.max(0, Math.min(DUAL_CUE_INDENT, COLUMN_CHARS - cue.t.length));
    const cell = (text: RichText, kind: ":character" | ":dialogue", indent: number): Cell => {
      const isReversed = isRightToLeft((kind === ":character" ? cue : speech)?.t);
      return {
        text,
        indent: left + (isReversed ? 0 : indent),
        width: COLUMN_CHARS - indent,
        format: { ...lookup(format.elements, kind), align: ":left" },
        isRightToLeft: isReversed,
        isMirrored: isReversed,
        cue: cue.t,
      };
    };
    return [cell(cue, ":character", inset), ...columnLines(speech).map((text) => cell(text, ":dialogue", 0))];
  };
  const second = Math.max(COLUMN_CHARS + 2, Math.floor(format.page["max-chars"] / 2) + 1);
  return sideBySide(
    side(paragraph.character, paragraph.content, 0),
    side(paragraph["right-character"], paragraph["right-content"], second),
  );
}

export function paragraphRows(paragraph: Paragraph, lines: readonly string[], format: DocumentFormat): Row[] {
  if (paragraph.kind === ":dual") return dualRows(paragraph, format);
  const own = paragraphFormat(format, paragraph);
  const counted = wrappedText(paragraph, own);
  const texts = markedLines(counted, lines, format["footnote-citations"]);
  if (own["columns?"]) {
    const column = (value: RichText | undefined, indent: number): Cell[] =>
      (value === counted ? texts : columnLines(value)).map((text) => ({
        text,
        indent,
        width: COLUMN_CHARS,
        format: own,
        isRightToLeft: isRightToLeft(value?.t),
      }));
    return sideBySide(column(paragraph.content, 0), column(paragraph["right-content"], COLUMN_CHARS + 2));
  }
  const level = listKinds.has(paragraph.kind) ? (paragraph["indent-level"] ?? 0) : 0;
  const width = charsPerLine(paragraph, format) * (own["size-factor"] ?? 1);
  const direction = {
    isRightToLeft: isRightToLeft(counted.t),
    isMirrored: isMirrored(counted.t, own.align),
  };
  return texts.map((text, row) => {
    const first = row === 0 ? (own["indent-first"] ?? 0) : 0;
    const before = (own.indent ?? 0) * (level + 1) + first;
    const indent = direction.isMirrored ? format.page["max-chars"] - before - (width - first) : before;
    return [{ text, indent, width: width - first, format: own, ...direction }];
  });
}
