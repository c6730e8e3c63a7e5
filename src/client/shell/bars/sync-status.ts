import { type Answer, query, question } from "@client/core/views/queries";
import type { Reference } from "@client/core/views/references";
import type { Outbox, OutboxStatus } from "@client/sync/outbox";
import { isEmptyMap } from "@model/data";
import { isSnapshotTopic } from "../frame-queries";

export type SyncStatus = ":offline" | ":historic" | ":ok" | ":pending" | ":inflight";

export type SyncFacts = {
  readonly isConnected: boolean | undefined;
  readonly isSnapshot: boolean;
  readonly outbox: Outbox | undefined;
  readonly status: OutboxStatus | undefined;
  /** Edits that wait for their record to be written. */
  readonly pending: readonly unknown[] | null | undefined;
  /** Titles, headers and other texts of records are on their way. */
  readonly isSaving: boolean;
};

declare module "@client/core/views/queries" {
  interface Queries {
    ":sync-status/facts": () => SyncFacts;
  }
}

query(":sync-status/facts", () => ({
  inputs: [
    question(":connected?"),
    question(":topic"),
    question(":outbox"),
    question(":outbox-status"),
    question(":drafts/pending-opss"),
    question(":mutation-queues"),
  ],
  derive: (
    isConnected: Answer<":connected?">,
    topic: Answer<":topic">,
    outbox: Answer<":outbox">,
    status: Answer<":outbox-status">,
    pending: Answer<":drafts/pending-opss">,
    queues: Answer<":mutation-queues">,
  ) => ({
    isConnected,
    isSnapshot: isSnapshotTopic(topic),
    outbox,
    status,
    pending,
    isSaving: !isEmptyMap(queues),
  }),
}));

/** After so long without a word from the service, sending shows as slow. */
const PATIENCE_MS = 10_000;

export function syncStatus(
  { isConnected, isSnapshot, outbox, status, pending, isSaving }: SyncFacts,
  now: number,
): SyncStatus {
  // Before the first answer there is nothing to tell.
  if (isConnected === undefined) return ":historic";
  if (!isConnected) return ":offline";
  if (isSnapshot) return ":historic";
  if (!outbox?.["in-flight"])
    return outbox?.buffer?.length || pending?.length || isSaving ? ":pending" : ":ok";
  const lastSign = Math.max(Number(status?.["in-flight-since"] ?? 0), Number(status?.["last-acked-at"] ?? 0));
  return now - lastSign < PATIENCE_MS ? ":pending" : ":inflight";
}

/** Longer than the gap between two letters. */
const SETTLE_MS = 600;
const TICK_MS = 1000;

/**
 * Tells each new status until the returned function is called. Every letter is sent and acknowledged by itself, so
 * "saved" waits for a pause: while somebody types, nothing is told and nothing is drawn.
 */
export function watchSyncStatus(facts: Reference<SyncFacts>, tell: (status: SyncStatus) => void): () => void {
  let told: SyncStatus | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isSettling = false;
  const look = (hasSettled: boolean) => {
    const status = syncStatus(facts.get(), Date.now());
    const waits = status === ":ok" && told === ":pending" && !hasSettled;
    // A co-writer's letters change the outbox too, and must not prolong the wait.
    if (waits && isSettling) return;
    isSettling = waits;
    clearTimeout(timer);
    if (waits || status === ":pending") timer = setTimeout(look, waits ? SETTLE_MS : TICK_MS, true);
    if (waits || status === told) return;
    told = status;
    tell(status);
  };
  look(true);
  const unwatch = facts.watch(() => look(false));
  return () => {
    unwatch();
    clearTimeout(timer);
  };
}
