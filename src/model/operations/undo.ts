import { applyDocumentOperations } from "./document-operations";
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
 * Undoes the step `change` in a state where co-writers have done `remote` after it. What they typed stays, also
 * inside the text or paragraph that goes. Throws when the step can't be undone any more.
 */
export function undoStep(state: unknown, change: Operations, remote: Operations): Undoing {
  const [after, lists] = transformOpLists(remote, inverseOf(change), { "undoes?": true });
  const left = lists.flat().filter(([kind]) => kind !== ":no-op");
  const operations = exactOperations(state, left);
  // A conflict must show here, before half of the step is undone.
  applyDocumentOperations(state, operations);
  return { operations, remote: after };
}
