import type { OrderPath, Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { dualStretches } from "@model/document/screenplay/dual-dialogue";
import type { DocumentOperation, DualText } from "./types";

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
