import type { Outbox, OutboxStatus } from "../../sync/outbox";

export type SyncStatus = ":offline" | ":historic" | ":ok" | ":pending" | ":inflight";

export type SyncFacts = {
  readonly isConnected: boolean | undefined;
  readonly isSnapshot: boolean;
  readonly outbox: Outbox | undefined;
  readonly status: OutboxStatus | undefined;
  /** Edits that wait for their record to be written. */
  readonly pending: readonly unknown[] | null | undefined;
};

/** After so long without a word from the service, sending shows as slow. */
const PATIENCE_MS = 10_000;

export function syncStatus(
  { isConnected, isSnapshot, outbox, status, pending }: SyncFacts,
  now: number,
): SyncStatus {
  if (!isConnected) return ":offline";
  if (isSnapshot) return ":historic";
  if (!outbox?.["in-flight"]) return outbox?.buffer?.length || pending?.length ? ":pending" : ":ok";
  const lastSign = Math.max(Number(status?.["in-flight-since"] ?? 0), Number(status?.["last-acked-at"] ?? 0));
  return now - lastSign < PATIENCE_MS ? ":pending" : ":inflight";
}
