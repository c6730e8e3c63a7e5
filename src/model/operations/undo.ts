import { getIn } from "@model/data";
import { builtOn } from "./built-on";
import { applyDocumentOperations, opOrderPath } from "./document-operations";
import { exactOperations } from "./exact-operations";
import { inverse, inverseOf } from "./inverse";
import { transformOpLists } from "./transform";
import type { DocumentOperation } from "./types";

type Operations = readonly DocumentOperation[];

export type Undoing = {
  /** What undoes the step now: a new local edit. Empty when co-writers have left nothing of the step. */
  readonly operations: Operations;
  /** The co-writers' operations as if the step had never been made, for the entry below it. */
  readonly remote: Operations;
};

/**
 * What would come back into a note that a co-writer has removed, to stay there. Nobody would see it, nor what others
 * write in it.
 */
function withoutPlace(state: unknown, operations: Operations): ReadonlySet<DocumentOperation> {
  const made = new Set<unknown>();
  const lost = operations.filter(([kind, params], k) => {
    if (kind !== ":insert-paragraphs-after") return false;
    const ids = params.paragraphs.map(({ id }) => id);
    const path = opOrderPath(params);
    const holder = path[1] === ":paragraphs" ? path.slice(0, 3) : undefined;
    const isLost = holder && !made.has(holder[2]) && getIn(state, holder) === undefined;
    const movesOn = ([next, later]: DocumentOperation) =>
      next === ":paragraphs/move" && later["paragraph-ids"].some((id) => ids.includes(id));
    if (isLost && !operations.slice(k + 1).some(movesOn)) return true;
    for (const id of ids) made.add(id);
    return false;
  });
  return new Set(lost);
}

/** The operations without some of them, and what those leave behind once all the others are done. */
export function leavingOut(operations: Operations, left: ReadonlySet<DocumentOperation>): Undoing {
  if (left.size === 0) return { operations, remote: [] };
  let remote: Operations = [];
  const done = operations.flatMap((operation) => {
    if (left.has(operation)) {
      remote = [inverse(operation), ...remote];
      return [];
    }
    const [after, lists] = transformOpLists(remote, [operation]);
    remote = after;
    return lists.flat();
  });
  return { operations: done, remote };
}

/**
 * Undoes the step `change` in a state where co-writers have done `remote` after it. What they did stays, also inside
 * the text or paragraph that goes. Throws when the step can't be undone any more.
 */
export function undoStep(state: unknown, change: Operations, remote: Operations): Undoing {
  const { operations: undoing, kept } = builtOn(inverseOf(change), remote, state);
  const own = leavingOut(undoing, kept);
  const [after, lists] = transformOpLists(remote, own.operations, { "undoes?": true });
  const left = lists.flat().filter(([kind]) => kind !== ":no-op");
  const found = leavingOut(left, withoutPlace(state, left));
  const operations = exactOperations(state, found.operations);
  // A conflict must show here, before half of the step is undone.
  applyDocumentOperations(state, operations);
  // For the entries below it is as if a co-writer had done what is left of the step.
  return { operations, remote: [...own.remote, ...after, ...found.remote] };
}
