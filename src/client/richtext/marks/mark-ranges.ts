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

/** The texts one after the other with the separator between them, each with its marks. */
export function joinAllRichTexts(
  separator: string | RichText | null,
  texts: readonly (RichText | null | undefined)[],
): RichText {
  const between = typeof separator === "string" ? { t: separator } : (separator ?? emptyRichText);
  const [first = emptyRichText, ...rest] = texts.flatMap((text) => text ?? []);
  return rest.reduce((joined, text) => joinRichTexts(joinRichTexts(joined, between), text), first);
}

/** From which of its lines on an excerpt shows a paragraph, so that it begins with the highlighted text. */
export function highlightLineClamp(state: State, { id, content }: Pick<Paragraph, "id" | "content">) {
  const start = content?.ms?.find(({ marks }) => marks.highlight)?.start ?? 0;
  const lines = paragraphLines(state, id) ?? [];
  let before = 0;
  let rest = start;
  for (const { length } of lines) {
    if (length > rest) break;
    rest -= length;
    before += 1;
  }
  return { "line-offset": before, "ms-start": start, "max-clamp": lines.length - before, "paragraph-id": id };
}

/** Each link to a note or card with the class of its target's colour; grey when the target is gone. */
export const paragraphLinkColors = (
  state: HoldsDocument,
  id: ParagraphId,
): (readonly [TextRange, string])[] =>
  (paragraphById(state, id)?.content?.ms ?? []).flatMap(({ start, end, marks }) => {
    if (!marks["paragraph-link"]) return [];
    const target = paragraphById(state, marks["paragraph-link"]);
    return [[[start, end], target ? `${themeColor(target.color ?? "blue")}-50` : "gray-30"] as const];
  });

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
