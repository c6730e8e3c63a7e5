import type { HttpFailure } from "@client/core/channels/backend-request";
import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { editedScriptId } from "@client/core/records/script-records";
import { type Topic, topic as topicOf } from "@client/core/routes/topics";
import { isGuest } from "@client/core/state/account";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { isSnapshotTopic } from "@client/shell/frame-queries";
import { handOver } from "@client/sync/left-work";
import { handOverOps, hasUnsentWork } from "@client/sync/outbox";
import { fetchScript } from "@client/sync/service-messages";
import { exitWriteFailed, wipRecord } from "@client/sync/stored-work";
import { dict, equal, type Path } from "@model/data";
import type { DraftId } from "@model/document/paragraph";

declare module "@client/core/loop/events" {
  interface Events {
    /** This account may not write in the draft, or not any more. `own?`: by its own doing. */
    ":backend/access-refused": {
      readonly topic: Topic;
      readonly "may-read?": boolean;
      readonly "own?"?: boolean;
    };
    /** A window that shows an earlier version of the draft hears of nothing while it has no line. */
    ":sharing/version-unreachable": { readonly topic: Topic; readonly reply?: HttpFailure };
    /** It may write there now; the new records follow. */
    ":backend/access-given": { readonly topic: Topic };
    /**
     * What the writer could no longer send stands in this draft. `copy?`: a copy of the one where they wrote it.
     * `from-copy?`: it is what they wrote in a branch copy that is closed to them now.
     */
    ":sharing/words-kept": {
      readonly "draft-id": DraftId;
      readonly "copy?"?: boolean;
      readonly "from-copy?"?: boolean;
    };
  }
}

const NOTICE_ID = "access-changed";

/** The unsent edits become left work, which stays on this device until the service has found it a place. */
function handOverEffects({ state, now, newId }: HandlerContext, topic: Topic): Effects {
  const work = { ...wipRecord(state, now, "access-refused"), "work-id": newId() };
  return {
    "apply-ops": [...handOverOps, setAt([":desk/state", ":active-wips", topic], false)],
    db: [
      { event: [":db/leave-wip", work], "on-error": exitWriteFailed },
      state.edit?.wip?.lock === ":held" ? { event: [":db/clean-wip", { topic }] } : null,
    ],
    backend: [handOver(work)],
  };
}

export const accessNotice = ({ text }: Pick<HandlerContext, "text">, mayRead: boolean) =>
  event(":notifications/show", {
    "notification-id": NOTICE_ID,
    kind: ":warn",
    title: text("share/access-changed", "Your access has changed"),
    message: mayRead
      ? text("share/now-readonly", "You can still read this, but no longer edit it.")
      : text("share/access-removed", "You no longer have access to what you had open."),
  });

/** Whether an earlier version of the draft shows, or the list of its revisions. */
const showsVersionOf = ({ topic: shown }: State, [, draftId]: Topic): boolean =>
  shown?.[0] === ":revisions/hub" ? shown[1] === draftId : isSnapshotTopic(shown) && shown?.[2] === draftId;

/** What is offered beside an earlier version follows the role, too. */
function versionEffects(state: State, isClosed: boolean, told: readonly AppEvent[]): Effects {
  if (isClosed)
    return {
      "dispatch-first": [event(":comments/hand-back-unfinished")],
      "dispatch-after": [event(":transition", { topic: topicOf(":desk"), dispatch: told })],
    };
  const scriptId = editedScriptId(state);
  const events = [event(":drafts/index-collabs"), event(":snapshots/set-display")];
  return {
    dispatch: [...told, ...(scriptId ? [fetchScript(scriptId, event(":dispatch-all", { events }))] : [])],
  };
}

handle(
  ":backend/access-refused",
  (context, { topic, "may-read?": mayRead, "own?": isOwn }): Effects | undefined => {
    const { state } = context;
    const told = isOwn ? [] : [accessNotice(context, Boolean(mayRead))];
    if (showsVersionOf(state, topic)) return versionEffects(state, !mayRead, told);
    if (!equal(topic, state.topic)) return undefined;
    const stopped = setAt([":edit", ":readonly?"], true);
    const hasWork = hasUnsentWork(state);
    if (mayRead && !hasWork) {
      const scriptId = editedScriptId(state);
      const refetch = scriptId ? [fetchScript(scriptId, event(":share-modal/reload"))] : [];
      return { "apply-ops": [stopped], "leave-field": true, dispatch: [...told, ...refetch] };
    }
    // A reader gets the draft anew, without the edits that didn't reach it.
    const next = mayRead ? { topic, "force?": true, "no-cache?": true } : { topic: topicOf(":desk") };
    return mergeEffects(hasWork ? handOverEffects(context, topic) : undefined, {
      // What was being typed beside the text, as on the title page, is handed back.
      "leave-field": true,
      "drop-typing": true,
      "dispatch-first": mayRead ? [] : [event(":comments/hand-back-unfinished")],
      "apply-ops": [stopped, setAt([":edit", ":exit", ":no-cache?"], true), { p: topic as Path, set: null }],
      "cache-write": { content: dict([[topic as Path, null]]) },
      "dispatch-after": [event(":transition", { ...next, dispatch: told })],
    });
  },
);

handle(":sharing/version-unreachable", (_, { topic, reply }) =>
  reply?.status === 404
    ? { dispatch: [event(":backend/access-refused", { topic, "may-read?": false })] }
    : undefined,
);

handle(":backend/access-given", ({ state, text }, { topic }) => {
  if (showsVersionOf(state, topic)) return versionEffects(state, false, []);
  const message = text("share/now-writable", "You can edit this now");
  const notice = event(":notifications/flash", { "notification-id": NOTICE_ID, emoji: "✅", message });
  return { dispatch: equal(topic, state.topic) ? [notice] : [] };
});

handle(
  ":sharing/words-kept",
  ({ state, text }, { "draft-id": id, "copy?": isCopy, "from-copy?": isFromCopy }) => {
    const topic = topicOf(":drafts", id);
    const notice = {
      "notification-id": `words-kept ${id}`,
      kind: ":info",
      title: isFromCopy
        ? text("share/copy-kept", "What you wrote in your branch copy is safe")
        : text("share/words-kept", "Your unsent changes are safe"),
      message: isCopy
        ? text(
            "share/words-kept-in-copy",
            'They didn\'t fit into the draft any more. They are in a new branch copy, "Unmerged changes".',
          )
        : text(
            "share/words-kept-info",
            "You can no longer edit there. The paragraphs you changed are in a new script of your own.",
          ),
    } as const;
    // A guest has no desk to find it on later.
    if (isGuest(state["current-account"]) && !isCopy)
      return { dispatch: [event(":transition", { topic, then: event(":notifications/show", notice) })] };
    const button = { label: text("share/open", "Open"), event: event(":transition", { topic }), "ok?": true };
    return {
      dispatch: [
        event(":desk/fetch", { "force?": true }),
        event(":notifications/show", { ...notice, button }),
      ],
    };
  },
);
