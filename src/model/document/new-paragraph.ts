import { hashValue, type Keyword, lookup, newId } from "@model/data";
import { defaultFormat } from "./document-format";
import type { Paragraph } from "./paragraph";
import { emptyRichText, type ParagraphId } from "./rich-text";

export type NewFields = Partial<Omit<Paragraph, "id" | "kind">> & { readonly "force-id"?: ParagraphId };

/** A paragraph with a fresh id, or the one that `force-id` names. */
export function newParagraph(kind: Keyword, fields: NewFields = {}): Paragraph {
  const { "force-id": forcedId, ...given } = fields;
  const hasColumns = lookup(defaultFormat.elements, kind)?.["columns?"];
  return {
    content: emptyRichText,
    ...given,
    id: forcedId ?? newId(),
    kind,
    ...(hasColumns && { "right-content": emptyRichText }),
  };
}

/** Only the given fields, under a fresh id. */
export const newParagraphOfKind = (kind: Keyword, fields: Omit<NewFields, "force-id">): Paragraph => ({
  ...fields,
  id: newId(),
  kind,
});

/** An id for something that is made from this paragraph, which everybody who makes it works out alike. */
export const derivedId = (id: ParagraphId, ...what: readonly unknown[]): ParagraphId =>
  id.slice(0, -8) + (hashValue([id, ...what]) >>> 0).toString(16).padStart(8, "0");
