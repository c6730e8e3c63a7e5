import { setOf } from "@model/data";
import { type HoldsDocument, type Paragraph, paragraphById } from "@model/document/paragraph";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import type { DocumentOperation } from "@model/operations/types";
import { autoTagScenes } from "@model/production/auto-tagging";
import { type Breakdown, taggingsByScene } from "@model/production/breakdown";
import { type ProductionTag, type Tagging, taggingsOrder } from "@model/production/types";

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

/**
 * The same with those who speak elsewhere and are only named in the action of a scene. A scene whose breakdown has begun
 * is left alone: whom a writer has taken out of it stays out.
 */
export function missingTaggings(
  state: HoldsDocument,
  tags: readonly ProductionTag[],
): { readonly count: number; readonly operations: readonly DocumentOperation[] } {
  const breakdown = taggingsByScene(tags, state);
  const named = missingTaggingsOps(breakdown);
  const cast = tags.filter(({ kind }) => kind === ":tag/cast");
  const untouched = [...breakdown["nav-items"].keys()].filter(
    (id) => !paragraphById(state, id)?.["breakdown-status"],
  );
  const now = applyDocumentOperations({ document: state.document }, named);
  const silent = autoTagScenes(now, cast, untouched, []);
  return {
    count: breakdown["auto-taggings"].size + silent.marks.length,
    operations: [...named, ...silent.operations],
  };
}
