import type { Effects } from "@client/core/loop/effects";
import type { HandlerContext } from "@client/core/loop/events";
import { event, handle } from "@client/core/loop/events";
import { pageWindowTopParagraphId } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { indexOfId } from "@model/data";
import { orderIds } from "@model/document/paragraph";
import type { CommentFilter, SortField } from "../state";
import { commentById, commentsOf, commentsOps, indexEntryOf } from "../state";

type Step = { readonly "unread?"?: boolean };

declare module "@client/core/loop/events" {
  interface Events {
    ":comments/filter": CommentFilter;
    ":comments/toggle-mentioning-me": null;
    ":comments/toggle-resolved": null;
    ":comments/toggle-view-settings": null;
    ":comments/change-settings":
      | { readonly field: ":sort-field"; readonly value: SortField }
      | { readonly field: ":hide-deleted-ps?"; readonly value: boolean };
    /** Previous and next count from what the page shows now. */
    ":comments/calculate-idx": null;
    ":comments/show-in-list": { readonly "comment-id": string; readonly "list-id": string };
    ":comments/prev": Step;
    ":comments/next": Step;
    ":comments/move": Step & { readonly dir: ":backward" | ":forward" };
  }
}

const filtering = (state: State, changes: CommentFilter): Effects => ({
  "apply-ops": commentsOps({ filter: { ...commentsOf(state).filter, ...changes } }),
  "dispatch-after": [event(":comments/reindex")],
});

const flipping =
  (key: "mentioning-me?" | "show-resolved?" | "open?") =>
  ({ state }: HandlerContext) =>
    filtering(state, { [key]: !commentsOf(state).filter?.[key] });

handle(":comments/filter", ({ state }, changes) => filtering(state, changes));
handle(":comments/toggle-mentioning-me", flipping("mentioning-me?"));
handle(":comments/toggle-resolved", flipping("show-resolved?"));
handle(":comments/toggle-view-settings", flipping("open?"));

handle(":comments/change-settings", (_, { field, value }) => ({
  "dispatch-after": [
    event(":settings/set", { p: [":comments", field], v: value }),
    event(":comments/reindex"),
  ],
}));

handle(":comments/show-in-list", ({ state }, { "comment-id": commentId, "list-id": id }) => {
  const index = state.edit?.["comments-index"]?.roots.indexOf(commentId) ?? -1;
  return index < 0 ? undefined : { "scroll-to-index": { id, index } };
});

type Placed = { readonly id: string; readonly place: number };

/** The listed threads of the script, in the order of the text. */
function rootOrder(state: State): readonly Placed[] {
  const placeOf = (id: string) =>
    indexOfId(orderIds(state), indexEntryOf(state, id)?.["present-paragraph-ids"][0] ?? "");
  return (state.edit?.["comments-index"]?.roots ?? [])
    .map((id) => ({ id, place: placeOf(id) }))
    .filter(({ place }) => place >= 0)
    .sort((a, b) => a.place - b.place);
}

/** Between the last thread above the page's window and the next one. */
function indexAtTop(state: State, roots: readonly Placed[]): number {
  const top = indexOfId(orderIds(state), pageWindowTopParagraphId(state) ?? "");
  return roots.findLastIndex(({ place }) => place < top) + 0.5;
}

handle(":comments/calculate-idx", ({ state }) => ({
  "apply-ops": commentsOps({ "current-index": indexAtTop(state, rootOrder(state)) }),
}));

handle(":comments/prev", (_, step) => ({
  dispatch: [event(":comments/move", { ...step, dir: ":backward" })],
}));
handle(":comments/next", (_, step) => ({
  dispatch: [event(":comments/move", { ...step, dir: ":forward" })],
}));

handle(":comments/move", ({ state }, { dir, "unread?": onlyUnread }) => {
  const isUnread = ({ id }: Placed) =>
    commentById(state, id)?.unread || indexEntryOf(state, id)?.["unread-replies"];
  const roots = onlyUnread ? rootOrder(state).filter(isUnread) : rootOrder(state);
  const { "open-comment-id": openId, "current-index": current } = commentsOf(state);
  const open = roots.findIndex(({ id }) => id === openId);
  const from = open >= 0 ? open : onlyUnread || current === undefined ? indexAtTop(state, roots) : current;
  const next = dir === ":backward" ? Math.ceil(from) - 1 : Math.floor(from) + 1;
  const target = roots.at(next % roots.length);
  if (!target) return;
  return {
    "apply-ops": commentsOps({ "current-index": next }),
    dispatch: [event(":comments/open", { "comment-id": target.id, "scroll?": true })],
  };
});
