import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { type Topic, topic as topicOf } from "@client/core/routes/topics";
import { setAt } from "@client/core/state/set-at";
import type { WorkInProgress } from "@client/core/storage/database-commands";
import { resetNotice, setAsideEffects } from "@client/sync/left-work";
import { hasUnsentWork, type Outbox, unsentOperations } from "@client/sync/outbox";
import { wipRecord } from "@client/sync/stored-work";
import { type Dict, dict, equal, type Path } from "@model/data";
import type { DraftId } from "@model/document/paragraph";

declare module "@client/core/loop/events" {
  interface Events {
    /** Gives up the work of a draft that can't be loaded or sent any more. */
    ":drafts/clean-wip": { readonly "draft-id": DraftId };
    /** Takes the work out of the draft's way. It stays on this device and goes to support. */
    ":drafts/drop-stored-work": {
      readonly "draft-id": DraftId;
      readonly wip?: WorkInProgress | null;
      readonly "force-transition-draft?"?: boolean;
    };
  }
}

/** Of a record that can't be read, one can only say that there was something. */
function countOperations(wip: WorkInProgress): number {
  if (wip["unreadable?"]) return Math.max(1, Number(wip["ops-count"] ?? 0));
  try {
    return unsentOperations(wip.outbox as Outbox | undefined).length;
  } catch {
    return 1;
  }
}

handle(":drafts/clean-wip", ({ state, now }, request) => {
  const topic = topicOf(":drafts", request["draft-id"]);
  const drop = (wip?: WorkInProgress) => event(":drafts/drop-stored-work", { ...request, wip });
  if (!equal(topic, state.topic) || !state.outbox) return { "db/load-wip": { topic, then: drop() } };
  // The open draft has all that is stored, and perhaps more. Leaving must not store it again.
  return {
    "apply-ops": [{ p: [], unset: ":outbox" }, setAt([":edit", ":wip", ":init-id"], null)],
    "dispatch-after": [drop(hasUnsentWork(state) ? wipRecord(state, now) : undefined)],
  };
});

handle(":drafts/drop-stored-work", ({ state, newId }, { wip, ...request }) => {
  const topic = topicOf(":drafts", request["draft-id"]);
  const count = wip ? countOperations(wip) : 0;
  const reset = event(":drafts/reset-wip", { ...request, "ops-count": count });
  const workId = typeof wip?.["work-id"] === "string" ? wip["work-id"] : newId();
  return mergeEffects(count > 0 ? setAsideEffects(state, { ...wip, topic, "work-id": workId }) : undefined, {
    "db/reset-wip": { topic, then: reset },
  });
});

handle(":drafts/reset-wip", (context, request) => {
  const { "ops-count": count = 0, "force-transition-draft?": entersAgain } = request;
  const id = request["draft-id"] ?? (request.wip?.topic?.[1] as DraftId);
  // The shell asked for the reset: the work is still stored, and the draft waits to be opened.
  if (context.state["reset-local-changes?"]) {
    const drop = { "draft-id": id, wip: request.wip as WorkInProgress, "force-transition-draft?": true };
    return {
      "apply-ops": [{ p: [], unset: ":reset-local-changes?" }],
      dispatch: [event(":drafts/drop-stored-work", drop)],
    };
  }
  const topic = topicOf(":drafts", id);
  // Typing is squashed: one operation may be a whole paragraph.
  const notices = count > 0 ? [resetNotice(context, id)] : [];
  const enter = event(":transition", { topic, "force?": true, "no-cache?": true, dispatch: notices });
  return {
    "apply-ops": [setAt([":drafts", id], null), setAt([":desk/state", ":active-wips", topic], false)],
    "cache-write": { content: dict([[topic as Path, null]]) },
    storage: { items: dict([["clean-wip", null]]) },
    dispatch: [
      event(":backup/recover-last", { "draft-id": id }),
      ...(entersAgain && equal(topic, context.state.topic) ? [enter] : notices),
    ],
    "error-tracker": { "error-msg": "drafts--report-wip-done", "draft-id": id, "ops-count": count },
  };
});

declare module "@features/desk/desk-state" {
  interface DeskState {
    readonly "active-wips"?: Dict<Topic, boolean>;
  }
}

declare module "@client/core/state/state" {
  interface State {
    /** The desktop shell was started with its reset switch. */
    readonly "reset-local-changes?"?: boolean;
  }
}
