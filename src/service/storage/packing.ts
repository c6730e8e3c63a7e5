// A typed letter takes some 300 bytes in the log. While its draft rests, it moves into a block, where it takes 50.

import { setTimeout as pause } from "node:timers/promises";
import { othersTurn } from "@service/in-turns";
import { log } from "@service/log";
import { onStart, onStop } from "@service/requests/registry";
import { packChanges } from "./change-block";
import type { Store } from "./store";

const REST_MS = 5 * 60_000;
const ROUND_EVERY_MS = 60_000;
/** Slowly, so that the database's log is seldom begun anew while somebody copies the folder (see `openStore`). */
const PAUSE_MS = 2000;
const MOST_IN_BLOCK = 300;
/** Of the operations. With fewer changes than that a block would save little; they wait for others. */
const SHORTEST_BLOCK = 20_000;
const BYTES_IN_BLOCK = 500_000;

type Options = { readonly restMs?: number; readonly pauseMs?: number; readonly signal?: AbortSignal };

export function openPacking(store: Store, { restMs = REST_MS, pauseMs = PAUSE_MS, signal }: Options = {}) {
  /** The last change of each draft in which nothing is left to do. */
  const done = new Map<string, number>();
  const betweenSteps = () => pause(pauseMs, undefined, { ref: false, ...(signal && { signal }) });

  async function packSome(draftId: string): Promise<boolean> {
    const last = store.changes.last(draftId);
    if (!last || done.get(draftId) === last["change-id"]) return false;
    // A clock that was set back is no reason to wait for long.
    if (Math.abs(Date.now() - last["inserted-at"].getTime()) < restMs) return false;
    const { changes, areAll } = store.changes.loose(draftId, MOST_IN_BLOCK, BYTES_IN_BLOCK);
    const length = changes.reduce((sum, { ops }) => sum + ops.length, 0);
    // It stays so when the rest fails: then the next round goes on with the other drafts.
    done.set(draftId, last["change-id"]);
    if (!areAll && changes.length < MOST_IN_BLOCK && length < SHORTEST_BLOCK) return false;
    const block = await packChanges(changes);
    if (store.isClosed()) return false;
    store.changes.replace(draftId, changes, block);
    done.delete(draftId);
    return true;
  }

  /** One block of each draft after the other, so that a long log keeps no other waiting, until nothing is left. */
  async function round(): Promise<void> {
    for (let isDone = false; !isDone; ) {
      isDone = true;
      for (let draft = store.changes.draftAfter(""); draft; draft = store.changes.draftAfter(draft)) {
        if (await packSome(draft)) {
          isDone = false;
          await betweenSteps();
        } else await othersTurn();
        if (store.isClosed() || signal?.aborted) return;
      }
    }
    while (store.giveRoomBack()) {
      await betweenSteps();
      if (store.isClosed()) return;
    }
  }

  return { round };
}

const stops = new WeakMap<Store, () => Promise<void> | undefined>();

onStart(({ store }) => {
  const stop = new AbortController();
  const packing = openPacking(store, { signal: stop.signal });
  let running: Promise<void> | undefined;
  const timer = setInterval(() => {
    running ??= packing
      .round()
      .catch((error: unknown) => {
        if (!stop.signal.aborted)
          log.error("Old changes could not be packed; the next round tries again", error);
      })
      .finally(() => {
        running = undefined;
      });
  }, ROUND_EVERY_MS).unref();
  stops.set(store, () => {
    clearInterval(timer);
    stop.abort();
    return running;
  });
});

onStop(({ store }) => stops.get(store)?.());
