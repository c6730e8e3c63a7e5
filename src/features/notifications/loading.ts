// How the account's notifications reach the state: by a fetch after every connect, and by pushes in between.

import { component } from "@client/core/loop/components";
import { event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { isChannelConnected } from "@client/core/state/accessors";
import { isGuest, signedInAccount } from "@client/core/state/account";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { question } from "@client/core/views/queries";
import { dictById, setOf } from "@model/data";
import type { Notification } from "@model/notifications/kinds";
import type { PathOperation } from "@model/operations/types";
import { notificationById } from "./state";

type Marks = Omit<Notification, "action">;

declare module "@client/core/loop/events" {
  interface Events {
    ":notifications/follow-connection": null;
    ":notifications/fetch-current": null;
    ":notifications/fetched": null;
    ":notifications/fetch-failed": null;
    ":notifications/from-cache": null;
    ":notifications/notify": { readonly notification: Notification };
    /** One of the account's windows has seen, bookmarked or archived these. */
    ":notifications/marked": { readonly marks: readonly Marks[] };
  }
}

declare module "@client/core/loop/components" {
  interface Components {
    readonly ":notifications/follower": null;
  }
}

const path = [":notifications/current"] as const;
const FAILURE_NOTICE = ":notifications/error-not-loaded";
const follow = event(":notifications/follow-connection");

afterChangesOf(
  [
    [":env-info", ":channel", ":connected?"],
    [":current-account", ":id"],
  ],
  follow,
);

// This code comes late, when the line may have been there for a while.
component(":notifications/follower", {
  uses: [":main-events"],
  start(parts) {
    parts[":main-events"].put(follow);
    return null;
  },
});

handle(":notifications/follow-connection", ({ state }) => {
  const account = state["current-account"];
  if (!account?.id || !(account["confirmed-at"] || isGuest(account))) return;
  const before = state["notifications/followed"];
  const followed = isChannelConnected(state) && account.id;
  if (followed === before) return;
  const isFirst = before === undefined || before === null;
  return {
    "apply-ops": [setAt([":notifications/followed"], followed)],
    "cache/load": isFirst && !followed ? [{ path, then: event(":notifications/from-cache") }] : [],
    dispatch: [...(followed ? [event(":notifications/fetch-current")] : [])],
  };
});

handle(":notifications/from-cache", ({ state }) => {
  const cached = state["notifications/current"]?.notifications;
  return cached && !state.notifications
    ? { "apply-ops": [setAt([":notifications"], dictById(cached))] }
    : undefined;
});

handle(":notifications/fetch-current", ({ state }) => {
  if (!isChannelConnected(state)) return;
  const fetch = event(":remote/fetch", {
    path,
    remote: question(":notifications/current"),
    "force?": true,
    then: event(":notifications/fetched"),
    "on-error": event(":notifications/fetch-failed"),
  });
  return { "apply-ops": [setAt([":notifications/fresh"], setOf())], dispatch: [fetch] };
});

handle(":notifications/fetched", ({ state }) => {
  const fetched = state["notifications/current"]?.notifications;
  // The answer may come after a logout.
  if (!fetched || !signedInAccount(state)) return;
  const newer = [...(state["notifications/fresh"] ?? [])].flatMap((id) => notificationById(state, id) ?? []);
  return {
    "apply-ops": [setAt([":notifications"], dictById([...fetched, ...newer]))],
    dispatch: [
      event(":notifications/dismiss", { "notification-id": FAILURE_NOTICE, "force?": true }),
      event(":notifications/resume-mute"),
    ],
  };
});

handle(":notifications/fetch-failed", ({ state, text }) => {
  if (!isChannelConnected(state) || !signedInAccount(state)) return;
  const message = text(
    "notifications/error-not-loaded",
    "Your notifications could not be loaded. Please reload the app to retry.",
  );
  return {
    dispatch: [event(":notifications/show", { "notification-id": FAILURE_NOTICE, kind: ":error", message })],
  };
});

/** Puts records into the state, where a fetch that is on its way won't undo them. */
export function storeOps(state: State, changed: readonly Notification[]): readonly PathOperation[] {
  const fresh = (state["notifications/fresh"] ?? setOf<string>()).with(changed.map(({ id }) => id));
  return [
    ...changed.map((each) => setAt([":notifications", each.id], each)),
    setAt([":notifications/fresh"], fresh),
  ];
}

handle(":notifications/notify", ({ state }, { notification }) => {
  const chatId = state.edit?.chat?.["chat-id"];
  // Its messages are read as they come.
  if (chatId && notification.action.info["reply-to"] === chatId) return;
  return { "apply-ops": storeOps(state, [notification]) };
});

handle(":notifications/marked", ({ state }, { marks }) => {
  const changed = marks.flatMap((each) => {
    const known = notificationById(state, each.id);
    return known ? [{ ...known, ...each }] : [];
  });
  return { "apply-ops": storeOps(state, changed) };
});
