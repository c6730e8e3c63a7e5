import { type AppEvent, event, handle } from "@client/core/loop/events";
import { type Topic, topic } from "@client/core/routes/topics";
import { styleGuideNote } from "@client/core/state/accessors";
import { query } from "@client/core/views/queries";
import { askService } from "@client/sync/ask-service";
import { formOf } from "@client/ui/forms";
import { closesWithScreen } from "@client/ui/overlays/with-screen";
import type { EditPromptId } from "@model/ai/edit-prompts";
import { equal } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { EditsChoice, LiveState } from "../edits";

export const form = ":ai.edits/prompt-modal-form";
export const modalFlag = closesWithScreen(":ai.edits/prompt-modal?");

declare module "@client/ui/forms" {
  interface Forms {
    /** `style-guide?`: the draft has such a note. */
    ":ai.edits/prompt-modal-form": EditsChoice & { readonly "style-guide?": boolean };
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":ai.edits/toggle-prompt": { readonly "on?": boolean; readonly "prompt-id": EditPromptId };
    ":ai.edits/close-prompt-modal": null;
    ":ai.edits/create-style-guide": null;
    ":ai.edits/run-prompt": EditsChoice;
    ":ai.edits/live-status": { readonly topic: Topic | undefined; readonly status: LiveState | null };
    ":ai.edits/progress": { readonly "draft-id": DraftId; readonly "percent-done": number };
    /** Without a draft there is nothing to review. */
    ":ai.edits/finished": {
      readonly "draft-id"?: DraftId | null;
      /** Of the draft that was edited. */
      readonly topic?: Topic;
      readonly message: string;
      readonly "failed?"?: boolean;
      readonly "open-merge?"?: boolean;
      readonly "rested?"?: boolean;
    };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":ai.edits/percent-done": (id: DraftId) => number | undefined;
  }
}

const percentPath = (id: DraftId) => [":edit", ":ai.edits/draft-statuses", id, ":percent-done"];
const livePath = [":edit", ":ai.edits/status"];

query(":ai.edits/percent-done", percentPath);

const closeModal = event(":ai.edits/close-prompt-modal");

handle(":ai.edits/open", ({ state }, choice) => ({
  "dispatch-after": [
    event(":forms/set", { form, value: { ...choice, "style-guide?": Boolean(styleGuideNote(state)) } }),
    event(":ui/toggle-on", { flag: modalFlag }),
  ],
}));

handle(":board/edit-beat-with-ai", (_, { "beat-id": id }) => ({
  dispatch: [event(":ai.edits/open", { mode: ":ai.edits.mode/branch", "beat-id": id })],
}));

handle(":ai.edits/toggle-prompt", ({ state }, { "on?": isOn, "prompt-id": id }) => {
  const others = (formOf(state, form)?.["prompt-ids"] ?? []).filter((each) => each !== id);
  const value = isOn ? [...others, id] : others;
  return { "dispatch-after": [event(":forms/set-field", { form, key: ":prompt-ids", value })] };
});

handle(":ai.edits/close-prompt-modal", () => ({
  "dispatch-after": [event(":ui/toggle-off", { flag: modalFlag }), event(":forms/reset", { form })],
}));

handle(":ai.edits/create-style-guide", () => ({
  dispatch: [closeModal, event(":notes/open-or-create-style")],
}));

handle(":ai.edits/run-prompt", (_, choice) => ({ dispatch: [event(":ai.edits/start", choice), closeModal] }));

handle(":ai.edits/start", (context, { mode, "prompt-ids": ids, "beat-id": beatId }) => ({
  dispatch: [askService(context, ":ai.edits/start", { mode, "prompt-ids": ids, "beat-id": beatId })],
}));

handle(":ai.edits/start-fork", (context, finishing) => {
  const { state } = context;
  if (state.edit?.["ai.edits/status"] !== ":active") return undefined;
  const goOn = event(":ai.edits/live-status", { topic: state.topic, status: ":active" });
  return {
    "apply-ops": [{ p: livePath, set: ":fork-started" }],
    dispatch: [askService(context, ":ai.edits/finish-live", finishing, goOn)],
  };
});

handle(":ai.edits/live-status", ({ state }, told) =>
  equal(told.topic, state.topic) ? { "apply-ops": [{ p: livePath, set: told.status }] } : undefined,
);

handle(":ai.edits/progress", (_, { "draft-id": id, "percent-done": percent }) => ({
  "apply-ops": [{ p: percentPath(id), set: percent }],
}));

export const openReview = (id: DraftId): AppEvent => event(":transition", { topic: topic(":merge", id) });

handle(":ai.edits/finished", ({ state, text }, finished) => {
  const { "draft-id": id, message, topic, ...how } = finished;
  // Whoever has left the draft meanwhile isn't taken away from where they write.
  const opens = id && how["open-merge?"] && (!topic || equal(topic, state.topic));
  // The merge would cut off the sentence that is being typed.
  if (opens && !how["rested?"])
    return { "after-typing": event(":ai.edits/finished", { ...finished, "rested?": true }) };
  const notice = event(":notifications/show", {
    kind: how["failed?"] ? ":warn" : id ? ":success" : ":info",
    title: text("ai-edits", "AI Edits"),
    message,
    ...(id && !opens
      ? { button: { label: text("ai-edits/review", "Review"), event: openReview(id), "ok?": true } }
      : {}),
    "disappear-after": how["failed?"] ? null : 10_000,
  });
  return { dispatch: opens ? [openReview(id), notice] : [notice] };
});
