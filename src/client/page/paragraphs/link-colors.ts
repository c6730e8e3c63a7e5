import { useQuery } from "@client/core/views/view";
import type { EditDecorations } from "@client/richtext/editor/edit-decorations";
import { searchResultRanges } from "@client/richtext/marks/mark-ranges";
import type { Keyword } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import { useMemo } from "react";

const noLinks: readonly ParagraphId[] = [];

/** Links to cards and notes have the colour of their target. */
export function useLinkColors(content: RichText): EditDecorations["references"] {
  const links = useMemo(
    () => (content.ms ?? []).filter(({ marks }) => marks["paragraph-link"]),
    [content.ms],
  );
  const ids = links.length > 0 ? links.map(({ marks }) => marks["paragraph-link"]!) : noLinks;
  const colors = useQuery(":paragraphs/link-colors", ids);
  return useMemo(
    () =>
      links.length > 0
        ? links.map(({ start, end }, index) => [[start, end], colors[index] ?? "strong-muted"] as const)
        : undefined,
    [links, colors],
  );
}

/** What shows over a field that stands beside the page, such as a card's. */
export function useFieldDecorations(paragraph: Paragraph, field: Keyword): EditDecorations | undefined {
  const references = useLinkColors(fieldValue(paragraph, field));
  const hits = useQuery(":search/hits", paragraph.id);
  return useMemo(
    () =>
      hits || references
        ? { references, "search-results": hits && searchResultRanges(hits, field) }
        : undefined,
    [hits, references, field],
  );
}
