// When the first card of an act or sequence leaves, the next one gets its name.
import { entries, equal, indexOfId, lookup } from "@model/data";
import { beatLinksOf } from "@model/document/beat-links";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";

export const handedFields = ["act-name", "sequence"] as const;

/** A card that no longer has the name which it had in the base, and those that have got that. */
export function handedFrom(
  base: Document,
  now: Document,
  id: ParagraphId,
  field: (typeof handedFields)[number],
): readonly ParagraphId[] {
  const nameIn = (document: Document, each: ParagraphId) =>
    lookup(document.paragraphs, each)?.[field] ?? null;
  const name = nameIn(base, id);
  if (name === null || equal(nameIn(now, id), name)) return [];
  const heirs = [...entries(now.paragraphs)].filter(
    ([each, own]) => equal(own[field], name) && !equal(nameIn(base, each), name),
  );
  if (heirs.length > 0 || nameIn(now, id) !== null) return [id, ...heirs.map(([heir]) => heir)];
  // It may have been renamed after that.
  const cards = [...beatLinksOf(base).links.keys()];
  const following = cards.slice(indexOfId(cards, id) + 1);
  const heir = following.find((each) => (nameIn(base, each) ?? nameIn(now, each)) !== null);
  return heir && nameIn(base, heir) === null ? [id, heir] : [id];
}
