// When the first card of an act or sequence leaves, the next one gets its name.
import { entries, equal, lookup } from "@model/data";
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
  const nameIn = (document: Document, each: ParagraphId) => lookup(document.paragraphs, each)?.[field];
  const name = nameIn(base, id);
  if (!name || equal(nameIn(now, id), name)) return [];
  const heirs = [...entries(now.paragraphs)].filter(
    ([each, own]) => equal(own[field], name) && !equal(nameIn(base, each), name),
  );
  return [id, ...heirs.map(([heir]) => heir)];
}
