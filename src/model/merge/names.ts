// The name of a chapter is decided about in its text, and its card is called the same.
import { changedKeys, lookup, putAll } from "@model/data";
import type { Document, Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { isBeat } from "@model/outline/cards";
import { headingName } from "@model/outline/namesakes";
import type { Versions } from "./changes";

const titleIn = (document: Document, id: ParagraphId): string =>
  lookup(document.paragraphs, id)?.title?.t ?? "";

/** Whether a card is called as its heading there, so that nobody has given it a name of its own. */
export const isNamesake = (document: Document, id: ParagraphId): boolean =>
  isBeat(lookup(document.paragraphs, id)) && headingName({ document }, id) === titleIn(document, id);

/** The merged document with the names of the headings on the cards that have followed them. */
export function withNames(merged: Document, { base, main, branch }: Versions): Document {
  const changed = changedKeys(main.paragraphs, merged.paragraphs).flatMap((id) => {
    const paragraph = lookup(merged.paragraphs, id);
    return isBeat(paragraph) ? id : (paragraph?.["beat-id"] ?? []);
  });
  const renamed = [...new Set(changed)].flatMap((id): readonly (readonly [ParagraphId, Paragraph])[] => {
    const isRenamed = titleIn(branch, id) !== titleIn(base, id);
    const name = isNamesake(isRenamed ? branch : main, id)
      ? headingName({ document: merged }, id)
      : undefined;
    const card = lookup(merged.paragraphs, id);
    return card && name !== undefined && name !== card.title?.t
      ? [[id, { ...card, title: { t: name } }]]
      : [];
  });
  return renamed.length > 0 ? { ...merged, paragraphs: putAll(merged.paragraphs, renamed) } : merged;
}
