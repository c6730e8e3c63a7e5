import { getIn } from "@model/data";
import { applyDocumentOperations, opOrderPath } from "./document-operations";
import { exactOperations } from "./exact-operations";
import { inverseOf } from "./inverse";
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
 * Without what would come back into a note that a co-writer has removed. Nobody would see it there, nor what others
 * write in it.
 */
function withoutLostPlaces(state: unknown, operations: Operations): Operations {
  const made = new Set<unknown>();
  return operations.filter((operation) => {
    const [kind, params] = operation;
    if (kind !== ":insert-paragraphs-after") return true;
    const path = opOrderPath(params);
    const holder = path[1] === ":paragraphs" ? path.slice(0, 3) : undefined;
    if (holder && !made.has(holder[2]) && getIn(state, holder) === undefined) return false;
    for (const { id } of params.paragraphs) made.add(id);
    return true;
  });
}

/**
 * Undoes the step `change` in a state where co-writers have done `remote` after it. What they typed stays, also
 * inside the text or paragraph that goes. Throws when the step can't be undone any more.
 */
export function undoStep(state: unknown, change: Operations, remote: Operations): Undoing {
  const [after, lists] = transformOpLists(remote, inverseOf(change), { "undoes?": true });
  const left = lists.flat().filter(([kind]) => kind !== ":no-op");
  const operations = exactOperations(state, withoutLostPlaces(state, left));
  // A conflict must show here, before half of the step is undone.
  applyDocumentOperations(state, operations);
  return { operations, remote: after };
}
