import { whenLineIsBack } from "@client/core/channels/line-back";
import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { readingPosition } from "@client/core/state/reading-position";
import type { State } from "@client/core/state/state";
import { question } from "@client/core/views/queries";
import { keys } from "@model/data";
import { mergeScheduleChanges } from "@model/schedule/derivation/derive";
import { emptyScheduleAnalysis } from "@model/schedule/derivation/result";
import { boardToShow, documentSettings, newestVersion, replacementOf } from "@model/schedule/document";
import { inSchedule, type ViewMode } from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    /** Opens the board, view, row and comment that the address names, or the board that was shown last. */
    ":schedule/draft-loaded": null;
    ":schedule/caught-up": null;
  }
}

/** One by one, since a script may have been deleted. */
const fetchScripts = (state: State): Effects => ({
  subscribe: Array.from(keys(state.document?.scripts), (id) => ({ route: question(":scripts", id) })),
});

whenLineIsBack(({ document }) =>
  Array.from(keys(document?.scripts), (id) => event(":backend/script-updated", { "script-id": id })),
);

const modes: readonly ViewMode[] = [":board", ":unscheduled", ":sheet", ":resource", ":dood", ":calendar"];

function addressedViewEvents({ "url-target": target }: State): readonly AppEvent[] {
  const mode = modes.find((each) => each === `:${target?.mode}`);
  const rowId = target?.["row-id"];
  const commentId = target?.["comment-id"];
  return eventList(
    mode && event(":schedule.views/set-active", { mode, id: target?.["view-id"] ?? null }),
    rowId ? event(":schedule/select-row", { "row-id": rowId }) : undefined,
    commentId ? event(":comments/open", { "comment-id": commentId }) : undefined,
  );
}

const stepsOf = (state: State): number => state.edit?.history?.undos?.length ?? 0;

handle(":schedule/draft-loaded", ({ state }) => {
  const draftId = state.edit?.draft?.id;
  if (!state.document?.schedule || !draftId) return;
  const askedFor = state["url-target"]?.["board-id"];
  const board = boardToShow(
    state,
    askedFor ?? newestVersion(state, readingPosition(state, draftId)?.["board-id"]),
  );
  const newest = replacementOf(state, board?.id);
  const needsSetUp = !documentSettings(state)["settings-done?"] && !state.edit?.["readonly?"];
  return {
    ...fetchScripts(state),
    "apply-ops": [
      { p: [], unset: ":url-target" },
      { p: inSchedule(":arrived-on"), set: (!askedFor && !state.edit?.["subscribed?"] && board?.id) || null },
      { p: inSchedule(":arrived-with"), set: stepsOf(state) },
    ],
    "dispatch-after": [
      event(":sidebar/set-tab", { tab: ":schedule-all", "silent?": true }),
      event(":sidebar-right/set-tab", { tab: ":schedule-inspector", "silent?": true }),
      ...(needsSetUp ? [event(":schedule/start-wizard", { "undo?": true })] : []),
      ...(board ? [event(":schedule/open-board", { "board-id": board.id })] : []),
      ...addressedViewEvents(state),
      // The address of a board that was updated since, as after a reload.
      ...(board && newest
        ? [event(":schedule/board-upgraded", { "previous-board-id": board.id, "board-id": newest })]
        : []),
    ],
  };
});

// The service's answer brings what the copy lacked, such as the board that this writer's publishing just made.
afterChangesOf([[":edit", ":subscribed?"]], event(":schedule/caught-up"));

handle(":schedule/caught-up", ({ state }) => {
  const {
    "arrived-on": arrivedOn,
    "arrived-with": steps = 0,
    "board-id": openedId,
  } = state.edit?.schedule ?? {};
  if (!arrivedOn || !state.edit?.["subscribed?"]) return;
  const newest = replacementOf(state, arrivedOn);
  const isLeft = openedId !== arrivedOn || stepsOf(state) > steps;
  return {
    "apply-ops": [{ p: inSchedule(":arrived-on"), set: null }],
    "dispatch-after": newest && !isLeft ? [event(":schedule/open-board", { "board-id": newest })] : [],
  };
});

/** An upgrade of one's own opens the new board, so one that shows here was made elsewhere. */
function boardEvents(state: State): readonly AppEvent[] {
  const openedId = state.edit?.schedule?.["board-id"];
  const board = boardToShow(state, openedId);
  if (!board) return [];
  // A co-writer has made the first board, or removed the open one. The window stays on what it shows now.
  if (board.id !== openedId)
    return state.edit?.schedule?.["rendered?"]
      ? [event(":schedule/open-board", { "board-id": board.id })]
      : [];
  const newId = replacementOf(state, board.id) ?? null;
  const isNews = newId !== (state.edit?.schedule?.["known-upgrade"] ?? null);
  return isNews
    ? [event(":schedule/board-upgraded", { "previous-board-id": board.id, "board-id": newId })]
    : [];
}

handle(":analyzer.schedule/result", ({ state }, result) => {
  const known = result["init?"] ? emptyScheduleAnalysis : state.edit?.schedule?.analysis;
  if (!known || !state.document?.schedule) return;
  return {
    ...(result["sheet-ids"] && fetchScripts(state)),
    "apply-ops": [
      { p: inSchedule(":analysis"), set: mergeScheduleChanges(known, result) },
      { p: inSchedule(":rendered?"), set: true },
    ],
    "dispatch-after": boardEvents(state),
  };
});
