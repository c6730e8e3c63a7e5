import { dict, equal, type Keyword, keywordOf } from "@model/data";
import type { Field, ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation } from "@model/operations/types";

/** Sets those of the fields that differ; no operation when none does. */
export function changeFields<Item extends { readonly id: ParagraphId }>(
  item: Item,
  fields: { readonly [Name in keyof Item]?: Item[Name] | null },
): readonly DocumentOperation[] {
  const old = (name: string): unknown => item[name as keyof Item] ?? null;
  const changed = Object.entries(fields).filter(([name, value]) => !equal(old(name), value ?? null));
  if (changed.length === 0) return [];
  const by = (pick: (name: string, value: unknown) => unknown) =>
    dict<Field, unknown>(
      changed.map(([name, value]): [Keyword, unknown] => [keywordOf(name), pick(name, value)]),
    );
  return [[":set-fields", { "paragraph-id": item.id, from: by(old), to: by((_, value) => value ?? null) }]];
}
