import { event } from "@client/core/loop/events";
import { addEvents, followEvents, localOps } from "@client/core/loop/guards";
import type { State } from "@client/core/state/state";
import { equal, indexOfId } from "@model/data";
import { mainOrder, orderIds } from "@model/document/paragraph";
import { toPathOperations } from "@model/operations/applying/document-operations";
import type { DocumentOperation } from "@model/operations/types";
import "./state";

/** Not so for one of a note that is written while one listens. */
const changesText = (state: State, operation: DocumentOperation): boolean =>
  toPathOperations(operation).some(
    ({ p }) =>
      equal(p, mainOrder) || (p[1] === ":paragraphs" && indexOfId(orderIds(state), String(p[2])) >= 0),
  );

// A voice that reads on would read a text that is no longer there.
followEvents(({ state }, effects) => {
  const status = state.edit?.["table-read"]?.["play-status"];
  if (status !== ":loading" && status !== ":playing") return effects;
  const operations = localOps(effects).filter(([, params]) => !params["table-read-op?"]);
  return operations.some((operation) => changesText(state, operation))
    ? addEvents(effects, "dispatch", [event(":table-read/stop", { "soft?": true })])
    : effects;
});
