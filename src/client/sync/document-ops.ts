import type { System } from "@client/core/loop/components";
import { effect } from "@client/core/loop/effects";
import { event } from "@client/core/loop/events";
import {
  isChannelConnected,
  isDiffUnavailable,
  isMergeView,
  isTrackingChanges,
} from "@client/core/state/accessors";
import { applyToState } from "@client/core/state/app-state";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { Path } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { changesText } from "@model/journal/changes-text";
import { diffOps } from "@model/operations/applying/diff-operations";
import { toPathOperations } from "@model/operations/applying/document-operations";
import { withOwnParams } from "@model/operations/own-params";
import { withChangeMarks } from "@model/operations/text/change-marks";
import type { DocumentOperation, PathOperation } from "@model/operations/types";
import { type OperationList, squashOpLists } from "@model/operations/undoing/squash";
import { watchDelivery } from "./health";
import { pendingLists } from "./outbox";

declare module "@client/core/loop/events" {
  interface Events {
    /** The service would take the day on which the words arrive for the one on which they were written. */
    ":journal/wrote-offline": null;
  }
}

const MOST_REMOVED = 30;

/** Nothing is refused; the report lets support find out what happened when a writer misses pages. */
function reportLargeRemoval(system: System, operations: OperationList): void {
  let count = 0;
  for (const [kind, params] of operations)
    if (kind === ":remove-paragraphs-after") count += params.paragraphs.length;
  if (count <= MOST_REMOVED) return;
  const withoutText = ([kind, params]: DocumentOperation) =>
    kind === ":remove-paragraphs-after"
      ? [kind, { ...params, paragraphs: params.paragraphs.map(({ content: _, ...rest }) => rest) }]
      : [kind, params];
  const message = "remove-paragraphs-after--too-many";
  system[":editor.system/error-tracker"].report(new Error(message), {
    "error-msg": message,
    count,
    "local-ops": operations.map(withoutText),
  });
}

/** Hands the writer's own operations to the analyzer, the stored work and the outbox. */
function bufferOps(system: System, state: State, operations: OperationList): void {
  const wip = state.edit?.wip;
  const isWriting = Boolean(wip?.["init-id"]);
  const isStored = Boolean(wip?.["persisted?"]) && !isWriting;
  const p: Path = isWriting ? [":edit", ":wip", ":pending-opss"] : [":outbox", ":buffer"];
  const lists = isWriting ? pendingLists(state) : (state.outbox?.buffer ?? []);
  applyToState(system, [
    { p, set: [...lists.slice(0, -1), ...squashOpLists(lists.at(-1), operations)] },
    ...(isStored ? [setAt([":edit", ":wip", ":buffer-dirty?"], true)] : []),
  ]);
  if (isStored) system[":editor.system/persist-buffer"]({ topic: state.topic!, ops: operations });
  system[":analyzer"].post([":analyzer/ops", operations]);
  watchDelivery(system);
}

/** The merge view has no outbox: the service applies each text change to the newest state of the branch. */
function sendFromMergeView(system: System, state: State, operations: OperationList): void {
  const topic = [":drafts", state.topic?.[1] as DraftId] as const;
  for (const operation of operations) {
    if (operation[0] !== ":change-content") continue;
    system[":channel"].publish([
      ":merge.ops/change-content",
      { topic, opss: [[operation]], "merge.ops/paragraph-id": operation[1]["paragraph-id"] },
    ]);
  }
}

/** Whether the shown document carries change marks, which the service's doesn't have. */
const showsChangeMarks = (state: State): boolean =>
  isMergeView(state) || (isTrackingChanges(state) && !isDiffUnavailable(state));

/** While changes are marked, the page shows a second document, which every edit reaches as marks. */
function markedDocumentOps(
  system: System,
  state: State,
  operations: OperationList,
): readonly PathOperation[] {
  if (!showsChangeMarks(state) || !state.edit?.diff?.document) return [];
  return diffOps(state, operations, {
    report: (data) => system[":editor.system/error-tracker"].report(new Error(data["error-msg"]), data),
  });
}

/** The marks that an edit gets at once are a guess; a comparison follows when the typing pauses. */
function noteStaleMarks(system: System, { edit }: State): void {
  if (!edit?.diff?.info || edit.diff["stale?"]) return;
  applyToState(system, [setAt([":edit", ":diff", ":stale?"], true)]);
  system.dispatch(event(":drafts/marks-stale"));
}

// Takes the place of the core's runner, which only applies.
effect("document-ops", (operations, system) => {
  const state = system[":app-state"].value;
  const shown = showsChangeMarks(state) ? operations.map(withChangeMarks) : operations;
  const changes = [
    ...shown.flatMap((operation) => toPathOperations(operation)),
    ...markedDocumentOps(system, state, operations),
  ];
  try {
    applyToState(system, changes);
  } catch (error) {
    // Half of an edit would be shown and stored, yet never be sent.
    applyToState(system, [setAt([":document"], state.document)]);
    throw error;
  }
  noteStaleMarks(system, state);
  const local = operations.filter(([, params]) => !params["remote?"]).map(withOwnParams);
  if (local.length === 0) return;
  if (!isChannelConnected(state) && local.some(changesText)) system.dispatch(event(":journal/wrote-offline"));
  // Co-writers take the caret from the typing; an older place, sent after it, would put it back.
  if (local.at(-1)![0] === ":change-content") system[":channel"].dropCursor();
  if (isMergeView(state)) sendFromMergeView(system, state, local);
  else if (state.outbox?.["base-id"] !== undefined) {
    bufferOps(system, state, local);
    reportLargeRemoval(system, local);
  }
});
