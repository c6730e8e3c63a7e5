import type { DocumentOperation } from "../types";

type Flag = "everywhere?" | "remote?" | "reverts?" | "table-read-op?" | "undo?";

export const flagged = (operations: readonly DocumentOperation[], flag: Flag): readonly DocumentOperation[] =>
  // Safe: operations of every kind may carry each of these.
  operations.map(([kind, params]) => [kind, { ...params, [flag]: true }] as DocumentOperation);
