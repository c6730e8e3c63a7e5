import { diffOps } from "@model/operations/applying/diff-operations";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { applyPathOperations } from "@model/operations/applying/path-operations";
import { withChangeMarks } from "@model/operations/text/change-marks";
import type { DocumentOperation } from "@model/operations/types";
import type { DraftCopy } from "../messages";

/** The copy after the operations. One that doesn't fit throws: pages of another text would be worse than none. */
export function applyToCopy(
  copy: DraftCopy,
  operations: readonly DocumentOperation[],
  isComparison: boolean,
): DraftCopy {
  if (isComparison) return applyPathOperations(copy, diffOps(copy, operations, { "diff/base-path": [] }));
  const isTracking = Boolean(copy.draft?.["tracking-base-id"]);
  return applyDocumentOperations(copy, isTracking ? operations.map(withChangeMarks) : operations);
}
