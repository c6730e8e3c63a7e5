import { applyDocumentOperations } from "../../operations/document-operations";
import type { DocumentOperation } from "../../operations/types";
import type { DraftCopy } from "../messages";

/** The copy after the operations. One that doesn't fit throws: pages of another text would be worse than none. */
export function applyToCopy(
  copy: DraftCopy,
  operations: readonly DocumentOperation[],
  _isComparison: boolean,
): DraftCopy {
  return applyDocumentOperations(copy, operations);
}
