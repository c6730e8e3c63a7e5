import { type Keyword, lookup } from "@model/data";
import {
  deleteText,
  emptyRichText,
  insertText,
  joinRichTexts,
  type RichText,
} from "@model/document/rich-text";
import type { OffsetsByKey } from "@model/search/matching";
import type { SearchResultRange } from "../editor/edit-decorations";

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
