import { themeColor } from "@client/ui/styles/colors";
import { type Keyword, lookup } from "@model/data";
import { type HoldsDocument, type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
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
