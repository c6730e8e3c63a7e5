import { equal, indexOfId } from "@model/data";
import { mainOrder, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { toPathOperations } from "@model/operations/applying/document-operations";
import { insertAfterElement } from "@model/operations/applying/path-operations";
import type { DocumentOperation, PathOperation } from "@model/operations/types";
import { setAt } from "../state/set-at";
import type { State } from "../state/state";

/**
 * What keeps the drawn paragraphs in step with operations on the main order. `state` is the one before the
 * operations. The guards do this for every event; call it only for operations that pass no guard.
 */
export function pageWindowOpsOf(
  state: State,
  operations: readonly DocumentOperation[],
): readonly PathOperation[] {
  const before = state.edit?.["page/window"]?.["rendered-ids"];
  if (!before) return [];
  const isAtStart = before[0] === state.document?.["paragraph-order"][0];
  let ids = before;
  // What was removed from the head of the window still marks its place: its replacement comes after the
  // paragraph above.
  const order = state.document?.["paragraph-order"] ?? [];
  const idAbove = () => order[indexOfId(order, before[0] ?? "") - 1];
  const showsRemoved = Boolean(state.edit?.diff?.document);
  for (const operation of operations) {
    // Among marked changes a removed paragraph stays on the page, unless it was new.
    const stays = (id: ParagraphId) =>
      showsRemoved && operation[0] !== ":paragraphs/move" && !paragraphById(state, id)?.ins;
    if (operation[0] === ":change-content" || operation[0] === ":set-fields") continue;
    for (const step of toPathOperations(operation)) {
      if (!equal(step.p, mainOrder)) continue;
      if ("remove-v" in step) {
        // Safe: an order holds nothing but ids.
        const removed = step["remove-v"] as ParagraphId;
        if (ids.includes(removed) && !stays(removed)) ids = ids.filter((id) => id !== removed);
      } else if ("insert-v" in step) {
        const added = step["insert-v"] as readonly ParagraphId[];
        if (showsRemoved) ids = ids.filter((id) => !added.includes(id));
        const after = step.after as ParagraphId | null;
        if (after && ids.includes(after)) ids = insertAfterElement(ids, after, added);
        else if (after ? !isAtStart && after === idAbove() : isAtStart) ids = [...added, ...ids];
      }
    }
  }
  return ids === before ? [] : [setAt([":edit", ":page/window", ":rendered-ids"], ids)];
}
