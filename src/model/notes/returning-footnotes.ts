import { equal } from "@model/data";
import { childOrder, type HoldsDocument, orderParagraphs, paragraphById } from "@model/document/paragraph";
import { footnoteIds } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import {
  applyDocumentOperations,
  opOrderPath,
  opsParagraphIds,
} from "@model/operations/applying/document-operations";
import type { DocumentOperation } from "@model/operations/types";
import { type Undoing, undoStep } from "@model/operations/undoing/undo";
import { footnotesPath } from "./footnotes";

type Operations = readonly DocumentOperation[];

/** A footnote's removal with that of the references in it, which comes before, and what has been done since. */
type Removal = { readonly id: ParagraphId; readonly step: Operations; readonly later: Operations };

const removalsIn = (operations: Operations): readonly Removal[] =>
  operations.flatMap(([kind, params], k) => {
    if (kind !== ":remove-paragraphs-after" || !equal(opOrderPath(params), footnotesPath)) return [];
    return params.paragraphs.map((footnote) => {
      const isInside = ([other, removed]: DocumentOperation) =>
        other === ":remove-paragraphs-after" && equal(removed.path, childOrder(footnote.id));
      const inside = operations.slice(0, k).filter(isInside);
      const own: DocumentOperation = [kind, { ...params, paragraphs: [footnote] }];
      return { id: footnote.id, step: [...inside, own], later: operations.slice(k + 1) };
    });
  });

/** A text that comes back brings its footnotes, which a co-writer may have removed since: nothing named them any more. */
export function undoneWithFootnotes(state: HoldsDocument, undoing: Undoing, since: Operations): Undoing {
  const removals = removalsIn(since);
  if (removals.length === 0) return undoing;
  const text = applyDocumentOperations(state, undoing.operations);
  const named = footnoteIds(orderParagraphs(text, null, [...opsParagraphIds(undoing.operations)]));
  let current = state;
  const back = removals.flatMap(({ id, step, later }) => {
    if (!named.includes(id) || paragraphById(current, id)) return [];
    const { operations } = undoStep(current, step, later);
    current = applyDocumentOperations(current, operations);
    return operations;
  });
  return back.length > 0
    ? { operations: [...back, ...undoing.operations], remote: [...undoing.remote, ...back] }
    : undoing;
}
