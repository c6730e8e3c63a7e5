import { getIn } from "@model/data";
import { useAnswers } from "./use-answers";

/** Whether an action of the service with one of these keys is on its way. */
export const usePending = (...keys: readonly unknown[]): boolean =>
  useAnswers(":mutation-status", keys).some((status) => getIn(status, [":pending?"]) === true);
