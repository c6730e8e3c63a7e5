import { isDiffUnavailable, isMergeView } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { withChangeMarks } from "@model/operations/text/change-marks";
import type { DocumentOperation } from "@model/operations/types";

/** Whether the shown document carries change marks, which the service's doesn't have. */
export const showsChangeMarks = (state: State): boolean =>
  isMergeView(state) || (Boolean(state.edit?.draft?.["tracking-base-id"]) && !isDiffUnavailable(state));

/** The operation as it is applied here while changes are marked; the writer's own insertions bear their name. */
export const markTrackedOp = (state: State, operation: DocumentOperation): DocumentOperation =>
  withChangeMarks(operation, operation[1]["remote?"] ? undefined : state.edit?.["mark-author"]);
