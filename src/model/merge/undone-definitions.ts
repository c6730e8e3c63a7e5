import { keys, values } from "@model/data";
import type { HoldsDocument } from "@model/document/paragraph";
import { fieldPath } from "@model/document/paragraph-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import type { DocumentOperation } from "@model/operations/types";
import { leavingOut, type Undoing } from "@model/operations/undoing/undo";
import { neededDefinitions } from "./definitions";

/**
 * A translation or an element kind that the step has made stays while lines of others need it: no view would show what
 * was translated any more.
 */
export function undoneWithDefinitions(state: HoldsDocument, undoing: Undoing): Undoing {
  const ofDocument = undoing.operations.filter(
    ([kind, params]) => kind === ":set-fields" && !params["paragraph-id"],
  );
  if (ofDocument.length === 0) return undoing;
  const { document } = applyDocumentOperations(state, undoing.operations);
  const needed = neededDefinitions(state.document, document, [...values(document?.paragraphs)]);
  const isNeeded = ([kind, params]: DocumentOperation) =>
    kind === ":set-fields" &&
    [...keys(params.to)].some((field) => needed.some(([[key]]) => key === fieldPath(field)[0]));
  const { operations, remote } = leavingOut(undoing.operations, new Set(ofDocument.filter(isNeeded)));
  return { operations, remote: [...undoing.remote, ...remote] };
}
