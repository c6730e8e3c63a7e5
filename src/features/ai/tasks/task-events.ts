/*
 * Keeps the client's side of the AI tasks: which session is chosen, whether a command is running,
 * and the results of actions, all under `tasksPath`. Sending a command sets the loading flag and
 * asks the service. The backend's events then select the session and empty the input, store
 * results, and at the end clear the flag and report an error. Those events carry the topic they
 * belong to, which is compared with the open one before this state is changed, because another
 * draft may have been opened in between.
 */
import { log } from "@client/core/errors/log";
import { refusalText } from "@client/core/errors/refusal-text";
import { command } from "@client/core/loop/commands";
import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import type { Topic } from "@client/core/routes/topics";
import { uiSetting } from "@client/core/state/accessors";
import { query } from "@client/core/views/queries";
import { askService } from "@client/sync/ask-service";
import type { Notice } from "@client/ui/overlays/notice-events";
import { aiTaskMessages } from "@model/ai/sessions";
import { equal } from "@model/data";
import { childOrder, orderParagraphs, paragraphById } from "@model/document/paragraph";
import { emptyRichText, isRichText, type ParagraphId, type RichText } from "@model/document/rich-text";

type Answer = { readonly topic?: Topic | undefined };

declare module "@client/core/state/state" {
  interface EditState {
    readonly ai?: {
      readonly tasks?: {
        /**
         * Null after a new task was begun, until a session is started or chosen.
         */
        readonly "current-session-id"?: ParagraphId | null;
        readonly "loading?"?: boolean;
      } | null;
    };
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":ai.tasks/open-sidebar": null;
    ":ai.tasks/focus-input": null;
    ":ai.tasks/send-command": null;
    ":ai.tasks/stop": null;
    ":ai.tasks/start-new": null;
    ":ai.tasks/select-session": { readonly "session-id": ParagraphId };
    ":ai.tasks/print-session-prompt": null;
    ":ai.tasks.backend/session-started": Answer & {
      readonly "session-id": ParagraphId;
      readonly command: RichText;
    };
    ":ai.tasks.backend/action-completed": Answer & {
      readonly "paragraph-id": ParagraphId;
      readonly result: unknown;
    };
    /** An error names the command, which wasn't stored. */
    ":ai.tasks.backend/command-finished": Answer & { readonly error?: string; readonly command?: RichText };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":ai.tasks/running?": () => boolean | undefined;
    ":ai.tasks/current-session-id": () => ParagraphId | null | undefined;
    ":ai.tasks/sessions": () => readonly ParagraphId[] | undefined;
    ":ai.tasks/action-result": (id: ParagraphId) => unknown;
  }
}

export const INPUT_ID = "ai-tasks-input";
export const commandSetting = ":tasks/command";
/**
 * Exported because the check for a lost connection clears `:loading?` below the same path.
 */
export const tasksPath = [":edit", ":ai", ":tasks"] as const;

const NAMESPACE = "editor.events.ai.tasks";
const sessionPath = [...tasksPath, ":current-session-id"];
const loadingPath = [...tasksPath, ":loading?"];
/**
 * Results are kept by the id of the action's paragraph; the debug view of the conversation reads
 * them there.
 */
const resultPath = (id: ParagraphId) => [...tasksPath, ":actions", id, ":result"];

query(":ai.tasks/running?", () => loadingPath);
query(":ai.tasks/current-session-id", () => sessionPath);
// The list of sessions is read from the document, unlike the other three answers, which come from
// the editing state.
query(":ai.tasks/sessions", () => [":document", ":ai-sessions"]);
query(":ai.tasks/action-result", resultPath);

const selecting = (id: ParagraphId | null): Effects => ({ "apply-ops": [{ p: sessionPath, set: id }] });

handle(":ai.tasks/open-sidebar", () => ({
  dispatch: [event(":sidebar-right/open", { tab: ":tasks", "pin?": true }), event(":ai.tasks/focus-input")],
}));

handle(":ai.tasks/focus-input", () => ({
  "focus-field": { "paragraph-id": INPUT_ID },
}));

// The field and its button both end up here, so the checks live in the handler and not in the
// views.
handle(":ai.tasks/send-command", (context) => {
  const { state } = context;
  const typed = uiSetting(state, commandSetting);
  const tasks = state.edit?.ai?.tasks;
  // Refuses a second command while one is running, and one without content. Two spaces without
  // marks are dropped, but text with marks goes out even if trimming leaves nothing, as a mark can
  // itself be a reference.
  if (tasks?.["loading?"] || !isRichText(typed) || (!typed.t.trim() && !typed.ms)) return undefined;
  // The id is looked up in the state, so a chosen session that can't be found there is sent as
  // undefined and not as a stale id.
  const request = { "session-id": paragraphById(state, tasks?.["current-session-id"])?.id, command: typed };
  // The topic is fixed now. Read later, it could be that of another draft, and the wrong loading
  // flag would be cleared.
  const failed = event(":ai.tasks.backend/command-finished", { topic: state.topic });
  return {
    "apply-ops": [{ p: loadingPath, set: true }],
    dispatch: [askService(context, ":ai.tasks/run", request, failed)],
  };
});

// The loading flag isn't touched here; it stays set until `:ai.tasks.backend/command-finished`
// arrives or the connection is lost.
handle(":ai.tasks/stop", ({ state }) => ({ backend: [[":ai.tasks/stop", { topic: state.topic }]] }));
// With no session chosen, the next command goes out without a session id.
handle(":ai.tasks/start-new", () => ({
  ...selecting(null),
  dispatch: [event(":ai.tasks/focus-input")],
}));
// Choosing a session doesn't affect a running command, whose flag is kept apart from the choice.
handle(":ai.tasks/select-session", (_, { "session-id": id }) => selecting(id));

// The command is stored by now, so it leaves the input even if the line is lost before the end. The input goes along
// when the writer opens another draft.
handle(":ai.tasks.backend/session-started", ({ state }, { topic, "session-id": id, command: stored }) => {
  const typed = uiSetting(state, commandSetting);
  // Compares the text alone. If the writer has typed something else since sending, the field is
  // left as it is.
  const isSent = isRichText(typed) && typed.t === stored.t;
  // Selecting the session depends on the topic, but emptying the input doesn't, as the same input
  // serves each draft. The stored setting and the text in the editor are emptied by separate
  // effects, and both are needed to keep them equal.
  return {
    ...(equal(topic, state.topic) ? selecting(id) : {}),
    "dispatch-after": isSent
      ? [event(":ui/set-value", { setting: commandSetting, value: emptyRichText })]
      : [],
    "send-commands": isSent
      ? [{ "paragraph-id": INPUT_ID, command: command(":quill/reset", emptyRichText) }]
      : [],
  };
});

// A late answer must not land in the next draft.
handle(":ai.tasks.backend/action-completed", ({ state }, { topic, "paragraph-id": id, result }) =>
  equal(topic, state.topic) ? { "apply-ops": [{ p: resultPath(id), set: result }] } : undefined,
);

handle(":ai.tasks.backend/command-finished", ({ state, text }, { topic, error, command: unstored }) => {
  // If "Research dogs" failed and the field still says so, nothing is lost and a short notice will
  // do. If the field is empty or holds other words, the notice has to bring the command back.
  const typed = uiSetting(state, commandSetting);
  // On the way over the desk the input is emptied.
  const isLost = unstored && !(isRichText(typed) && typed.t === unstored.t);
  // Without an error this stays empty, and the end of the command passes without a notice.
  const reason = error && text("ai/error-because", "AI error: %1", [refusalText(text, error)]);
  // The notice for a lost command carries its whole text with a button to copy it, and has no time
  // after which it disappears.
  const notice: Notice = isLost
    ? {
        kind: ":warn",
        title: reason,
        message: unstored.t,
        "disappear-after": null,
        button: {
          label: text("comments/copy-text", "Copy text"),
          event: event(":clipboard/copy", { text: unstored.t }),
        },
      }
    : // At the top: the command is still in its field, which a card in the corner would cover.
      { "flash?": true, icon: ":warn", message: reason, "disappear-after": 10_000 };
  // The flag belongs to the open draft, so the end of another draft's command must not clear it.
  // The notice is shown in either case.
  return {
    "apply-ops": equal(topic, state.topic) ? [{ p: loadingPath, set: false }] : [],
    dispatch: reason
      ? [event(":notifications/show", { "notification-id": ":ai.tasks/error", ...notice })]
      : [],
  };
});

// A help for developers, sent by a click on the panel's heading: logs the messages built from the
// session, then each step with its children in order. Without a session it does nothing.
handle(":ai.tasks/print-session-prompt", ({ state }) => {
  const session = paragraphById(state, state.edit?.ai?.tasks?.["current-session-id"]);
  if (!session) return;
  log.info(NAMESPACE, "Session prompt:", aiTaskMessages(state, session.id), session);
  for (const step of orderParagraphs(state, childOrder(session.id, ":steps")))
    log.info(NAMESPACE, "---", step, ">>>", orderParagraphs(state, childOrder(step.id)));
});
