import type { DraftId } from "@model/document/paragraph";
import { withEntry } from "../channels/backend-request";
import { component, kept } from "../loop/components";
import { effect } from "../loop/effects";
import type { AppEvent } from "../loop/events";
import { topic } from "../routes/topics";
import type { RunDatabaseCommand } from "./browser-database";

/**
 * Of all windows that show a draft, only the one that holds its lock stores work in progress. A newcomer sends
 * "force-desk" through the channel between windows, takes the lock and reads what is stored once it has it. The
 * other window goes to the desk and releases the lock when its last edit is on disk.
 */
interface DraftLocks {
  /**
   * Calls `held` when this window has the lock, `busy` again and again before that while another one keeps it, and
   * `lost` when another one took it by force.
   */
  take(draftId: DraftId, held: () => void, lost?: () => void, busy?: (tries: number) => void): void;
  release(draftId: DraftId): void;
  /** Without them nobody can tell whether another window shows a draft. */
  readonly areExclusive: boolean;
}

declare module "../loop/components" {
  interface Components {
    readonly ":draft-locks": DraftLocks;
  }
}

declare module "../loop/effects" {
  interface Effects {
    readonly "draft-lock/take"?: {
      readonly "draft-id": DraftId;
      readonly then: AppEvent;
      /** Gets `edits-missing?` when the other window may have found the record without the last edits. */
      readonly "on-lost"?: AppEvent;
      /** Comes again and again, and counts itself in `tries`. */
      readonly "on-busy"?: AppEvent;
      /** Where the browser offers no locks, the draft counts as busy. */
      readonly "exclusive?"?: boolean;
    };
    readonly "draft-lock/release"?: { readonly "draft-id": DraftId };
  }
}

/**
 * A window that sleeps in the background can't answer; its work is on disk by then. One that only waits for the disk
 * lets go by itself, and taken by force its last edits would be missing in what the newcomer reads.
 */
const PATIENCE = 5000;
const STEPS_OF_PATIENCE = 10;
/** A window that only looks for stored work lets go before this. */
const BRIEFLY = 400;

const nameOf = (draftId: DraftId) => `draft/${draftId}`;

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** `diskAnswers` comes once the disk has done what any window had asked of it. */
export function openDraftLocks(
  locks: LockManager | undefined,
  diskAnswers: () => Promise<void>,
  patience = PATIENCE,
): DraftLocks {
  const releases = new Map<DraftId, () => void>();
  const holding = new Set<DraftId>();

  const release = (draftId: DraftId) => {
    holding.delete(draftId);
    releases.get(draftId)?.();
    releases.delete(draftId);
  };

  return {
    areExclusive: Boolean(locks),
    release,
    take(draftId, held, lost, busy) {
      // Browsers offer no locks to pages that came over plain HTTP from another machine.
      if (!locks || holding.has(draftId)) {
        held();
        return;
      }
      release(draftId);
      let isGivenUp = false;
      let isHeld = false;
      const waiting = new AbortController();
      const giveUp = () => {
        isGivenUp = true;
        waiting.abort();
      };
      releases.set(draftId, giveUp);

      const request = (options: LockOptions) =>
        locks.request(nameOf(draftId), options, () => {
          if (isGivenUp) return;
          isHeld = true;
          holding.add(draftId);
          return new Promise<void>((end) => {
            releases.set(draftId, end);
            held();
          });
        });
      const loseThePatience = async () => {
        const step = patience / STEPS_OF_PATIENCE;
        // In steps, since a machine that was asleep or busy has held up the other window as well.
        for (let steps = 0; steps < STEPS_OF_PATIENCE; steps++) {
          await pause(step);
          if (isHeld || isGivenUp) return;
          const asked = Date.now();
          await diskAnswers();
          if (Date.now() - asked > step) steps = 0;
        }
        waiting.abort();
      };
      void loseThePatience();
      // On a busy machine a lock that nobody holds may take longer as well.
      const watch = async (tries: number): Promise<void> => {
        const { held: all = [] } = isHeld || isGivenUp ? {} : await locks.query();
        if (isHeld || isGivenUp) return;
        if (all.some(({ name }) => name === nameOf(draftId))) busy?.(tries);
        setTimeout(watch, BRIEFLY, tries + 1);
      };
      if (busy) setTimeout(watch, BRIEFLY, 1);
      request({ signal: waiting.signal })
        .catch(() => {
          // Refused, stolen or out of patience; only the last asks for more.
          if (!isHeld && !isGivenUp) return request({ steal: true });
          throw new Error("draft-lock--lost");
        })
        .catch(() => {
          if (!isHeld) return;
          releases.delete(draftId);
          holding.delete(draftId);
          lost?.();
        });
    },
  };
}

/** A reading command waits for every write before it, also for those of other windows. */
export const diskAnswerer = (database: RunDatabaseCommand) => () =>
  new Promise<void>((resolve) => database([":db/work-topics"], () => resolve(), resolve));

component(":draft-locks", {
  uses: [":indexed-db"],
  start: (parts, { window }) => openDraftLocks(window.navigator.locks, diskAnswerer(parts[":indexed-db"])),
  resume: kept,
});

effect("draft-lock/take", (value, system) => {
  const { "on-lost": lost, "on-busy": busy } = value;
  const locks = system[":draft-locks"];
  if (value["exclusive?"] && !locks.areExclusive) {
    if (busy) system.dispatch(busy);
    return;
  }
  locks.take(
    value["draft-id"],
    () => system.dispatch(value.then),
    () => {
      const isMissing = system[":editor.system/persist-buffer"].giveUp(topic(":drafts", value["draft-id"]));
      if (lost) system.dispatch(isMissing ? withEntry(lost, ":edits-missing?", true) : lost);
    },
    (tries) => busy && system.dispatch(withEntry(busy, ":tries", tries)),
  );
});
effect("draft-lock/release", (value, system) => system[":draft-locks"].release(value["draft-id"]));
