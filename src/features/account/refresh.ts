import { event, handle } from "@client/core/loop/events";
import type { PathValues } from "@client/core/records/remote-data";
import type { Account } from "@client/core/state/account";
import { setAt } from "@client/core/state/set-at";

declare module "@client/core/loop/events" {
  interface Events {
    /** Follows the start of the client with somebody signed in. */
    ":signed-in-start": null;
    ":account/refreshed": {
      /** The account as it was when the service was asked. */
      readonly before: Account;
      readonly then?: AppEvent;
      readonly reply?: PathValues;
    };
  }
}

handle(":desk/refresh-current-account", ({ state }, payload) => {
  const before = state["current-account"];
  if (!before) return;
  return {
    http: {
      method: ":post",
      uri: "/data",
      params: { query: [":current-account"], topic: state.topic ?? null },
      then: event(":account/refreshed", { ...payload, before }),
    },
  };
});

handle(":account/refreshed", ({ state }, { before, then, reply }) => {
  // A setting, a confirmation or a login that came meanwhile is newer than this answer.
  const isNewest = reply && state["current-account"] === before;
  return {
    "dispatch-after": [
      ...(isNewest ? [event(":remote/loaded", { "pushed-updates": reply, "no-cache?": true })] : []),
      ...(then ? [then] : []),
    ],
  };
});

handle(":initial-account/refreshed", ({ state }) => {
  const account = state["current-account"];
  // Another window may have taken the account further than this one knew at its start.
  const isAsking = state.topic?.[0] === ":welcome" && state.topic[1] == null && account?.["confirmed-at"];
  return { identify: account ?? null, "dispatch-after": isAsking ? [event(":welcome/next-stage")] : [] };
});

// A link may have asked to go on after a login that isn't needed.
handle(":signed-in-start", ({ state }) => {
  const href = state["continue-at"];
  if (!href) return;
  return { "apply-ops": [setAt([":continue-at"], null)], "open-url": { href, "same-window?": true } };
});
