/*
 * Plans the strips of the shown board that have no day yet, and sorts its inbox. Auto-scheduling
 * takes two events: the first looks for obstacles and then either shows an error or starts a modal
 * spinner and queues the second, which computes the plan and stops the spinner. Nothing is handed
 * from one to the other, so each reads the shown board and the state anew. A plan is stored whole
 * or not at all.
 */
import { errorNotice } from "@client/core/errors/error-notice";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import type { ParagraphId } from "@model/document/rich-text";
import { dateAt } from "@model/schedule/dates";
import { scheduleAnalysis } from "@model/schedule/derivation/derive";
import { derivedOf } from "@model/schedule/derivation/result";
import { idsOf } from "@model/schedule/document";
import { autoSchedule, autoScheduleOps, unplannedStrips } from "@model/schedule/operations/auto-schedule";
import { sortInboxOps } from "@model/schedule/operations/sorting";
import { commonAvailability, needsOf, resourceIndexOf } from "@model/schedule/resources";
import { defaultStripSort } from "@model/schedule/tables";
import { choosingOn, editing, inboxCollapsedFlag, shownBoardId } from "../state";

declare module "@client/core/loop/events" {
  interface Events {
    /** Puts the strips of the shown board that have no day on days, or says why that can't be done. */
    ":schedule/auto-schedule": null;
    ":schedule/run-auto-schedule": null;
    ":schedule/sort-strips": null;
  }
}

/** Time for the spinner to be drawn. */
const SPINNER_MS = 64;

function obstacleOf({ state, text }: HandlerContext, boardId: ParagraphId): string | undefined {
  const analysis = scheduleAnalysis(state);
  const index = resourceIndexOf(state);
  const ids = idsOf(unplannedStrips(state, boardId));
  const labels = ids.flatMap((id) => {
    const derived = derivedOf(analysis, id);
    return derived["too-large?"] ? (derived["strip-label"] ?? []) : [];
  });
  // Each check gives a text or false, and the filter drops the false ones. Only an empty list of
  // common dates counts as a conflict; a missing one does not. With both obstacles the sentence
  // reads "This schedule has A and B."
  const obstacles = [
    ids.some((id) => commonAvailability(needsOf(state, id, index).resources)?.length === 0) &&
      text(
        "schedule/unschedulable-strips",
        "unschedulable strips due to conflicts in their resource's availability",
      ),
    labels.length > 0 &&
      text("schedule/too-long-strips", "strips that cannot fit in any day (%1)", [labels.join(", ")]),
  ].filter(Boolean);
  return obstacles.length > 0
    ? text("schedule/obstacles", "This schedule has %1.", [obstacles.join(text("schedule/and", " and "))])
    : undefined;
}

handle(":schedule/auto-schedule", (context) => {
  const { state, text } = context;
  const boardId = shownBoardId(state);
  if (!boardId) return;
  const message = obstacleOf(context, boardId);
  const title = text("schedule/infeasible", "Infeasible schedule");
  if (message) return { dispatch: [event(":notifications/show", { kind: ":error", title, message })] };
  return {
    "dispatch-first": [
      event(":spinner/start", {
        title: text("schedule/auto-scheduling", "Auto-scheduling..."),
        "modal?": true,
      }),
    ],
    dispatch: [{ event: event(":schedule/run-auto-schedule"), "delay-ms": SPINNER_MS }],
  };
});

// The state may have changed during the delay. If no board is shown by now, there is no plan and
// nothing left over, and only the spinner is stopped.
handle(":schedule/run-auto-schedule", ({ state, text, now }) => {
  const boardId = shownBoardId(state);
  const plan = boardId && autoSchedule(state, boardId, dateAt(now));
  const analysis = scheduleAnalysis(state);
  const left = plan ? plan.left.map(({ id }) => derivedOf(analysis, id)["strip-label"] ?? "") : [];
  const message = text(
    "schedule/no-day-for-strips",
    "INFEASIBLE: no day has room for these strips while all that they need is available: %1",
    [left.join(", ")],
  );
  // One strip left over is enough to withhold the whole edit: with nine placed and one left, the
  // error names that one and no operation is sent.
  return {
    // First, so that it also ends when the edit is refused.
    "dispatch-first": [event(":spinner/stop")],
    ...(left.length > 0
      ? { dispatch: [errorNotice(message)] }
      : plan &&
        editing(autoScheduleOps(state, plan, boardId), event(":ui/toggle-on", { flag: inboxCollapsedFlag }))),
  };
});

handle(":schedule/sort-strips", ({ state }) => {
  const boardId = shownBoardId(state);
  if (!boardId) return;
  // An inbox that yields no operations makes the spread add nothing, yet the default sort is still
  // recorded as chosen for this board.
  return {
    ...editing(sortInboxOps(state, boardId)),
    "apply-ops": choosingOn(boardId, { "inbox-sort": defaultStripSort }),
  };
});
