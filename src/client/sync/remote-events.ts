import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, handle, handlerOf, receivedEvent } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { regainCaretEvents } from "@client/editing/focus/caret-follows";
import { flagged } from "@model/operations/making/flagged";
import type { DocumentOperation } from "@model/operations/types";
import type { OperationList } from "@model/operations/undoing/squash";

declare module "@client/core/loop/events" {
  interface Events {
    /** Applies co-writers' operations in one go, past the handlers of their kinds. */
    ":bulk-apply-remote-ops": { readonly ops: OperationList };
    /** The same for operations that undo a step. */
    ":apply-undo-ops": { readonly ops: OperationList; readonly "undo?": true };
  }
}

/** More than these come after a long absence; an event for each would block the page. */
export const MOST_SINGLE_EVENTS = 128;

/** Each kind of operation is an event as well, whose handler looks after carets and editors. */
export const eventOf = (operation: DocumentOperation): AppEvent | undefined =>
  handlerOf(operation[0]) && receivedEvent(operation);

export const remoteOpEvents = (ops: OperationList): readonly AppEvent[] =>
  ops.length > MOST_SINGLE_EVENTS
    ? [event(":bulk-apply-remote-ops", { ops })]
    : flagged(ops, "remote?").map(
        (operation) => eventOf(operation) ?? event(":bulk-apply-remote-ops", { ops: [operation] }),
      );

export const changesFormat = ([kind, params]: DocumentOperation): boolean =>
  kind === ":set-fields" && !params["paragraph-id"];

const bulkEffects = (state: State, ops: OperationList, flag: "remote?" | "undo?"): Effects => ({
  "document-ops": flagged(ops, flag),
  "dispatch-after": flag === "undo?" ? regainCaretEvents(state) : [],
  dispatch: ops.some(changesFormat)
    ? [event(":layout/recalculate-format", { "reanalyze-draft?": true })]
    : [],
});

handle(":bulk-apply-remote-ops", ({ state }, { ops }) => bulkEffects(state, ops, "remote?"));
handle(":apply-undo-ops", ({ state }, { ops }) => bulkEffects(state, ops, "undo?"));
