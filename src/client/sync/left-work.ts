import type { ServiceMessage } from "@client/core/channels/realtime-channel";
import type { Effects } from "@client/core/loop/effects";
import { type Events, event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isDeskTopic } from "@client/core/records/desk-records";
import { type Topic, topic as topicOf } from "@client/core/routes/topics";
import { isChannelConnected } from "@client/core/state/accessors";
import { workOwner } from "@client/core/state/account";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { LeftWork, UnreadableWork } from "@client/core/storage/database-commands";
import { type Dict, encode, equal, type ValueSet, values } from "@model/data";
import type { Document, DraftId } from "@model/document/paragraph";
import { documentHash } from "@model/operations/applying/document-hash";
import { applyPathOperations } from "@model/operations/applying/path-operations";
import type { PathOperation } from "@model/operations/types";
import { handOverOps, hasUnsentWork, makeOpsEnvelope, pendingLists, wholeOutbox } from "./outbox";
import {
  draftIdOf,
  exitWriteFailed,
  lockEffects,
  noRecord,
  setWip,
  unlockRequest,
  type WipRecord,
  wipRecord,
} from "./stored-work";

// Left work is the outbox of a window that no longer shows its draft. Any window may hand it to the service, any
// number of times: the service knows it by its id.

declare module "@client/core/loop/events" {
  interface Events {
    ":sync/send-left-work": { readonly topic: Topic };
    ":sync/left-work-read": { readonly data?: readonly LeftWork[] };
    /** The edits are in the draft now, or in the copy that is named. Refused ones are kept for support. */
    ":backend/left-work-taken": {
      readonly topic: Topic;
      readonly "work-id": string;
      readonly "draft-id"?: DraftId;
      /** The writer may no longer write there; the words are in this draft of a script of their own. */
      readonly "kept-in"?: DraftId | null;
      readonly "refused?"?: boolean;
    };
    /** The service has no place for the work at present. It stays here and is handed over again. */
    ":backend/left-work-declined": { readonly topic: Topic };
    ":sync/set-aside-uploaded": { readonly work: LeftWork };
    /** The disk has taken what a draft's leaving asked it to keep. */
    ":sync/work-on-disk": { readonly "work-id": string };
    /** The disk refuses work of a draft that was left. */
    ":sync/work-not-stored": { readonly topic: Topic };
  }
}

declare module "@client/core/state/state" {
  interface State {
    /** Of drafts that were left while their edits were still being written; closing the page would stop that. */
    readonly "works-on-way-to-disk"?: Dict<string, RescuedWork>;
    /** Left work that the service has put into its draft since this page started. */
    readonly "works-taken"?: ValueSet<string>;
  }
}

/** The document that the work's edits follow; nothing when it was kept without its draft. */
export function baseOfWork(work: LeftWork): Document | undefined {
  // Safe: with a draft it was written as a record.
  const { draft, "to-base": toBase = [] } = work as Partial<WipRecord>;
  return draft?.document && applyPathOperations(draft.document, toBase);
}

/** With a guest's token the work counts as that guest's. */
export const handOver = (work: LeftWork, guestToken?: string): ServiceMessage => {
  const { topic, outbox, "work-id": id, "copy?": isCopy } = work;
  const base = isCopy ? undefined : baseOfWork(work);
  const flags = {
    ...(isCopy && { "copy?": true }),
    ...(base && { "base-hash": documentHash(base) }),
    ...(guestToken && { "guest-token": guestToken }),
  };
  return [":editor/left-work", { topic, outbox, "work-id": id, ...flags }];
};

export type RescuedWork = LeftWork & { readonly topic: Topic };

/** The outbox alone, small enough for local storage. */
export const rescueOf = (
  { state, now, newId }: Pick<HandlerContext, "state" | "now" | "newId">,
  replacesRecord: boolean,
): RescuedWork => {
  const writes = state.edit?.wip?.contexts || [];
  return {
    topic: state.topic!,
    outbox: wholeOutbox(state) ?? {},
    "persisted-at": new Date(now),
    "work-id": newId(),
    ...workOwner(state["current-account"]),
    "replaces-record?": replacesRecord,
    ...(writes.length > 0 && { "record-since": new Date(Math.min(...writes.map(({ t }) => Number(t)))) }),
  };
};

/**
 * Lets a window send on while the disk doesn't take its record. An older one would bring edits a second time after
 * a crash, so it gives way to an outbox without any but those in flight, which the service knows again.
 */
export function passRecordEffects(context: Pick<HandlerContext, "state" | "now" | "newId">): Effects {
  const { outbox, topic } = context.state;
  const { "in-flight": sent, buffer, "base-id": baseId } = outbox!;
  const inFlight =
    sent ?? (buffer?.length ? makeOpsEnvelope(context.newId(), buffer, baseId!, topic!) : null);
  const left = { "in-flight": inFlight, "base-id": baseId };
  const rescue = rescueOf(context, true);
  return {
    "apply-ops": [
      setAt([":outbox"], { ...outbox, ...left, buffer: sent ? buffer : null }),
      ...setWip(noRecord),
    ],
    "rescued-work/add": { works: [{ ...rescue, outbox: left }] },
    "rescued-work/store": topic!,
    db: [
      // Finds a record of this window only where local storage is full.
      {
        event: [":db/clean-wip", { topic: topic!, "record-since": rescue["record-since"] }],
        then: event(":sync/send-left-work", { topic: topic! }),
      },
      unlockRequest(topic!),
    ],
    dispatch: [event(":rejoin")],
  };
}

/** What keeps the unsent edits of a draft that is being left, and lets go of its lock. */
export function leaveWorkEffects(context: Pick<HandlerContext, "state" | "now" | "newId">): Effects {
  const { state, now } = context;
  const topic = state.topic!;
  const wip = state.edit?.wip;
  const unlock = wip?.lock ? unlockRequest(topic) : null;
  const isUnsent = hasUnsentWork(state);
  if (!isUnsent && !wip?.["keeps-text?"]) return { db: [unlock] };
  const hasRecord = Boolean(wip?.["persisted?"] || wip?.["init-id"]);
  const rescue = rescueOf(context, hasRecord);
  const id = rescue["work-id"];
  const keeping: Effects = {
    "apply-ops": [setAt([":works-on-way-to-disk", id], rescue)],
    db: [
      { event: [":db/flush"], then: event(":sync/work-on-disk", { "work-id": id }) },
      // Also of a lock that was to be given away before: that request is passed over while these edits are on their way.
      unlockRequest(topic),
    ],
  };
  if (wip?.["outdated?"])
    return { "rescued-work/add": { works: [rescue], "hand-over?": true }, db: [unlock] };
  if (hasRecord) {
    const pending = pendingLists(state);
    return { "persist-buffer": pending.length > 0 ? [{ topic, "op-lists": pending }] : [], ...keeping };
  }
  // Support needs no text that the service most likely has.
  const flags = { "work-id": id, ...(!isUnsent && { "uploaded?": true }) };
  const work = { ...wipRecord(state, now, ":editor.events.drafts/exit"), ...flags };
  return mergeEffects(
    { db: [{ event: [":db/leave-wip", work], "on-error": event(":sync/work-not-stored", { topic }) }] },
    keeping,
    { backend: [handOver(work)] },
  );
}

handle(":db.wip/lock-lost", (context, { topic, "edits-missing?": isMissing }) => {
  const { state } = context;
  const { edit } = state;
  const letGo: PathOperation = { p: [":records-in-hand"], unset: draftIdOf(topic) };
  if (!equal(topic, state.topic) || !edit?.wip?.lock) return { "apply-ops": [letGo] };
  // Several windows that open the draft at once, as a browser does after its start, wait for each other. One that has
  // read the stored edits has to go.
  if (!edit["opened?"] && !edit.wip["persisted?"])
    return {
      "apply-ops": [letGo, ...setWip({ lock: ":waiting" })],
      ...lockEffects(topic, event(":drafts/read-wip", { topic })),
    };
  const isStored = edit.wip["persisted?"];
  const lacksEdits = (isMissing || edit.wip["outdated?"]) && hasUnsentWork(state);
  const copy: RescuedWork | undefined =
    lacksEdits && isStored ? { ...rescueOf(context, false), "copy?": true } : undefined;
  return {
    "leave-field": true,
    "rescued-work/add": copy && { works: [copy], "hand-over?": true },
    // The other window sends the stored edits; from here they would come a second time.
    "apply-ops": [...(isStored ? handOverOps : []), ...setWip({ lock: null })],
    "dispatch-after": [event(":transition", { topic: topicOf(":desk") })],
  };
});

handle(":sync/work-on-disk", (_, { "work-id": id }) => ({
  "apply-ops": [{ p: [":works-on-way-to-disk"], unset: id }],
}));

export const worksOnWayToDisk = (state: State): readonly RescuedWork[] =>
  Array.from(values(state["works-on-way-to-disk"]));

handle(":sync/work-not-stored", ({ state }, { topic }) => {
  const works = worksOnWayToDisk(state).filter((work) => equal(work.topic, topic));
  if (works.length === 0) return;
  return {
    "apply-ops": works.map((work) => ({ p: [":works-on-way-to-disk"], unset: work["work-id"] })),
    "rescued-work/add": { works, "hand-over?": true },
    "rescued-work/store": topic,
    dispatch: [exitWriteFailed],
  };
});

handle(":sync/send-left-work", ({ state }, { topic }) =>
  isChannelConnected(state)
    ? {
        db: [{ event: [":db/read-left-wips", { topic }], then: event(":sync/left-work-read", {}) }],
        dispatch: [event(":sharing/send-guest-work")],
      }
    : undefined,
);

/** Keeps work that no draft can take, and gives it to the service, where support can get at it. */
export function setAsideEffects(state: State, work: LeftWork | UnreadableWork): Effects {
  const kept = { ...work, "unreadable?": true };
  return {
    db: [{ event: [":db/leave-wip", kept] }],
    http: [uploadRequest(state, kept)],
  };
}

const uploadRequest = (state: State, work: LeftWork) =>
  ({
    method: ":post",
    uri: "/wips",
    "gives-up?": true,
    params: { wips: [encode(work)], buffers: [], account: state["current-account"]?.id ?? null },
    then: event(":sync/set-aside-uploaded", { work }),
  }) as const;

handle(":sync/left-work-read", ({ state }, { data: records = [] }) => ({
  backend: records.filter((work) => !work["unreadable?"]).map((work) => handOver(work)),
  http: records
    .filter((work) => work["unreadable?"] && !work["uploaded?"])
    .map((work) => uploadRequest(state, work)),
}));

handle(":sync/set-aside-uploaded", (_, { work }) => ({
  db: [{ event: [":db/leave-wip", { ...work, "uploaded?": true }] }],
}));

export const resetNotice = ({ text }: Pick<HandlerContext, "text">, draftId: unknown) =>
  event(":notifications/show", {
    kind: ":error",
    message: text(
      "drafts/reset-wip",
      "Some changes on this device could not be added to the draft. If you miss any, contact support with this reference: %1",
      [draftId],
    ),
  });

/** Without a line the draft would still open as it was before the edits. */
function renewCopy(state: State, { topic, "work-id": id }: Events[":backend/left-work-taken"]): Effects {
  // Who shows the draft keeps a copy on leaving. The same work may be handed over several times.
  if (equal(topic, state.topic) || state["works-taken"]?.has(id)) return {};
  const item = [":drafts", draftIdOf(topic)] as const;
  return {
    "apply-ops": [{ p: [":works-taken"], add: id }],
    dispatch: [event(":remote/fetch", { path: item, remote: item, "force?": true })],
  };
}

function tellOutcome(context: HandlerContext, taken: Events[":backend/left-work-taken"]): Effects {
  const { "draft-id": copy, "kept-in": keptIn } = taken;
  if (copy) return { dispatch: [event(":sharing/words-kept", { "draft-id": copy, "copy?": true })] };
  if (keptIn) return { dispatch: [event(":sharing/words-kept", { "draft-id": keptIn })] };
  if (taken["refused?"]) return { dispatch: [resetNotice(context, taken.topic[1])] };
  return renewCopy(context.state, taken);
}

handle(":backend/left-work-taken", (context, taken) =>
  mergeEffects(
    {
      db: [
        {
          event: [":db/clean-wip", { topic: taken.topic, "work-id": taken["work-id"] }],
          then: isDeskTopic(context.state.topic) ? event(":desk/index-database") : null,
        },
      ],
    },
    tellOutcome(context, taken),
  ),
);

handle(":backend/left-work-declined", ({ text }, { topic }) => ({
  dispatch: [
    event(":notifications/show", {
      "notification-id": `left-work-declined ${topic[1]}`,
      kind: ":warn",
      message: text(
        "drafts/work-declined",
        "The service can't take some unsent changes at present. They stay on this device and will be sent again. Reference ID: %1",
        [topic[1]],
      ),
    }),
  ],
}));
