import { withChangeMarks } from "../../operations/change-marks";
import { diffOps } from "../../operations/diff-operations";
import { applyDocumentOperations } from "../../operations/document-operations";
import { applyPathOperations } from "../../operations/path-operations";
import type { DocumentOperation } from "../../operations/types";
import type { DraftCopy } from "../messages";

/** The copy after the operations. One that doesn't fit throws: pages of another text would be worse than none. */
export function applyToCopy(
  copy: DraftCopy,
  operations: readonly DocumentOperation[],
  isComparison: boolean,
): DraftCopy {
  if (isComparison) return applyPathOperations(copy, diffOps(copy, operations, { "diff/base-path": [] }));
  const isTracking = Boolean(copy.draft?.["tracking-base-id"]);
  return applyDocumentOperations(
    copy,
    isTracking ? operations.map((each) => withChangeMarks(each)) : operations,
  );
}
