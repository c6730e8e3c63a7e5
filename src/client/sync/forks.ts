import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { onTopic, type Topic, topic as topicOf } from "@client/core/routes/topics";
import { openDraftId } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { isInText } from "@client/editing/focus/focus-ops";
import { dict, equal, lookup } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { handOverOps, hasUnsentWork, wholeOutbox } from "./outbox";

declare module "@client/core/loop/events" {
  interface Events {
    /** The service found no place for the envelope in flight. */
    ":backend/request-fork": { readonly topic?: Topic };
    /** The unsent edits of the topic's draft stand in this new copy of it. */
    ":backend/forked": { readonly "draft-id": DraftId; readonly topic?: Topic };
    ":backend/open-forked-draft": {
      readonly "draft-id": DraftId;
      /** Of the draft that it is a copy of. */
      readonly topic: Topic;
      readonly "set-back?"?: boolean;
    };
  }
}

declare module "@client/core/state/state" {
  interface EditState {
    /** What the copy is for: words that the service had and has lost. */
    readonly "set-back?"?: boolean;
  }
}

/** What the writer types into the text until the copy is there belongs into it, too. */
export const untilCopy = (state: State): Effects => ({ "before-reload": { "in-text?": isInText(state) } });

/** Asks for a copy of the draft with the unsent edits in it. Asked twice, the service names the same copy. */
export const forkEffects = (state: State): Effects => ({
  ...untilCopy(state),
  "apply-ops": [setAt([":edit", ":subscribed?"], false), setAt([":edit", ":forking?"], true)],
  backend: [[":editor/fork", { topic: state.topic, outbox: wholeOutbox(state) }]],
});

/** What tells a writer that they are in a copy. It stays until they send it away. */
export const COPY_NOTICE = "in-copy";

const conflictNotice = ({ text }: Pick<HandlerContext, "text">) =>
  event(":notifications/show", {
    "notification-id": COPY_NOTICE,
    kind: ":error",
    "contact-support?": true,
    message: text(
      "errors/auto-resolve-conflict",
      "Could not auto-resolve conflict. Please contact support if conflicting changes need to be recovered.",
    ),
  });

const isOpen = (state: State, topic: Topic | undefined): boolean => !topic || equal(topic, state.topic);

handle(":backend/request-fork", ({ state }, { topic }) =>
  isOpen(state, topic) && hasUnsentWork(state) ? forkEffects(state) : undefined,
);

handle(":backend/forked", ({ state }, { "draft-id": id, topic }) => {
  // A draft that was left meanwhile has kept its work, which leads to the same copy. Asked twice, the service also
  // answers twice, and by then the edits have been handed over.
  if (!state.outbox || !state.edit?.["forking?"] || !isOpen(state, topic)) return;
  const old = state.topic!;
  return {
    ...untilCopy(state),
    // Were the edits kept here as well, every later visit would fork again.
    "apply-ops": handOverOps,
    "cache-write": { content: dict([[[":drafts", id], null]]) },
    db: [state.edit.wip?.lock === ":held" ? { event: [":db/clean-wip", { topic: old }] } : null],
    "db/reset-wip": {
      topic: topicOf(":drafts", id),
      then: event(":backend/open-forked-draft", {
        "draft-id": id,
        topic: old,
        "set-back?": state.edit["set-back?"],
      }),
    },
  };
});

handle(":backend/open-forked-draft", (context, { "draft-id": id, topic, "set-back?": isSetBack }) => {
  const forget = setAt([":drafts", id], null);
  // The disk may have taken its time, and the writer has gone elsewhere.
  if (!isOpen(context.state, topic))
    return {
      "apply-ops": [forget],
      dispatch: [event(":sharing/words-kept", { "draft-id": id, "copy?": true })],
    };
  return {
    ...untilCopy(context.state),
    "apply-ops": [forget],
    "dispatch-after": [event(":settings/keep-caret", { "draft-id": id })],
    dispatch: [
      event(":transition", { topic: topicOf(":drafts", id), "force?": true }),
      isSetBack ? event(":drafts/tell-set-back") : conflictNotice(context),
    ],
  };
});

// Whoever leaves before they have read that is told where they come to. After a logout somebody else may sit there.
onTopic(":drafts", {
  exit: (state, entered) => {
    const id = openDraftId(state);
    return id && lookup(state.edit?.notifications, COPY_NOTICE) && entered[0] !== ":login"
      ? { dispatch: [event(":sharing/words-kept", { "draft-id": id, "copy?": true })] }
      : undefined;
  },
});
