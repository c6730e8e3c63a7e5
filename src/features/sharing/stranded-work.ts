import { event, handle } from "@client/core/loop/events";
import { hasDraft } from "@client/core/records/script-records";
import type { Topic } from "@client/core/routes/topics";
import { isChannelConnected } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import type { WorkInProgress } from "@client/core/storage/browser-database";
import { decode, setOf, values } from "@model/data";

// Unsent work leaves this device when its draft is opened. A draft that the writer has lost access to in the
// meantime never is, so the desk hands its work over.

declare module "@client/core/loop/events" {
  interface Events {
    /** The desk has just heard from the service which drafts there are. */
    ":sharing/find-stranded-work": null;
    ":sharing/list-stored-work": null;
    ":sharing/stored-work-listed": { readonly data?: readonly unknown[] };
    ":sharing/stranded-work-read": { readonly topic: Topic; readonly data?: WorkInProgress | null };
  }
}

const RETRY_AFTER = 2000;

/** Where a stored text of work has to go; nowhere when no draft will take it. */
export function topicToSend(text: unknown): readonly Topic[] {
  try {
    const work = decode(String(text)) as WorkInProgress;
    return work.topic && !work["uploaded?"] ? [work.topic] : [];
  } catch {
    return []; // it stays where it is, and goes to support with a logout
  }
}

const isLost = (state: State, topic: Topic): boolean =>
  topic[0] === ":drafts" && ![...values(state["scripts/stale"])].some((script) => hasDraft(script, topic[1]));

handle(":sharing/find-stranded-work", () => ({
  "rescued-work/store": ":all",
  db: [{ event: [":db/flush"], then: event(":sharing/list-stored-work") }],
}));

handle(":sharing/list-stored-work", () => ({
  db: [{ event: [":db/list", { store: "wip" }], then: event(":sharing/stored-work-listed", {}) }],
}));

handle(":sharing/stored-work-listed", ({ state }, { data = [] }) => {
  const topics = [...setOf(data.flatMap(topicToSend))].filter((topic) => isLost(state, topic));
  if (topics.length === 0) return undefined;
  if (!isChannelConnected(state))
    return { dispatch: [{ event: event(":desk/fetch", { "force?": true }), "delay-ms": RETRY_AFTER }] };
  return {
    db: topics.map((topic) => ({
      event: [":db/read-wip", { topic }] as const,
      then: event(":sharing/stranded-work-read", { topic }),
    })),
  };
});

handle(":sharing/stranded-work-read", ({ newId }, { topic, data: record }) => {
  const send = event(":sync/send-left-work", { topic });
  if (!record || record["unreadable?"]) return { dispatch: [send] };
  const work = { ...record, topic, "work-id": newId(), "replaces-record?": true };
  return { db: [{ event: [":db/leave-wip", work], then: send }] };
});
