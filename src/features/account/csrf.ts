/*
 * Renews the CSRF token and holds back the work that depends on it. Each `:login/hello` either
 * joins the waiting list, is resumed at once, or is turned down; at most one fetch runs at a time.
 * A received token resumes everything waiting, while a failure or a reset dispatches the
 * `on-error` events instead. The list, the fetching flag and the attempt count live in the session
 * and have to change together.
 */
import type { HttpRequest } from "@client/core/channels/backend-request";
import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { followState } from "@client/core/loop/state-followers";
import { isChannelConnected } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { dict, getIn, size } from "@model/data";
import { serviceFacts } from "@model/product/service-facts";

type Renewal = {
  readonly redo?: HttpRequest;
  readonly "on-error"?: AppEvent;
  readonly then?: AppEvent;
  /** The token that was refused. */
  readonly "csrf-token"?: string | null;
};

declare module "@client/core/loop/events" {
  interface Events {
    /** Fetches a new CSRF token, then sends `redo` again and dispatches `then`. */
    ":login/hello": Renewal;
    ":login/csrf-token-received": { readonly reply?: unknown };
    ":login/csrf-token-failed": null;
    ":session/reset-csrf": { readonly attempts: number };
  }
}

declare module "@client/core/state/state" {
  interface Session {
    readonly "csrf-fetching?"?: boolean;
    /** Renewals since the last one that worked. */
    readonly "csrf-attempts"?: number;
    readonly "csrf-fetched-at"?: number;
    readonly "csrf-waiting"?: readonly Renewal[];
  }
}

const FRESH_MS = 5000;
/**
 * The comparison is strict: counts 0 to 256 still fetch, so 257 fetches in a row may fail before
 * the next renewal triggers the reset.
 */
const MOST_ATTEMPTS = 256;

const waitingOf = (state: State) => state.session?.["csrf-waiting"] ?? [];
const failuresOf = (renewals: readonly Renewal[]) =>
  renewals.flatMap((renewal) => (renewal["on-error"] ? [renewal["on-error"]] : []));

const resume = (renewals: readonly Renewal[]): Effects => ({
  http: renewals.flatMap(({ redo }) => redo ?? []),
  dispatch: renewals.flatMap(({ then }) => (then ? [then] : [])),
});

/**
 * Handlers that apply this still read the waiting list from the state they were given, so clearing
 * it here loses nothing.
 */
const idle = [setAt([":session", ":csrf-fetching?"], false), setAt([":session", ":csrf-waiting"], [])];

handle(":login/hello", ({ state, now }, renewal = {}) => {
  const { session = {} } = state;
  const wait = setAt([":session", ":csrf-waiting"], [...waitingOf(state), renewal]);
  // The running fetch will settle this renewal too, so it only queues.
  if (session["csrf-fetching?"]) return { "apply-ops": [wait] };

  const attempts = session["csrf-attempts"] ?? 0;
  // The renewal is queued first and the reset dispatched after, so that its own `on-error` is
  // among those the reset reports.
  if (attempts > MOST_ATTEMPTS)
    return { "apply-ops": [wait], "dispatch-after": [event(":session/reset-csrf", { attempts })] };

  // Null and undefined differ here: null means a request went out without a token, undefined that
  // none was refused. If "a" was refused and the state now holds "b", the request is simply sent
  // again without a fetch.
  const refused = renewal["csrf-token"];
  if (refused !== undefined && state["csrf-token"] && refused !== state["csrf-token"])
    return resume([renewal]);
  // When the newest token is refused at once, another one won't do better.
  const isFresh = (session["csrf-fetched-at"] ?? Number.NEGATIVE_INFINITY) > now - FRESH_MS;
  // With a token fetched at 10000, this holds at 14999 but no longer at 15000. A plain hello, with
  // neither a request nor a refused token, still fetches.
  if (isFresh && (renewal.redo || refused !== undefined)) return { dispatch: failuresOf([renewal]) };

  return {
    "apply-ops": [
      wait,
      setAt([":session", ":csrf-attempts"], attempts + 1),
      setAt([":session", ":csrf-fetching?"], true),
    ],
    http: {
      uri: "/hello",
      then: event(":login/csrf-token-received"),
      "on-error": event(":login/csrf-token-failed"),
    },
  };
});

handle(":login/csrf-token-received", ({ state, now }, { reply }) => {
  const token = getIn(reply, [":csrf-token"]);
  const facts = getIn(reply, [":facts"]);
  // The list and the flag are left alone here, because the failure handler needs the waiting
  // renewals and clears both.
  if (typeof token !== "string") return { "dispatch-after": [event(":login/csrf-token-failed")] };
  return {
    "apply-ops": [
      ...idle,
      setAt([":csrf-token"], token),
      setAt([":extra-data"], { ...serviceFacts(state["extra-data"]), ...serviceFacts(facts) }),
      setAt([":session", ":csrf-fetched-at"], now),
      setAt([":session", ":csrf-attempts"], 0),
    ],
    "csrf-token": token,
    // The pages of our own apps don't come from the service and bring no token with them.
    ...(state["env-info"]?.["app?"] && { storage: { items: dict([["csrf-token", token]]) } }),
    ...resume(waitingOf(state)),
  };
});

// A window of our own apps that has started without a line doesn't know yet what the service can do.
followState((before, now) =>
  !isChannelConnected(before) && isChannelConnected(now) && size(serviceFacts(now["extra-data"])) === 0
    ? [event(":login/hello")]
    : [],
);

// The attempt count is kept, which is how repeated failures add up to the limit. Held requests are
// dropped, not sent.
handle(":login/csrf-token-failed", ({ state }) => ({
  "apply-ops": idle,
  dispatch: failuresOf(waitingOf(state)),
}));

// Unlike a plain failure, this puts the count back to 0, so later renewals can fetch again.
handle(":session/reset-csrf", ({ state }, { attempts }) => ({
  "apply-ops": [...idle, setAt([":session", ":csrf-attempts"], 0)],
  "error-tracker": { "error-msg": "csrf--reset", severity: "warning", attempts },
  dispatch: failuresOf(waitingOf(state)),
}));
