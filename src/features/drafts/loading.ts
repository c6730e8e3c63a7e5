import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import type { PathValues } from "@client/core/records/remote-data";
import { editedScript } from "@client/core/records/script-records";
import { type LoadedDraft, loadDraftEffects } from "@client/core/routes/load-draft";
import { type Topic, topic as topicOf } from "@client/core/routes/topics";
import { isChannelConnected } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { UnreadableWork, WorkInProgress } from "@client/core/storage/database-commands";
import { isGettingThrough } from "@client/sync/health";
import { unsentOperations } from "@client/sync/outbox";
import { fetchScript } from "@client/sync/service-messages";
import { isRecordInHand, RECORD_PAUSE, unlockRequest, type WipRecord } from "@client/sync/stored-work";
import { equal, getIn, lookup, type Path, remove } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { applyPathOperations } from "@model/operations/applying/path-operations";

// The freshest copy of a draft is its stored work, else the one cached on leaving it, else the service's. The
// three answer in any order, and perhaps when another draft has been entered.

type OfTopic = { readonly topic: Topic };

declare module "@client/core/loop/events" {
  interface Events {
    /** This window has the draft's lock and may look for stored work. */
    ":drafts/read-wip": OfTopic;
    /** Tells what the draft waits for, and takes that back when it has come. */
    ":drafts/explain-wait": OfTopic & { readonly "told?"?: boolean };
    ":drafts/wip-loaded": OfTopic & {
      readonly "read-id": string;
      readonly wip?: WorkInProgress | UnreadableWork | null;
    };
    ":drafts/cache-loaded": OfTopic & {
      readonly "loaded?"?: boolean;
      readonly "cached-data"?: LoadedDraft | null;
    };
    /** The service has the draft as well, so an offline cache that doesn't answer is passed by. */
    ":drafts/pass-cache": OfTopic;
    /** Asks the service for the draft. */
    ":drafts/open": OfTopic;
    ":backend/opened": OfTopic & {
      readonly "open-id": string;
      readonly "change-id": number | null;
      readonly data: PathValues;
    };
    /** The service's copy stands at the topic's path. */
    ":drafts/opened": OfTopic & { readonly "change-id": number };
    ":drafts/open-timeout": OfTopic & { readonly "open-id": string };
    ":drafts/load-failed": OfTopic & {
      readonly "cache+fetch-error?"?: ":script";
      /** The service has no such draft for this account. */
      readonly "refused?"?: boolean;
    };
  }
}

const OPEN_TIMEOUT = 30_000;
const CACHE_TIMEOUT = 3000;
export const EXPLAIN_AFTER = 10_000;
const LOOK_AGAIN = 500;

const isAtStage = (state: State, topic: Topic, stage: ":cache" | ":document"): boolean =>
  equal(topic, state.topic) && state.edit?.loading === stage;

const draftAt = (state: State, topic: Topic) => getIn(state, topic as Path) as LoadedDraft | undefined;

handle(":drafts/read-wip", ({ state, newId }, { topic }) => {
  if (!isAtStage(state, topic, ":cache")) return;
  if (isRecordInHand(state, topic))
    return { dispatch: [{ event: event(":drafts/read-wip", { topic }), "delay-ms": RECORD_PAUSE }] };
  const id = newId();
  return {
    "apply-ops": [setAt([":edit", ":wip", ":read-id"], id)],
    "db/load-wip": { topic, then: event(":drafts/wip-loaded", { topic, "read-id": id }) },
  };
});

handle(":drafts/explain-wait", ({ state, text }, { topic, "told?": isTold }) => {
  const id = `stored work ${topic[1]}`;
  if (!isAtStage(state, topic, ":cache") || state.edit?.wip?.["not-found?"])
    return { dispatch: isTold ? [event(":notifications/dismiss", { "notification-id": id })] : [] };
  const notice = event(":notifications/show", {
    "notification-id": id,
    kind: ":warn",
    "disappear-after": null,
    title: text("drafts/looking-for-work", "Looking for unsent changes"),
    message: text(
      "drafts/storage-busy",
      "This browser's storage is busy, perhaps with another tab. The draft opens as soon as it has been searched for changes that were never sent. Closing other tabs may help.",
    ),
  });
  return {
    dispatch: [
      ...(isTold ? [] : [notice]),
      { event: event(":drafts/explain-wait", { topic, "told?": true }), "delay-ms": LOOK_AGAIN },
    ],
  };
});

function flawOf({ outbox, draft }: Partial<WipRecord>): string | undefined {
  if (typeof outbox?.["base-id"] !== "number") return "drafts--wip-no-base-id-crash";
  if (!draft?.id) return "drafts--wip-no-draft-id-crash";
  return draft["script-id"] ? undefined : "drafts--wip-no-script-id-crash";
}

function installWork(context: HandlerContext, topic: Topic, wip: WorkInProgress): Effects {
  // Safe as far as `flawOf` looks; whatever else is wrong with the record throws below.
  const record = wip as unknown as WipRecord;
  const lists = wip["buffered-ops"] ?? [];
  let reason = wip["unreadable?"] ? "drafts--wip-load-crash" : flawOf(record);
  let error: unknown;
  if (!reason) {
    try {
      const draft = applyDocumentOperations(record.draft, lists.flat());
      const base = applyPathOperations(record.draft.document, record["to-base"] ?? []);
      applyDocumentOperations({ document: base }, unsentOperations(record.outbox));
      return loadDraftEffects(context, draft, record.outbox, record.contexts ?? [], base);
    } catch (thrown) {
      reason = "drafts--wip-load-crash";
      error = thrown;
    }
  }
  const inFlight = record.outbox?.["in-flight"];
  return {
    "apply-ops": [setAt([":edit", ":resetting-wip?"], true)],
    dispatch: [
      event(":drafts/drop-stored-work", {
        "draft-id": topic[1] as DraftId,
        wip,
        "force-transition-draft?": true,
      }),
    ],
    "error-tracker": {
      "error-obj": error,
      topic,
      "error-msg": reason,
      "buffer-ops-count": record.outbox?.buffer?.flat().length,
      "wip-ops-count": lists.length,
      "in-flight-ops-count": inFlight?.opss?.flat().length,
      "envelope-id": inFlight?.["envelope-id"],
    },
  };
}

handle(":drafts/wip-loaded", (context, { topic, wip, "read-id": id }) => {
  const { state } = context;
  // What an earlier visit asked for may lack what it wrote later.
  if (id !== state.edit?.wip?.["read-id"]) return;
  if (!isAtStage(state, topic, ":cache") || state.edit?.wip?.lock !== ":held") return;
  if (wip) return installWork(context, topic, wip);
  return {
    "apply-ops": [setAt([":edit", ":wip", ":not-found?"], true), setAt([":edit", ":wip", ":lock"], null)],
    db: [unlockRequest(topic)],
    dispatch: [
      event(":drafts/cache-loaded", { topic }),
      { event: event(":drafts/pass-cache", { topic }), "delay-ms": CACHE_TIMEOUT },
    ],
  };
});

handle(":drafts/pass-cache", ({ state }, { topic }) =>
  isAtStage(state, topic, ":cache") && !state.edit?.cache?.["loaded?"] && isChannelConnected(state)
    ? {
        "apply-ops": [setAt([":edit", ":cache", ":loaded?"], true)],
        "dispatch-after": [event(":drafts/open", { topic })],
      }
    : undefined,
);

const isUsable = (
  draft: LoadedDraft | null | undefined,
  topic: Topic,
): draft is LoadedDraft & { readonly "change-id": number } =>
  Boolean(draft?.document && draft["change-id"] && draft.id === topic[1]);

handle(":drafts/cache-loaded", (context, { topic, "loaded?": isAnswer, "cached-data": data }) => {
  const { state } = context;
  const { cache, wip, "open-id": openId } = state.edit ?? {};
  if (!isAtStage(state, topic, ":cache") || openId) return;
  const cached = isAnswer ? data : cache?.draft;
  const isOutdated = cache?.["outdated?"] && isChannelConnected(state);
  const draft =
    cache?.["no-cache?"] || isOutdated
      ? undefined
      : [draftAt(state, topic), cached]
          .filter((copy) => isUsable(copy, topic))
          .sort((a, b) => b["change-id"] - a["change-id"])[0];
  // Another window may have left a newer one on the disk. With a line, what it lacks comes by itself.
  const hasLooked = isAnswer || cache?.["loaded?"] || isChannelConnected(state);
  if (wip?.["not-found?"] && draft && hasLooked)
    return loadDraftEffects(context, draft, { "base-id": draft["change-id"] }, false);
  return {
    "apply-ops": isAnswer
      ? [setAt([":edit", ":cache", ":loaded?"], true), setAt([":edit", ":cache", ":draft"], cached ?? null)]
      : [],
    "dispatch-after": [event(":drafts/open", { topic })],
  };
});

handle(":drafts/open", ({ state, newId }, { topic }) => {
  const { cache, wip, "open-id": pending } = state.edit ?? {};
  if (!isAtStage(state, topic, ":cache") || !isChannelConnected(state)) return;
  if (!wip?.["not-found?"] || !cache?.["loaded?"] || pending) return;
  const request = { topic, "open-id": newId() };
  return {
    "apply-ops": [setAt([":edit", ":open-id"], request["open-id"])],
    backend: [[":editor/open", request]],
    dispatch: [{ event: event(":drafts/open-timeout", request), "delay-ms": OPEN_TIMEOUT }],
  };
});

const isAwaited = (state: State, answer: OfTopic & { readonly "open-id": string }): boolean =>
  isAtStage(state, answer.topic, ":cache") && answer["open-id"] === state.edit?.["open-id"];

handle(":backend/opened", ({ state }, answer) => {
  if (!isAwaited(state, answer)) return;
  const { topic, data, "change-id": changeId } = answer;
  const draft = lookup(data, topic as Path) as LoadedDraft | undefined;
  if (!draft && changeId === null)
    return {
      "apply-ops": [setAt([":edit", ":open-id"], null)],
      "dispatch-after": [event(":drafts/load-failed", { topic, "refused?": true })],
    };
  if (!draft?.document || draft.id !== topic[1] || changeId === null || draft["change-id"] !== changeId) {
    return {
      "apply-ops": [setAt([":edit", ":open-id"], null)],
      "error-tracker": {
        "error-msg": "drafts--invalid-open",
        topic,
        "change-id": changeId,
        "draft-change-id": draft?.["change-id"],
      },
      "dispatch-after": [event(":drafts/load-failed", { topic })],
    };
  }
  return {
    // The draft itself is cached when it is left.
    "dispatch-first": [event(":remote/loaded", { "pushed-updates": remove(data, topic as Path) })],
    "apply-ops": [{ p: topic as Path, set: draft }, setAt([":edit", ":open-id"], null)],
    "dispatch-after": [event(":drafts/opened", { topic, "change-id": changeId })],
  };
});

handle(":drafts/opened", (context, { topic, "change-id": changeId }) =>
  loadDraftEffects(context, draftAt(context.state, topic)!, { "base-id": changeId }, false),
);

// The line is open yet carries nothing. A new one asks again.
handle(":drafts/open-timeout", ({ state, now }, request) => {
  if (!isAwaited(state, request)) return;
  if (isGettingThrough(state, now - OPEN_TIMEOUT))
    return { dispatch: [{ event: event(":drafts/open-timeout", request), "delay-ms": OPEN_TIMEOUT }] };
  return {
    "error-tracker": { "error-msg": "drafts--open-timeout", topic: request.topic, severity: "warning" },
    connect: true,
  };
});

handle(":drafts/load-failed", ({ state, text }, { topic, "refused?": isRefused }) => {
  if (!equal(topic, state.topic)) return;
  const notice = isRefused
    ? {
        title: text("drafts/not-yours", "This draft can't be opened"),
        message: text(
          "drafts/not-yours-info",
          "It was deleted, or it isn't shared with %1. Ask whoever sent you here for an invitation, or log in with the account that they invited.",
          [state["current-account"]?.email || text("drafts/this-account", "this account")],
        ),
      }
    : {
        title: text("drafts/load-failed", "This draft could not be loaded"),
        message: text(
          "drafts/load-failed-info",
          "Please try again in a moment. If that doesn't help, it was deleted or is no longer shared with you.",
        ),
        button: { label: text("try-again", "Try again"), event: event(":transition", { topic }) },
      };
  const told = event(":notifications/show", { kind: ":error", ...notice });
  // A guest is led on from the desk, which would take an earlier notice away.
  return {
    dispatch: [event(":transition", { topic: topicOf(":desk"), dispatch: [told] })],
    "drop-typing": true,
  };
});

handle(":drafts/part-loaded", ({ state }, { topic, loaded, errored }) => {
  const { draft, cache } = state.edit ?? {};
  if (!isAtStage(state, topic, ":document") || !draft?.["script-id"]) return;
  const part = loaded ?? errored;
  if (part && (errored || !editedScript(state)?.id)) {
    const then = event(":drafts/part-loaded", { topic, loaded: part });
    const failed = event(":drafts/load-failed", { topic, "cache+fetch-error?": part });
    return { "dispatch-after": [fetchScript(draft["script-id"], then, failed)] };
  }
  const awaited = part ? cache?.loading?.delete(part) : cache?.loading;
  const otherDrafts = [...(editedScript(state)?.["draft-ids"] ?? [])].filter(
    (id) => !lookup(state["draft-infos"], id)?.id,
  );
  return {
    "apply-ops": [setAt([":edit", ":cache", ":loading"], awaited)],
    // With a line they come with the script.
    "cache/load": !isChannelConnected(state) && otherDrafts.map((id) => ({ path: [":draft-infos", id] })),
    "dispatch-after": awaited?.size ? [] : [event(":drafts/loaded", { topic })],
  };
});
