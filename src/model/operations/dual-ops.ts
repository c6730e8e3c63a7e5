import type { OrderPath, Paragraph } from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { dualStretches } from "@model/document/screenplay/dual-dialogue";
import type { DocumentOperation, DualText } from "./types";

type Place = { readonly "paragraph-id": ParagraphId; readonly field: Field; readonly offset: number };

/** Where a place of a removed paragraph is now; nothing when its text went altogether. */
export function placeInCopy(
  texts: readonly DualText[] | undefined,
  { "paragraph-id": id, field, offset }: Place,
): Place | undefined {
  for (const text of texts?.toReversed() ?? []) {
    const part = { "paragraph-id": text["paragraph-id"], field: ":content", offset: text.p } as const;
    const dual = { "paragraph-id": text["dual-id"], field: text["dual-field"], offset: text["dual-p"] };
    const [from, to] = id === part["paragraph-id"] ? [part, dual] : [dual, part];
    if (from["paragraph-id"] === id && from.field === field && from.offset <= offset)
      return { ...to, offset: to.offset + Math.min(offset - from.offset, text.l) };
  }
  return undefined;
}

/** Puts a dual dialogue in the place of the speeches that it holds, or the other way round. */
export function exchangeDualOps(
  place: { readonly path: OrderPath; readonly "after-paragraph-id": ParagraphId | null },
  old: readonly Paragraph[],
  fresh: readonly Paragraph[],
): readonly DocumentOperation[] {
  const [dual, speeches] = fresh[0]?.kind === ":dual" ? [fresh[0], old] : [old[0]!, fresh];
  const texts = dualStretches(dual, speeches).map(
    ({ id, field, p, l }): DualText => ({
      "paragraph-id": id,
      p: 0,
      l,
      "dual-id": dual.id,
      "dual-field": field,
      "dual-p": p,
    }),
  );
  // The new ones are there first, so that what is written in the old ones meanwhile has a place to go.
  const behind = { ...place, "after-paragraph-id": fresh.at(-1)?.id ?? place["after-paragraph-id"] };
  return [
    [":insert-paragraphs-after", { ...place, paragraphs: fresh, "dual-texts": texts }],
    [":remove-paragraphs-after", { ...behind, paragraphs: old, "dual-texts": texts }],
  ];
}
