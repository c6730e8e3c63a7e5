import { whenLineIsBack } from "@client/core/channels/line-back";
import { event, handle } from "@client/core/loop/events";
import type { PathValues } from "@client/core/records/remote-data";
import { type Account, signedInAccount } from "@client/core/state/account";
import type { SettingsChange } from "@client/core/state/account-settings";
import { setAt } from "@client/core/state/set-at";
import { changedKeys, type Dict, dict, entries, equal, getIn, isMap, setIn } from "@model/data";
import { putAny, removeAny } from "@model/data/maps";

declare module "@client/core/loop/events" {
  interface Events {
    /** Follows the start of the client with somebody signed in. */
    ":signed-in-start": null;
    ":account/refreshed": {
      /** The account as it was when the service was asked, and what the service might not know of it yet. */
      readonly before: Account;
      readonly unsaved: readonly SettingsChange[];
      readonly then?: AppEvent;
      readonly reply?: PathValues;
    };
  }
}

handle(":desk/refresh-current-account", ({ state }, payload) => {
  const before = signedInAccount(state);
  if (!before) return;
  const unsaved = (state["unsaved-settings"] ?? []).map(({ p, v }) => ({ p, v }));
  return {
    http: {
      method: ":post",
      uri: "/data",
      params: { query: [":current-account"], topic: state.topic ?? null },
      then: event(":account/refreshed", { ...payload, before, unsaved }),
    },
  };
});

whenLineIsBack(() => [event(":desk/refresh-current-account")]);

/** The received value with what has changed here since it was asked for. */
function withChanges(received: unknown, before: unknown, now: unknown): unknown {
  if (now === before) return received;
  if (!isMap(received) || !isMap(before) || !isMap(now)) return now;
  // Safe: both are maps.
  return changedKeys(before as Dict<string, unknown>, now as Dict<string, unknown>).reduce(
    (merged: unknown, key) => {
      const path = [key];
      const value = withChanges(getIn(received, path), getIn(before, path), getIn(now, path));
      return value === undefined ? removeAny(merged, key) : putAny(merged, key, value);
    },
    received,
  );
}

handle(":account/refreshed", ({ state }, { before, unsaved, then, reply }) => {
  const now = signedInAccount(state);
  const received = [...entries(reply)].find(([path]) => equal(path, [":current-account"]))?.[1];
  if (!now || !isMap(received)) return { dispatch: then ? [then] : [] };
  const isSame = Object.entries(now).every(
    ([key, value]) => key === "settings" || before[key as keyof Account] === value,
  );
  // A confirmation or a login that came meanwhile is newer than this answer.
  if (!isSame) return { dispatch: [event(":desk/refresh-current-account", then ? { then } : {})] };
  // Those that the last page has left are saved only after this was asked, and stood in the account already.
  const known = [...unsaved, ...(state["unsaved-settings"] ?? [])].reduce(
    (settings, { p, v }) => setIn(settings, p, v ?? null),
    getIn(received, [":settings"]),
  );
  const settings = withChanges(known, before.settings, now.settings);
  const account = putAny(received, ":settings", settings);
  return {
    "dispatch-after": [
      event(":remote/loaded", {
        "pushed-updates": dict([[[":current-account"], account]]),
        "no-cache?": true,
      }),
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
  const isForApp = new URL(href).pathname === "/auth/open-app" && state["current-account"]?.["confirmed-at"];
  return {
    "apply-ops": [setAt([":continue-at"], null)],
    ...(isForApp
      ? { dispatch: [event(":hand-over-to-app")] }
      : { "open-url": { href, "same-window?": true } }),
  };
});
