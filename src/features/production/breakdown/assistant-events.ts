// The service does the work and writes tags into the draft; the window only asks, and hears how far it is.
import { offlineRefusal } from "@client/core/errors/offline-refusal";
import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import type { Topic } from "@client/core/routes/topics";
import { isChannelConnected, openDraftId } from "@client/core/state/accessors";
import { equal } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { type AutoAdded, undoAutoTaggingOps } from "@model/production/auto-tagging";
import { analyze, type BreakdownMode, edited, focusSceneId, modeOps } from "../modes/state";

type Task = ":breakdown-mode/ai-tag-scene" | ":breakdown-mode/ai-tag-script" | ":breakdown-mode/ai-synopsis";
type Progress = NonNullable<BreakdownMode["auto-progress"]>;

declare module "@client/core/loop/events" {
  interface Events {
    ":breakdown-mode/ai-tag-scene": null;
    ":breakdown-mode/ai-tag-script": null;
    ":breakdown-mode/ai-synopsis": null;
    ":breakdown-mode/ai-request": { readonly task: Task; readonly "scene-id": ParagraphId | undefined };
    ":breakdown-mode/auto-breakdown-step": AutoAdded & {
      readonly topic: Topic;
      readonly "scene-ids": readonly ParagraphId[];
      readonly progress: Progress;
    };
    /** The service names the draft. */
    ":breakdown-mode/ai-finished": {
      readonly topic?: Topic;
      readonly note?: string;
      readonly error?: string;
    };
    ":breakdown-mode/synopsis-made": {
      readonly topic: Topic;
      readonly "scene-id": ParagraphId;
      readonly synopsis: string;
    };
    ":breakdown-mode/ai-check-line": null;
    /** Takes away what the last run added. */
    ":breakdown-mode/ai-undo": null;
    ":breakdown-mode/dismiss-auto-result": null;
  }
}

function start(context: HandlerContext, task: Task): Effects | undefined {
  const { state, text } = context;
  if (state.edit?.["breakdown-mode"]?.["auto-running?"]) return undefined;
  const request = {
    then: event(":breakdown-mode/ai-request", { task, "scene-id": focusSceneId(state) }),
    "on-stored-work": event(":breakdown-mode/ai-finished", {
      error: text("production/unsent", "Some changes haven't been saved yet. Please try again in a moment."),
    }),
  };
  const startsAnew = task !== ":breakdown-mode/ai-synopsis";
  return (
    offlineRefusal(context) ?? {
      "apply-ops": modeOps(state, { "auto-running?": true, ...(startsAnew && { "auto-result": null }) }),
      dispatch: [event(":when-all-sent", request)],
    }
  );
}

for (const task of [
  ":breakdown-mode/ai-tag-scene",
  ":breakdown-mode/ai-tag-script",
  ":breakdown-mode/ai-synopsis",
] as const)
  handle(task, (context) => start(context, task));

handle(":breakdown-mode/ai-request", ({ state }, { task, "scene-id": id }) =>
  state.edit?.["breakdown-mode"]?.["auto-running?"]
    ? { backend: [[task, { topic: state.topic, "scene-id": id }]] }
    : undefined,
);

handle(":breakdown-mode/auto-breakdown-step", ({ state }, step) => {
  if (!equal(step.topic, state.topic)) return;
  const before = state.edit?.["breakdown-mode"]?.["auto-result"];
  const result = {
    "tagging-ids": [...(before?.["tagging-ids"] ?? []), ...step["tagging-ids"]],
    marks: [...(before?.marks ?? []), ...step.marks],
    "scene-ids": [...(before?.["scene-ids"] ?? []), ...step["scene-ids"]],
  };
  return {
    "apply-ops": modeOps(state, {
      "auto-result": result,
      "auto-progress": step.progress.total > 1 ? step.progress : null,
    }),
  };
});

handle(":breakdown-mode/ai-finished", ({ state }, { topic, note, error }) => {
  const told =
    error || note
      ? [event(":notifications/show", { kind: error ? ":warn" : ":info", message: error ?? note })]
      : [];
  // In the script that is open since, the assistant may be at work, too.
  if (topic && topic[1] !== openDraftId(state)) return { dispatch: told };
  return {
    "apply-ops": modeOps(state, { "auto-running?": false, "auto-progress": null }),
    dispatch: [analyze, ...told],
  };
});

// It may take the place of the writer's own, which undo brings back.
handle(":breakdown-mode/synopsis-made", (_, { topic, ...made }) => ({
  dispatch: [event(":transition/answer", { topic, then: event(":scenes/set-synopsis", made) })],
}));

// The service ends a window's run with its line.
afterChangesOf([[":env-info", ":channel", ":connected?"]], event(":breakdown-mode/ai-check-line"));

handle(":breakdown-mode/ai-check-line", ({ state, text }) => {
  if (isChannelConnected(state) || !state.edit?.["breakdown-mode"]?.["auto-running?"]) return;
  return {
    dispatch: [
      event(":breakdown-mode/ai-finished", {
        error: text("breakdown-mode/ai-interrupted", "The connection was lost, so the AI was stopped."),
      }),
    ],
  };
});

handle(":breakdown-mode/ai-undo", ({ state }) => {
  const result = state.edit?.["breakdown-mode"]?.["auto-result"];
  return result
    ? mergeEffects(edited(undoAutoTaggingOps(state, result)), {
        "apply-ops": modeOps(state, { "auto-result": null }),
      })
    : undefined;
});

handle(":breakdown-mode/dismiss-auto-result", ({ state }) => ({
  "apply-ops": modeOps(state, { "auto-result": null }),
}));
