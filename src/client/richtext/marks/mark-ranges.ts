import { paragraphLines } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { themeColor } from "@client/ui/styles/colors";
import { type Keyword, lookup } from "@model/data";
import { type HoldsDocument, type Paragraph, paragraphById } from "@model/document/paragraph";
import {
  deleteText,
  emptyRichText,
  insertText,
  joinRichTexts,
  type ParagraphId,
  type RichText,
} from "@model/document/rich-text";
import type { OffsetsByKey } from "@model/search/matching";
import type { SearchResultRange, TextRange } from "../editor/edit-decorations";

/** The hits of a search in one paragraph. */
export type SearchResult = {
  readonly "offsets-by-key"?: OffsetsByKey;
  /** The length of every hit. */
  readonly l?: number;
  readonly selected?: { readonly field: Keyword; readonly offset: number } | null;
};

export function searchResultRanges(
  result: SearchResult | null | undefined,
  field: Keyword,
): SearchResultRange[] {
  const { "offsets-by-key": offsets, l = 0, selected } = result ?? {};
  // Safe: any other field has no entry.
  const hits = (lookup(offsets, field as `:${keyof OffsetsByKey}`) ?? []).map(
    (at): SearchResultRange => [[at, at + l], false],
  );
  return offsets && selected?.field === field
    ? [...hits, [[selected.offset, selected.offset + l], true]]
    : hits;
}

/** The line that holds the letter at an offset; the last one for the end of the text. */
export function lineAt(lines: readonly string[], offset: number): number {
  let rest = offset;
  for (const [index, { length }] of lines.entries()) {
    if (length > rest) return index;
    rest -= length;
  }
  return Math.max(0, lines.length - 1);
}

/** From which of its lines on an excerpt shows a paragraph, so that it begins with the highlighted text. */
export function highlightLineClamp(state: State, { id, content }: Pick<Paragraph, "id" | "content">) {
  const start = content?.ms?.find(({ marks }) => marks.highlight)?.start ?? 0;
  const lines = paragraphLines(state, id) ?? [];
  const before = lineAt(lines, start);
  return { "line-offset": before, "ms-start": start, "max-clamp": lines.length - before, "paragraph-id": id };
}

/** The colour class of a link to a note or card; grey when that is gone. */
export const linkColor = (target: Paragraph | undefined): string =>
  target ? `${themeColor(target.color ?? "blue")}-50` : "strong-muted";

/** Each link of a paragraph with its colour, for whoever doesn't watch the targets. */
export const paragraphLinkColors = (
  state: HoldsDocument,
  id: ParagraphId,
): (readonly [TextRange, string])[] =>
  (paragraphById(state, id)?.content?.ms ?? []).flatMap(({ start, end, marks }) => {
    if (!marks["paragraph-link"]) return [];
    return [[[start, end], linkColor(paragraphById(state, marks["paragraph-link"]))] as const];
  });

/** The texts one after the other with the separator between them, each with its marks. */
export function joinAllRichTexts(
  separator: string | RichText | null,
  texts: readonly (RichText | null | undefined)[],
): RichText {
  const between = typeof separator === "string" ? { t: separator } : (separator ?? emptyRichText);
  const [first = emptyRichText, ...rest] = texts.flatMap((text) => text ?? []);
  return rest.reduce((joined, text) => joinRichTexts(joinRichTexts(joined, between), text), first);
}

const FOOTNOTE_PLACEHOLDER = "[footnote]";

/** Footnotes travel as a word that others can keep in its place. */
export function footnoteMarkersToText<Holder extends { readonly content?: RichText }>(
  holder: Holder,
): Holder {
  const { content } = holder;
  const markers = content?.ms?.filter(({ marks }) => marks.footnote) ?? [];
  // From the last to the first, so that earlier places stay valid.
  const replaced = (text: RichText, at: number) =>
    insertText(deleteText(text, at, 1), at, FOOTNOTE_PLACEHOLDER);
  return content && markers.length > 0
    ? { ...holder, content: markers.reduceRight((text, { start }) => replaced(text, start), content) }
    : holder;
}

/** Puts the footnotes of the original, in their order, where a rewritten text has placeholders for them. */
export function restoreFootnoteMarkers(rewritten: RichText, original: RichText): RichText {
  let value = rewritten;
  for (const { marks } of original.ms ?? []) {
    const at = value.t.indexOf(FOOTNOTE_PLACEHOLDER);
    if (marks.footnote && at >= 0)
      value = insertText(deleteText(value, at, FOOTNOTE_PLACEHOLDER.length), at, "*", {
        footnote: marks.footnote,
      });
  }
  return value;
}
