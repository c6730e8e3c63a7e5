import { setOf } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import type { DocumentOperation } from "@model/operations/types";
import type { Breakdown } from "@model/production/breakdown";
import { type Tagging, taggingsOrder } from "@model/production/types";

/**
 * Adds the sets and speakers that the script has no tagging for. They name no scene and count wherever their title
 * stands, so that whoever is cut from a scene later is no longer called for it.
 */
export function missingTaggingsOps(breakdown: Breakdown): readonly DocumentOperation[] {
  const taggings = Array.from(
    breakdown["auto-taggings"].values(),
    ({ "auto-added?": _, ...proposal }): Tagging => ({ ...proposal, "scene-ids": setOf() }),
  );
  // Safe: a tagging is a paragraph with the fields of its kind.
  const paragraphs = taggings as readonly Paragraph[];
  return paragraphs.length > 0 ? [[":insert-paragraphs-after", { path: taggingsOrder, paragraphs }]] : [];
}
