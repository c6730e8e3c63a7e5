import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { type Action, action } from "@client/core/records/mutations";
import { type Topic, topic } from "@client/core/routes/topics";
import { uiSetting } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { equal, getIn, lookup } from "@model/data";
import {
  type Notification,
  type NotificationAction,
  notificationKindIndex,
} from "@model/notifications/kinds";
import { storeOps } from "./loading";
import {
  filterSetting,
  listPath,
  notificationById,
  PAGE_SIZE,
  placeInView,
  shownNotifications,
} from "./state";

type Ids = { readonly "notification-ids": readonly string[] };

declare module "@client/core/loop/events" {
  interface Events {
    ":notifications/toggle-list": { readonly "close?"?: boolean };
    ":notifications/set-filter": { readonly value: ":this" | null };
    ":notifications/show-more": null;
    ":notifications/mark-seen": Ids;
    ":notifications/archive": { readonly ids: readonly string[] };
    ":notifications/archive-read": null;
    ":notifications/toggle-bookmark": { readonly id: string };
    ":notifications/goto-target": { readonly "notification-id": string };
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":notifications/mark-seen": (marked: Ids & { readonly "seen-at": Date }) => object;
    ":notifications/archive": (marked: Ids & { readonly "archived-at": Date }) => object;
    ":notifications/toggle-bookmark": (marked: {
      readonly "notification-id": string;
      readonly "bookmarked-at": Date | null;
    }) => object;
  }
}

handle(":notifications/toggle-list", ({ state }, how) => ({
  "apply-ops": [
    setAt([...listPath, ":open?"], !how?.["close?"] && !state.edit?.["notifications/system"]?.["open?"]),
  ],
}));

handle(":notifications/set-filter", (_, { value }) => ({
  dispatch: [event(":ui/set-value", { setting: filterSetting, value })],
}));

handle(":notifications/show-more", ({ state }) => {
  const limit = state.edit?.["notifications/system"]?.["shown-limit"] ?? PAGE_SIZE;
  return { "apply-ops": [setAt([...listPath, ":shown-limit"], limit + PAGE_SIZE)] };
});

/** All go through one queue, so that a later mark never loses against an earlier one. */
const saving = (state: State, changed: readonly Notification[], sent: Action): Effects | undefined =>
  changed.length > 0
    ? { "apply-ops": storeOps(state, changed), mutate: [{ action: sent, queue: [":notifications"] }] }
    : undefined;

const named = (state: State, ids: readonly string[]) =>
  ids.flatMap((id) => notificationById(state, id) ?? []);
const idsOf = (notifications: readonly Notification[]) => notifications.map(({ id }) => id);

handle(":notifications/mark-seen", ({ state, now }, { "notification-ids": ids }) => {
  const mark = { "seen-at": new Date(now) };
  const unseen = named(state, ids).filter((each) => !each["seen-at"]);
  return saving(
    state,
    unseen.map((each) => ({ ...each, ...mark })),
    action(":notifications/mark-seen", { "notification-ids": idsOf(unseen), ...mark }),
  );
});

handle(":notifications/archive", ({ state, now }, { ids }) => {
  const mark = { "archived-at": new Date(now) };
  const listed = named(state, ids).filter((each) => !each["archived-at"]);
  return saving(
    state,
    listed.map((each) => ({ ...each, ...mark, "bookmarked-at": null })),
    action(":notifications/archive", { "notification-ids": idsOf(listed), ...mark }),
  );
});

handle(":notifications/archive-read", ({ state }) => {
  const place = placeInView(state.topic, state.edit?.draft?.id);
  const shown = shownNotifications(state.notifications, uiSetting(state, filterSetting), place);
  const done = shown.filter((each) => each["seen-at"] && !each["bookmarked-at"]);
  return { dispatch: [event(":notifications/archive", { ids: idsOf(done) })] };
});

handle(":notifications/toggle-bookmark", ({ state, now }, { id }) => {
  const notification = notificationById(state, id);
  if (!notification) return;
  const mark = { "bookmarked-at": notification["bookmarked-at"] ? null : new Date(now) };
  return saving(
    state,
    [{ ...notification, ...mark }],
    action(":notifications/toggle-bookmark", { "notification-id": id, ...mark }),
  );
});

/** Until it is accepted, an invitation lies on the desk. */
const isLetIn = (state: State, { info, "draft-id": draftId = "" }: NotificationAction): boolean =>
  Boolean(
    getIn(state, [":invitations", info["invitation-id"] ?? "", ":accepted-at"]) ||
      lookup(state["draft-infos"], draftId)?.id,
  );

function targetTopic(state: State, about: NotificationAction): Topic | undefined {
  const { "draft-id": draftId, "project-id": projectId, kind, info } = about;
  const { target } = notificationKindIndex[kind];
  if (target === ":account-id") return undefined;
  if (target === ":desk" && !(kind === "invitation-received" && isLetIn(state, about))) return topic(":desk");
  if (!draftId) return topic(":desk", ":projects", projectId);
  return info["review-id"] ? topic(":reviews", info["review-id"], draftId) : topic(":drafts", draftId);
}

/** What leads to the comment or beat, once its draft is there. */
function opening(commentId: string | undefined, beatId: string | undefined): AppEvent | undefined {
  if (commentId) return event(":comments/open", { "comment-id": commentId, "scroll?": true });
  return beatId ? event(":outline/open-item", { id: beatId }) : undefined;
}

function wayTo(state: State, about: NotificationAction): AppEvent | undefined {
  const target = targetTopic(state, about);
  const commentId = about.info["reply-to"] ?? about["comment-id"];
  const then = opening(commentId, about.info["beat-id"]);
  if (!target || !then) return target && event(":transition", { topic: target });
  const isShownHere =
    commentId && state.edit?.["comments-index"]?.["loaded?"] && lookup(state.comments, commentId);
  if (isShownHere || equal(target, state.topic)) return then;
  return event(":transition", { topic: target, dispatch: [event(":drafts/when-loaded", { then })] });
}

handle(":notifications/goto-target", ({ state }, { "notification-id": id }) => {
  const notification = notificationById(state, id);
  const way = notification && wayTo(state, notification.action);
  return {
    dispatch: [
      event(":notifications/mark-seen", { "notification-ids": [id] }),
      ...(way ? [event(":notifications/toggle-list", { "close?": true }), way] : []),
    ],
  };
});
