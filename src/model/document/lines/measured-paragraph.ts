/*
 * Works out what one paragraph takes up on the page, from the paragraph and the Measuring inputs
 * alone. The text is split into lines once, and the height and the edited flags both use that
 * result. Lines and height still include deleted text, while the counts and the parts of a scene
 * heading or cue come from the paragraph without it. The revision marks and ids gathered here have
 * the form that latestRevisionColor takes to choose one colour.
 */
import { type Dict, lookup, type ValueSet } from "@model/data";
import { isTranslatable } from "@model/modes/translations";
import type { CollatedRevision } from "../analysis/analysis";
import { withoutDeletedText } from "../deleted-text";
import { type DocumentFormat, paragraphFormat } from "../document-format";
import type { ElementFormat } from "../element-kinds";
import { speltParagraph } from "../letter-case";
import type { Document, Paragraph } from "../paragraph";
import { countIn, type ParagraphParts, partsForText } from "../paragraph-parts";
import { emptyRichText, type ParagraphId, type RichText, revisionMarksInRange } from "../rich-text";
import { countWords } from "../text-patterns";
import { imageLineCount, paragraphLines } from "./paragraph-lines";
import { usualSpelling } from "./usual-spellings";

declare module "../paragraph" {
  interface Paragraph {
    /** By id of the translation. */
    readonly translations?: Dict<string, RichText>;
    readonly "ins-revision-id"?: string;
    /** In comparisons: the paragraph is gone and only kept in view. */
    readonly del?: string | true;
    /** Beats: an act begins here. */
    readonly "act-name"?: string | null;
  }
  interface Document {
    /** The other side of a comparison view. */
    readonly comparison?: { readonly paragraphs?: Dict<ParagraphId, Paragraph> } | null;
    readonly conflicts?: ValueSet<ParagraphId>;
    readonly "revisions-info"?: RevisionsInfo | null;
  }
}

/**
 * The value true is excluded because latestRevisionColor returns it straight from the marks,
 * without a lookup here.
 */
export type RevisionsInfo = {
  /** By revision colour and by revision id. */
  readonly revisions?: Dict<string, Exclude<CollatedRevision, true>>;
  /**
   * Later entries win, so the order of this list decides the colour.
   */
  readonly "revision-order"?: readonly string[];
  readonly "revision-ids"?: readonly string[];
};

/** What lines and heights depend on besides the paragraph itself. */
export type Measuring = {
  readonly format: DocumentFormat;
  readonly comparison: Document["comparison"];
  readonly conflicts: Document["conflicts"];
  readonly "revision-mode?": boolean;
};

/** All that can be said about a paragraph without its neighbours. */
export type MeasuredParagraph = {
  readonly paragraph: Paragraph;
  readonly format: ElementFormat;
  readonly lines: readonly string[];
  /**
   * Undefined means that nothing is to be marked, which differs from a list of false flags.
   */
  readonly editedLines: readonly boolean[] | undefined;
  /** In lines of the page, without the space above. */
  readonly height: number;
  /** What is left of the paragraph without deleted text, which the page shows and nothing counts. */
  readonly left: Paragraph;
  /**
   * Equals the height if nothing was deleted and is 0 if the whole paragraph is. Otherwise it is
   * the height of the remaining text alone, without regard to a comparison or translation.
   */
  readonly leftHeight: number;
  /** Lines under it that only the screen has. */
  readonly below: number;
  readonly parts: ParagraphParts;
  readonly words: number;
  readonly chars: number;
  readonly footnotes: readonly ParagraphId[];
  /**
   * The paragraph's own mark comes after those of its text, and repeated values stay.
   */
  readonly revisions: readonly (string | true)[];
  readonly revisionIds: readonly string[];
};

/** One flag for each line that a change touches; nothing outside revision mode. */
function changedLineFlags(
  isRevisionMode: boolean,
  paragraph: Paragraph,
  lines: readonly string[],
): readonly boolean[] | undefined {
  if (!isRevisionMode || paragraph["un-marked?"]) return undefined;
  if (paragraph.ins) return lines.map(() => true);
  // Offsets are running sums of line lengths, so the lines must join up to the text without gaps.
  // Lines of 60 and 20 characters are checked as 0 to 60 and 60 to 80.
  let start = 0;
  return lines.map((line) => {
    const end = start + line.length;
    const isChanged = revisionMarksInRange(paragraph.content?.ms, start, end).size > 0;
    start = end;
    return isChanged;
  });
}

/** Which lines have a change, while changes are marked. */
export function editedLines(isRevisionMode: boolean, paragraph: Paragraph, lines: readonly string[]) {
  const flags = changedLineFlags(isRevisionMode, paragraph, lines);
  // An edited paragraph in which no line is flagged still gets a flag on its first line. This
  // includes the case where the flags are undefined because revision mode is off.
  if (!paragraph["edited?"] || paragraph["un-marked?"] || flags?.includes(true)) return flags;
  return lines.map((_, i) => i === 0);
}

/**
 * Callers that already have the lines pass them in to save a second split. Line height scales the
 * text but not the picture: 3 lines at 2 with a picture of 12 give 18.
 */
const heightOf = (paragraph: Paragraph, format: DocumentFormat, lines = paragraphLines(paragraph, format)) =>
  lines.length * (paragraphFormat(format, paragraph)["line-height"] ?? 1) + imageLineCount(paragraph);

/** In lines. Without a text it is a line to write one in. */
const translationHeight = (paragraph: Paragraph, format: DocumentFormat): number =>
  format["translation-id"] && isTranslatable(paragraph)
    ? heightOf(
        { ...paragraph, content: lookup(paragraph.translations, format["translation-id"]) ?? emptyRichText },
        format,
      )
    : 0;

const noParts: ParagraphParts = {};

const trimmed = (parts: ParagraphParts): ParagraphParts =>
  Object.fromEntries(Object.entries(parts).map(([key, text]) => [key, text.trim()]));

function partsOf({ kind, content }: Paragraph, format: DocumentFormat): ParagraphParts {
  if (kind !== ":scene" && kind !== ":character") return noParts;
  const parts = partsForText(kind, content?.t ?? "", lookup(format.elements, kind)?.["times-of-day"]);
  if (kind === ":scene") return trimmed(parts);
  const { "character/name": name = "" } = parts;
  // The spelling replaces the name alone; the other parts of the cue stay as they were found.
  return format.spellings ? { ...parts, "character/name": usualSpelling(format, name) } : parts;
}

/**
 * One shared array, so paragraphs without marks get the identical value each time.
 */
const nothing: readonly never[] = [];

export function measureParagraph(stored: Paragraph, measuring: Measuring): MeasuredParagraph {
  const { format, comparison, conflicts } = measuring;
  // The flag goes on a copy, because the stored paragraph must not change. It has to be set before
  // the lines and the format are worked out, since both are asked of this copy.
  const paragraph = conflicts?.has(stored.id)
    ? { ...stored, format: { ...stored.format, "conflict?": true } }
    : stored;
  const lines = paragraphLines(paragraph, format);
  let height = heightOf(paragraph, format, lines);
  const compared = lookup(comparison?.paragraphs, stored.id);
  // The taller side of a comparison sets the height.
  if (compared) height = Math.max(height, heightOf(compared, format));
  const translation = translationHeight(paragraph, format);
  const standsBelow = Boolean(format["editor-info"]?.["translation-below?"]);
  // A translation beside the text competes for the height, while one below is reported apart. For
  // 3 lines and a translation of 5, the result is height 5 and below 0, or height 3 and below 5.
  if (!standsBelow) height = Math.max(height, translation);

  const left = withoutDeletedText(paragraph);
  const marks = paragraph.content?.ms;
  const own = { ins: paragraph.ins, "ins-revision-id": paragraph["ins-revision-id"] };
  // Ranges without the mark add nothing, because flatMap drops the empty list.
  const valuesOf = <Key extends "ins" | "ins-revision-id" | "footnote">(key: Key) =>
    (marks ?? nothing).flatMap((range) => range.marks[key] ?? []);
  return {
    paragraph,
    format: paragraphFormat(format, paragraph),
    lines,
    editedLines: editedLines(measuring["revision-mode?"], paragraph, lines),
    height,
    below: standsBelow ? translation : 0,
    left,
    leftHeight: left === paragraph ? height : left.del ? 0 : heightOf(left, format),
    parts: partsOf(speltParagraph(left, format), format),
    words: countIn(left, countWords),
    chars: countIn(left, (text) => text.length),
    footnotes: marks ? [...new Set(valuesOf("footnote"))] : nothing,
    revisions: marks || own.ins ? [...valuesOf("ins"), ...(own.ins ? [own.ins] : [])] : nothing,
    revisionIds:
      marks || own["ins-revision-id"]
        ? [...valuesOf("ins-revision-id"), ...(own["ins-revision-id"] ? [own["ins-revision-id"]] : [])]
        : nothing,
  };
}

/**
 * Searches from the end: with the order a, b, c and a and b found, the result is b. An id that the
 * order lacks is never chosen.
 */
const latestOf = (order: readonly string[] = [], found: ReadonlySet<unknown>): string | undefined =>
  order.findLast((id) => found.has(id));

/** The revision that colours a page with these marks. */
export function latestRevisionColor(
  marks: readonly (string | true)[],
  ids: readonly string[],
  info: RevisionsInfo | null | undefined,
): CollatedRevision | undefined {
  if (marks.length === 0 && ids.length === 0) return undefined;
  // A mark without a named revision outranks all named ones, so this check comes before the
  // lookups.
  if (marks.includes(true)) return true;
  // Ids are tried first; the colours decide if no id is in the list.
  const latest =
    latestOf(info?.["revision-ids"], new Set(ids)) ?? latestOf(info?.["revision-order"], new Set(marks));
  return latest === undefined ? undefined : lookup(info?.revisions, latest);
}
