import { refusalText } from "@client/core/errors/refusal-text";
import type { System } from "@client/core/loop/components";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { isChannelConnected } from "@client/core/state/accessors";
import { applyToState } from "@client/core/state/app-state";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { usesTabStorage } from "./connection";
import { isWindowHidden } from "./database-events";
import { hasUnsentWork } from "./outbox";

/** Covers the window and ends the writing. */
export type Standby = {
  readonly "active?"?: boolean;
  readonly message?: string;
  /** Paragraphs below the message. */
  readonly info?: readonly string[];
  /** Goes away when the connection is back, or the writer goes on without it. */
  readonly "offline?"?: boolean;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly standby?: Standby | null;
    /** An edit after which an acknowledgement has to come, and when the last one before it came. */
    readonly "change-content-checkpoint"?: {
      readonly id: string;
      readonly "acked-at": Date | null;
      readonly "problem-before?"?: boolean;
    } | null;
    /** When more of a long message has last arrived, there or here, or the service has said that it can't store one. */
    readonly "progress-at"?: Date;
    /** When the service has last said that it can't store what this window sends, while that goes on. */
    readonly "not-stored-at"?: Date | null;
    /** `:sync/store-if-slow` is on its way. */
    readonly "delivery-watched?"?: boolean;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Edits don't arrive though the line looks open: stop editing and tell what happened. */
    ":sync-shutdown-and-report": { readonly context?: string; readonly "error-msg"?: string };
    ":sync-checkpoint": { readonly id: string; readonly due: Date };
    /** Soon after that the service cuts the line, and with the next one everything is sent again. */
    ":backend/not-stored": { readonly reason: string };
    /** Takes the notice away once the service has refused nothing for some time. */
    ":sync/not-stored-checked": { readonly last: Date };
    /** Stores the unsent edits when the window has waited for an acknowledgement ever since that time. */
    ":sync/store-if-slow": { readonly since: Date };
  }
}

/** A dead line looks open for up to a minute; what is typed meanwhile must not live in memory only. */
const STORE_AFTER = 2000;
const CHECK_AFTER = 30_000;

const checkpoint = (id: string, due: number) => event(":sync-checkpoint", { id, due: new Date(due) });

/** A page that slept, or was too busy for its timers, hasn't read its messages either. */
const LATE = 5000;

const lastAck = (state: State): Date | null => state.outbox?.["acked-at"] ?? null;

/** Follows each edit of the writer: later somebody looks whether edits still arrive. */
export function watchDelivery(system: System): void {
  const state = system[":app-state"].value;
  const { edit } = state;
  const { window, now, newId } = system.platform;
  const later = (next: AppEvent, delay: number) => window.setTimeout(() => system.dispatch(next), delay);
  if (edit?.["leader?"] === false) system.dispatch(event(":window/typed-in"));
  if (!edit?.["change-content-checkpoint"]) {
    const id = newId();
    applyToState(system, [
      setAt([":edit", ":change-content-checkpoint"], { id, "acked-at": lastAck(state) }),
    ]);
    later(checkpoint(id, now() + CHECK_AFTER), CHECK_AFTER);
  }
  if (!edit?.["delivery-watched?"]) {
    applyToState(system, [setAt([":edit", ":delivery-watched?"], true)]);
    later(event(":sync/store-if-slow", { since: new Date(now()) }), STORE_AFTER);
  }
}

handle(":sync/store-if-slow", ({ state, now }, { since }) => {
  const canStore =
    !usesTabStorage(state) &&
    state["env-info"]?.db?.["db-open?"] !== false &&
    !state.edit?.wip?.["disk-busy?"];
  const isAtRisk = canStore && hasUnsentWork(state) && !state.edit?.wip?.["persisted?"];
  const waitsSince = Math.max(
    Number(state.outbox?.["acked-at"] ?? 0),
    Number(state.edit?.outbox?.["in-flight-since"] ?? 0),
  );
  if (isAtRisk && waitsSince > Number(since)) {
    const again = event(":sync/store-if-slow", { since: new Date(waitsSince) });
    return { dispatch: [{ event: again, "delay-ms": Math.max(0, waitsSince + STORE_AFTER - now) }] };
  }
  const store = event(":db.wip/init", { topic: state.topic!, context: ":editor.events/slow-answer" });
  return { "apply-ops": [{ p: [":edit"], unset: ":delivery-watched?" }], dispatch: isAtRisk ? [store] : [] };
});

handle(":backend/piece-received", ({ now }) => ({
  "apply-ops": [setAt([":edit", ":progress-at"], new Date(now))],
}));

const NOT_STORED = ":backend/not-stored";
/** The service lets a window try again after five seconds, and the line may be slow. */
const STORED_AGAIN_AFTER = 15_000;

handle(":backend/not-stored", ({ state, now, text }, { reason }) => {
  const last = new Date(now);
  const notice = event(":notifications/show", {
    "notification-id": NOT_STORED,
    kind: ":error",
    message: `${refusalText(text, reason)} ${text("sync/not-stored", "What isn't stored yet waits in this window and follows as soon as it can.")}`,
  });
  return {
    "apply-ops": [setAt([":edit", ":progress-at"], last), setAt([":edit", ":not-stored-at"], last)],
    dispatch: [
      // Who has closed it knows.
      ...(state.edit?.["not-stored-at"] ? [] : [notice]),
      { event: event(":sync/not-stored-checked", { last }), "delay-ms": STORED_AGAIN_AFTER },
    ],
  };
});

handle(":sync/not-stored-checked", ({ state }, { last }) =>
  state.edit?.["not-stored-at"] === last
    ? {
        "apply-ops": [setAt([":edit", ":not-stored-at"], null)],
        dispatch: [event(":notifications/dismiss", { "notification-id": NOT_STORED, "force?": true })],
      }
    : undefined,
);

/** A long message on a slow line would start from its beginning after every reconnection. */
export const isGettingThrough = (state: State, since: number): boolean =>
  Number(state.edit?.["progress-at"]) > since;

handle(":sync-checkpoint", ({ state, now }, { id, due }) => {
  const edit = state.edit?.["change-content-checkpoint"];
  if (edit?.id !== id) return;
  const again = (delay: number) => ({ event: checkpoint(id, now + delay), "delay-ms": delay });
  // Edits that cancelled each other wait for no acknowledgement.
  if (!hasUnsentWork(state)) return { "apply-ops": [setAt([":edit", ":change-content-checkpoint"], null)] };
  // Another one than before, not a later one: the clock may have been set back.
  if (!isChannelConnected(state) || lastAck(state) !== edit["acked-at"])
    return {
      "apply-ops": [setAt([":edit", ":change-content-checkpoint"], { id, "acked-at": lastAck(state) })],
      dispatch: [again(CHECK_AFTER)],
    };
  if (isGettingThrough(state, now - CHECK_AFTER)) return { dispatch: [again(CHECK_AFTER)] };
  if (now > Number(due) + LATE) return { dispatch: [again(LATE)] };
  if (edit["problem-before?"]) return { dispatch: [event(":sync-shutdown-and-report")] };
  return {
    connect: true,
    "apply-ops": [setAt([":edit", ":change-content-checkpoint", ":problem-before?"], true)],
    dispatch: [
      { event: event(":reconnect"), "delay-ms": 10_000 },
      { event: event(":reconnect"), "delay-ms": 40_000 },
      again(60_000),
    ],
  };
});

handle(":sync-shutdown-and-report", ({ state, text }, failure = {}) => {
  const { edit, "env-info": info } = state;
  if (edit?.standby?.["active?"]) return;
  const standby: Standby = { message: text("sync/error", "Sync error"), "active?": true };
  return {
    "apply-ops": [setAt([":edit", ":standby"], standby)],
    "error-tracker": {
      "error-msg": failure["error-msg"] ?? "sync-shutdown",
      info: {
        db: info?.db,
        "hidden?": isWindowHidden(state),
        context: failure.context,
        topic: state.topic,
      },
      "wip-state": { "init-id": edit?.wip?.["init-id"], contexts: edit?.wip?.contexts },
      outbox: state.outbox,
      severity: "warning",
    },
    dispatch: hasUnsentWork(state) ? [event(":dev/upload-state", { "force?": true, path: "sync" })] : [],
  };
});
