import type { Effects } from "@client/core/loop/effects";
import type { HandlerContext } from "@client/core/loop/events";
import { event, handle } from "@client/core/loop/events";
import { pageWindowTopParagraphId, windowDimensions } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { pageLineHeight } from "@client/core/views/view-format";
import { displayedIds, linesAbove } from "@client/editing/scrolling/page-window-lines";
import { indexOfId } from "@model/data";
import { orderIds } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { placeInText } from "../index/build-index";
import type { CommentFilter, CommentPlace, SortField } from "../state";
import { commentById, commentsOf, commentsOps, indexEntryOf } from "../state";

type Step = { readonly "unread?"?: boolean };

declare module "@client/core/loop/events" {
  interface Events {
    ":comments/filter": CommentFilter;
    ":comments/toggle-mentioning-me": null;
    ":comments/toggle-resolved": null;
    ":comments/toggle-view-settings": null;
    /** Lists also what a filter or the settings leave out, and what is resolved. */
    ":comments/show-all": null;
    ":comments/change-settings":
      | { readonly field: ":sort-field"; readonly value: SortField }
      | { readonly field: ":hide-deleted-ps?"; readonly value: boolean };
    /** Once the page was scrolled on, previous and next count from what it shows. */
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

handle(":comments/show-all", ({ state }) => ({
  ...filtering(state, { "account-id": null, tag: null, "mentioning-me?": false, "show-resolved?": true }),
  dispatch: state["current-account"]?.settings?.comments?.["hide-deleted-ps?"]
    ? [event(":comments/change-settings", { field: ":hide-deleted-ps?", value: false })]
    : [],
}));

handle(":comments/show-in-list", ({ state }, { "comment-id": commentId, "list-id": id }) => {
  const index = state.edit?.["comments-index"]?.roots.indexOf(commentId) ?? -1;
  return index < 0 ? undefined : { "scroll-to-index": { id, index } };
});

type Rank = readonly [paragraph: number, offset: number, time: number];
type Placed = { readonly id: string; readonly rank: Rank };

const rankOf = (state: State, place: CommentPlace): Rank => [
  indexOfId(orderIds(state), place["paragraph-id"]),
  place.offset,
  place["inserted-at"].getTime(),
];

const compareRanks = (a: Rank, b: Rank): number => a[0] - b[0] || a[1] - b[1] || a[2] - b[2];

/** The listed threads of the script, in the order of the text. */
function placedRoots(state: State): readonly Placed[] {
  return (state.edit?.["comments-index"]?.roots ?? [])
    .flatMap((id) => {
      const root = commentById(state, id);
      const place = root && placeInText(root, indexEntryOf(state, id));
      return place ? [{ id, rank: rankOf(state, place) }] : [];
    })
    .sort((a, b) => compareRanks(a.rank, b.rank));
}

/** Whether a paragraph stands on the screen, as far as the lines tell. */
function isOnScreen(state: State, id: ParagraphId): boolean {
  const ids = displayedIds(state);
  const index = indexOfId(ids, id);
  const top = indexOfId(ids, pageWindowTopParagraphId(state) ?? "");
  // The one above may still reach into the view.
  if (top < 0 || index < top - 1) return top < 0;
  const lines = linesAbove(state, ids, index) - linesAbove(state, ids, top);
  return lines * pageLineHeight(state) <= (windowDimensions(state)?.[1] ?? Number.POSITIVE_INFINITY);
}

handle(":comments/calculate-idx", ({ state }) => {
  const { "last-place": last, "open-comment-id": openId } = commentsOf(state);
  return last && !openId && !isOnScreen(state, last["paragraph-id"])
    ? { "apply-ops": commentsOps({ "last-place": null }) }
    : undefined;
});

const stepping =
  (dir: ":backward" | ":forward") =>
  (_: HandlerContext, step: Step): Effects => ({
    "dispatch-after": [event(":comments/calculate-idx"), event(":comments/move", { ...step, dir })],
  });

handle(":comments/prev", stepping(":backward"));
handle(":comments/next", stepping(":forward"));

handle(":comments/move", ({ state }, { dir, "unread?": onlyUnread }) => {
  const isUnread = ({ id }: Placed) =>
    commentById(state, id)?.unread || indexEntryOf(state, id)?.["unread-replies"];
  const roots = placedRoots(state).filter((root) => !onlyUnread || isUnread(root));
  const { "last-place": last } = commentsOf(state);
  const isScrolled = Boolean(state.edit?.["page/window"]?.["scroll-top"]);
  const top: Rank = [
    isScrolled ? indexOfId(orderIds(state), pageWindowTopParagraphId(state) ?? "") : 0,
    -1,
    0,
  ];
  const from = last ? rankOf(state, last) : top;
  const target =
    dir === ":backward"
      ? (roots.findLast(({ rank }) => compareRanks(rank, from) < 0) ?? roots.at(-1))
      : (roots.find(({ rank }) => compareRanks(rank, from) > 0) ?? roots[0]);
  return target && { dispatch: [event(":comments/open", { "comment-id": target.id, "scroll?": true })] };
});
