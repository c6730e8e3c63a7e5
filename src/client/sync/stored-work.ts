import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { editedScript } from "@client/core/records/script-records";
import type { LoadedDraft } from "@client/core/routes/load-draft";
import type { Topic } from "@client/core/routes/topics";
import { isChannelConnected, isTrackingChanges } from "@client/core/state/accessors";
import { setAt, setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { type Dict, equal, getIn, lookup, type Path, values } from "@model/data";
import type { Document, DraftId } from "@model/document/paragraph";
import { documentDifference } from "@model/operations/applying/rebuild-document";
import { plainDocument } from "@model/operations/text/strip-change-marks";
import type { PathOperation } from "@model/operations/types";
import type { OperationList } from "@model/operations/undoing/squash";
import { hasUnsentWork, type Outbox, pendingLists, wholeOutbox } from "./outbox";

type WriteContext = { readonly t: Date; readonly context?: string | undefined };

/** An open draft with its unsent edits, as the browser database keeps it. */
export type WipRecord = {
  readonly topic: Topic;
  /** When and why it was written, the latest last. */
  readonly contexts?: readonly WriteContext[];
  readonly "persisted-at": Date;
  readonly "app-version"?: string | undefined;
  readonly outbox: Outbox;
  readonly draft: LoadedDraft;
  /** Of its script. */
  readonly title?: string | undefined;
  /** What turns the draft's document into the one before the outbox's edits. */
  readonly "to-base"?: readonly PathOperation[];
};

export type WipState = {
  /** Set while a record is being written. */
  readonly "init-id"?: string | null;
  readonly contexts?: readonly WriteContext[] | false;
  /** A record is stored; every edit is stored after it. */
  readonly "persisted?"?: boolean;
  /** Edits made while the record is being written. */
  readonly "pending-opss"?: readonly OperationList[] | null;
  /** The record has edits that are in no envelope yet. */
  readonly "buffer-dirty?"?: boolean;
  /** The stored record lacks edits, or one that does may still get there: its last write failed or took too long. */
  readonly "outdated?"?: boolean;
  /** The disk still works on a write that was given up. */
  readonly "disk-busy?"?: boolean;
  /** Which answer of the database is awaited while the draft opens. */
  readonly "read-id"?: string;
  /** The database had no work when the draft was opened. */
  readonly "not-found?"?: boolean;
  /** Only the window that holds the draft's lock reads or writes its record. */
  readonly lock?: ":waiting" | ":held" | null;
  /** Also a draft without unsent edits is kept when it is left: the service may have lost its newest words. */
  readonly "keeps-text?"?: boolean;
};

type Write = { readonly topic: Topic; readonly context?: string };

declare module "@client/core/state/state" {
  interface EditState {
    readonly wip?: WipState;
  }
  interface State {
    /** Drafts that this window doesn't show, yet whose lock it keeps until it has taken their record. */
    readonly "records-in-hand"?: Dict<DraftId, true>;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Stores the open draft with its unsent edits in the browser database. */
    ":db.wip/init": Write;
    ":db.wip/init-if-not-connected": Write;
    ":db.wip/init-done": { readonly topic: Topic; readonly "init-id": string };
    ":db.wip/init-failed": {
      readonly topic?: Topic;
      readonly "init-id": string;
      readonly "timeout?"?: boolean;
    };
    /** The service has everything: the record goes. */
    ":db.wip/release": { readonly topic: Topic; readonly "rejoin?"?: boolean };
    /** Everything that was asked of the disk is done. */
    ":db.wip/disk-idle": { readonly topic: Topic };
    ":db.wip/locked": { readonly topic: Topic; readonly then: AppEvent };
    /** Another window has stored work of this draft. */
    ":db.wip/lock-busy": { readonly topic: Topic; readonly tries?: number };
    /** Another window has taken over the stored work while this one slept. */
    ":db.wip/lock-lost": { readonly topic: Topic; readonly "edits-missing?"?: boolean };
    ":db.wip/unlock": { readonly topic: Topic };
  }
}

/** After this a window with a line sends its edits without waiting for the disk. */
const WRITE_TIMEOUT = 15_000;
const LOOK_AGAIN = 3000;
const KEPT_CONTEXTS = 50;

export const setWip = (changes: WipState): readonly PathOperation[] => setKeysAt([":edit", ":wip"], changes);

export const noRecord: WipState = {
  "persisted?": false,
  "buffer-dirty?": false,
  "outdated?": false,
  contexts: false,
  lock: null,
};

export const draftIdOf = (topic: Topic) => topic[1] as DraftId;

/** Neither read nor written until it has become left work. */
export const isRecordInHand = (state: State, topic: Topic): boolean =>
  Boolean(lookup(state["records-in-hand"], draftIdOf(topic)));

export const RECORD_PAUSE = 50;

function changesBetween(from: Document | undefined, to: Document | undefined): readonly PathOperation[] {
  const difference = from && to && documentDifference(from, to);
  if (!difference) return [];
  const change = (p: Path, key: string): PathOperation => {
    const value = getIn(to, [...p, key]);
    return value === undefined ? { p, unset: key } : { p: [...p, key], set: value };
  };
  return [
    ...difference["paragraph-ids"].map((id) => change([":paragraphs"], id)),
    ...difference.keys.map((key) => change([], key)),
  ];
}

export function wipRecord(state: State, now: number, context?: string): WipRecord {
  const time = new Date(now);
  const earlier = state.edit?.wip?.contexts || [];
  const document =
    isTrackingChanges(state) && state.document ? plainDocument(state.document) : state.document;
  return {
    topic: state.topic!,
    contexts: [...earlier.slice(-KEPT_CONTEXTS), { t: time, context }],
    "persisted-at": time,
    "app-version": state["env-info"]?.version,
    outbox: wholeOutbox(state) ?? {},
    // Safe: work is stored only of a draft that has been installed.
    draft: { ...state.edit?.draft, document } as LoadedDraft,
    title: editedScript(state)?.title ?? undefined,
    "to-base": changesBetween(document, state.edit?.["base-document"]),
  };
}

/** Asks for the draft's lock; `then` follows while the same draft is still open. */
export const lockEffects = (topic: Topic, then: AppEvent): Effects => ({
  "draft-lock/take": {
    "draft-id": draftIdOf(topic),
    then: event(":db.wip/locked", { topic, then }),
    "on-busy": event(":db.wip/lock-busy", { topic }),
    "on-lost": event(":db.wip/lock-lost", { topic }),
  },
});

/** Gives the lock away once everything that waits to be written is on disk. */
export function unlockRequest(topic: Topic) {
  const unlock = event(":db.wip/unlock", { topic });
  return { event: [":db/flush"], then: unlock, "on-error": unlock } as const;
}

handle(":db.wip/locked", ({ state }, { topic, then }) =>
  equal(topic, state.topic) && state.edit?.wip?.lock
    ? { "apply-ops": setWip({ lock: ":held" }), "rescued-work/store": topic, "dispatch-after": [then] }
    : { db: [unlockRequest(topic)] },
);

/** Of a draft that was left. The lock is given away after them, by no request from before. */
const hasEditsOnWay = (state: State, topic: Topic): boolean =>
  Array.from(values(state["works-on-way-to-disk"])).some((work) => equal(work.topic, topic));

handle(":db.wip/unlock", ({ state }, { topic }) =>
  (equal(topic, state.topic) && state.edit?.wip?.lock) ||
  isRecordInHand(state, topic) ||
  hasEditsOnWay(state, topic)
    ? undefined
    : { "draft-lock/release": { "draft-id": draftIdOf(topic) } },
);

/** About three seconds; after five the lock is taken by force. */
const MOST_TRIES = 7;

handle(":db.wip/lock-busy", ({ state }, { topic, tries = 1 }) => {
  const { edit } = state;
  if (!equal(topic, state.topic) || edit?.wip?.lock !== ":waiting") return;
  // With a line the other window needs its record only until the service has all, and may be the one typed in.
  if (edit["opened?"] && isChannelConnected(state))
    return { "apply-ops": setWip({ lock: null }), "draft-lock/release": { "draft-id": draftIdOf(topic) } };
  // Neither true nor false before the first attempt to connect has ended.
  const hasLostLine = getIn(state, [":env-info", ":channel", ":connected?"]) === false;
  return hasLostLine || tries > MOST_TRIES
    ? { "broadcast/message": { message: [":force-desk", { topic }] } }
    : undefined;
});

handle(":db.wip/init", ({ state, now, newId }, write) => {
  const { topic } = write;
  const wip = state.edit?.wip;
  if (!equal(topic, state.topic) || !state.document || !wholeOutbox(state)) return;
  if (wip?.["init-id"] || wip?.lock === ":waiting") return;
  if (wip?.["disk-busy?"] && isChannelConnected(state)) return;
  if (isRecordInHand(state, topic))
    return { dispatch: [{ event: event(":db.wip/init", write), "delay-ms": RECORD_PAUSE }] };
  if (wip?.lock !== ":held")
    return { "apply-ops": setWip({ lock: ":waiting" }), ...lockEffects(topic, event(":db.wip/init", write)) };
  const record = wipRecord(state, now, write.context);
  const id = newId();
  return {
    "apply-ops": setWip({ "init-id": id, contexts: record.contexts }),
    dispatch: [
      { event: event(":db.wip/init-failed", { "init-id": id, "timeout?": true }), "delay-ms": WRITE_TIMEOUT },
    ],
    db: [
      {
        event: [wip["persisted?"] ? ":db/init-wip" : ":db/first-wip", record],
        then: event(":db.wip/init-done", { topic, "init-id": id }),
        "on-error": event(":db.wip/init-failed", { topic, "init-id": id }),
      },
    ],
  };
});

handle(":db.wip/init-if-not-connected", ({ state }, write) =>
  isChannelConnected(state) || state.edit?.wip?.["persisted?"]
    ? undefined
    : { "dispatch-after": [event(":db.wip/init", write)] },
);

/** The edits made during a write join the buffer, and the record where there is one. */
function endWrite(state: State, isStored: boolean): Effects {
  const pending = pendingLists(state);
  const buffer = wholeOutbox(state)?.buffer ?? [];
  return {
    "apply-ops": [
      setAt([":outbox", ":buffer"], buffer),
      ...setWip({
        "pending-opss": null,
        "init-id": null,
        "persisted?": isStored,
        "outdated?": false,
        "buffer-dirty?": isStored && buffer.length > 0,
        lock: isStored ? ":held" : null,
        // The next try is a record of its own.
        ...(!isStored && { contexts: false }),
      }),
    ],
    "persist-buffer": isStored && pending.length > 0 ? [{ topic: state.topic!, "op-lists": pending }] : [],
  };
}

handle(":db.wip/init-done", ({ state }, { "init-id": id }) =>
  id === state.edit?.wip?.["init-id"]
    ? mergeEffects(endWrite(state, true), {
        "apply-ops": [{ p: [":env-info", ":db"], unset: ":attempt" }],
        dispatch: [event(":rejoin")],
      })
    : undefined,
);

export const exitWriteFailed = event(":notifications/show", {
  kind: ":warn",
  "report?": true,
  message: "Could not write to disk on exit.",
  "text-key": "sync/exit-write-failed",
});

// Neither a slow disk nor one that refuses ends the writing: with a line, rejoining sends the edits past the record.
handle(":db.wip/init-failed", ({ state }, failure) => {
  const { topic } = state;
  const wip = state.edit?.wip;
  const isSlow = Boolean(failure["timeout?"]);
  if (!topic || failure["init-id"] !== wip?.["init-id"])
    return failure.topic
      ? { dispatch: [event(":sync/work-not-stored", { topic: failure.topic })] }
      : undefined;
  if (isSlow && !isChannelConnected(state))
    return { dispatch: [{ event: event(":db.wip/init-failed", failure), "delay-ms": LOOK_AGAIN }] };
  const mayBeStored = isSlow || Boolean(wip["persisted?"]);
  return mergeEffects(endWrite(state, mayBeStored), {
    "apply-ops": setWip({ "outdated?": mayBeStored, "disk-busy?": isSlow }),
    "error-tracker": {
      "error-msg": "wip-init-fail",
      "timeout?": isSlow,
      topic,
      contexts: wip.contexts,
      severity: "warning",
    },
    db: [
      isSlow ? { event: [":db/flush"], then: event(":db.wip/disk-idle", { topic }) } : null,
      mayBeStored ? null : unlockRequest(topic),
    ],
    dispatch: [event(":rejoin")],
  });
});

handle(":db.wip/disk-idle", ({ state }, { topic }) =>
  equal(topic, state.topic) ? { "apply-ops": setWip({ "disk-busy?": false }) } : undefined,
);

handle(":db.wip/edit-missing", ({ state }, { topic }) => {
  const wip = state.edit?.wip;
  // A record that is being written has the edit. Otherwise it is of an earlier visit.
  if (!equal(topic, state.topic) || !wip?.["persisted?"] || wip["init-id"])
    return { dispatch: [event(":sync/work-not-stored", { topic })] };
  return { "apply-ops": setWip({ "outdated?": true }), dispatch: [event(":rejoin")] };
});

handle(":db.wip/release", ({ state }, { topic, "rejoin?": rejoins }) => {
  if (!equal(topic, state.topic) || state.edit?.wip?.["init-id"]) return;
  if (hasUnsentWork(state)) return { dispatch: [event(":rejoin")] };
  return {
    "apply-ops": setWip(noRecord),
    db: [{ event: [":db/clean-wip", { topic }] }, unlockRequest(topic)],
    dispatch: rejoins ? [event(":rejoin")] : [],
  };
});
