import { deleteText, insertText, type RichText } from "@model/document/rich-text";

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
