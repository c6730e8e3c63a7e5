import type { DocumentOperation } from "../types";
import { flagged } from "./flagged";

/** For what is done wherever it applies, and is no reason for anybody's paragraph to stay when it is taken away. */
export const doneEverywhere = (operations: readonly DocumentOperation[]): readonly DocumentOperation[] =>
  flagged(operations, "everywhere?");
