// How the service's comments reach the state: by a fetch after every join, and by pushes in between.

import { event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { onTopic } from "@client/core/routes/topics";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import type { CommentNews, CommentRecord } from "@model/comments/records";
import { isGoneComment } from "@model/comments/records";
import type { Dict } from "@model/data";
import { dict, dictById, getIn, has, lookup, put, putAll, remove, values } from "@model/data";
import type { PathOperation } from "@model/operations/types";
import { chatOps } from "./chat/state";
import { commentsOf, commentsOps } from "./state";

type CommentsPlace = { readonly "draft-id": string; readonly "review-id"?: string };

declare module "@client/core/loop/events" {
  interface Events {
    /** Fetches what has changed since the last time, or with `force?` everything. */
    ":comments/reload-for-draft": { readonly "force?"?: boolean };
    ":comments/fetched": CommentsPlace;
    ":comments/fetch-ended": object;
    ":comments/follow-subscription": null;
    ":backend/comments": CommentsPlace & { readonly comments: readonly CommentNews[] };
    /** Puts a record into the state. */
    ":comments/add": CommentRecord;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":comments/for-draft": (of: CommentsPlace & { readonly since?: number }) => unknown;
  }
}

query(":comments/for-draft", () => ({ "server-only": true }));

export function shownDraftId({ topic }: State): string | undefined {
  const [kind = "", first, second] = (topic ?? []) as readonly string[];
  if (kind === ":drafts" || kind === ":merge") return first;
  return /^:(snapshots|revisions$|reviews$)/.test(kind) ? second : undefined;
}

const holdsCommentsOf = (state: State, place: CommentsPlace): boolean =>
  commentsOf(state)["draft-id"] === place["draft-id"] &&
  commentsOf(state)["review-id"] === place["review-id"];

onTopic(":drafts", {
  exit: () => ({
    "reset-ops": [":comments", ":comments-index", ":comments-basis", ":chat"].map((key) => ({
      p: [":edit"],
      unset: key,
    })),
  }),
});

handle(":comments/reload-for-draft", ({ state }, asked) => {
  const draftId = shownDraftId(state);
  if (!draftId) return;
  const place = {
    "draft-id": draftId,
    "review-id": state.topic?.[0] === ":reviews" ? state.topic[1] : undefined,
  };
  const isSameDraft = holdsCommentsOf(state, place);
  const since = isSameDraft && !asked?.["force?"] ? commentsOf(state).mark : undefined;
  const path = [":comments/for-draft", draftId];
  const fetch = event(":remote/fetch", {
    path,
    remote: question(":comments/for-draft", { ...place, since }),
    "force?": true,
    "no-cache?": true,
    then: event(":comments/fetched", place),
    "on-error": event(":comments/fetch-ended", {}),
  });
  if (isSameDraft) return { dispatch: [fetch] };
  // A draft that opens follows its address by itself. A review or an earlier version can be addressed, too.
  const addressedId = state.topic?.[0] === ":drafts" ? undefined : state["url-target"]?.["comment-id"];
  const wantedId = addressedId ?? commentsOf(state)["wanted-id"];
  return {
    "apply-ops": [
      ...(addressedId ? [{ p: [], unset: ":url-target" }] : []),
      setAt([":comments"], dict()),
      setAt([":edit", ":comments"], { ...place, "wanted-id": wantedId }),
      { p: [":edit"], unset: ":chat" },
      { p: path, set: {} },
    ],
    dispatch: [
      fetch,
      event(":comments/reindex"),
      event(":comments/resume-unsent"),
      event(":comments/find-unfinished"),
    ],
  };
});

// What was pushed while the window wasn't subscribed has to be fetched.
afterChangesOf([[":edit", ":subscribed?"]], event(":comments/follow-subscription"));

handle(":comments/follow-subscription", ({ state }) => {
  if (!state.edit?.["subscribed?"]) return;
  const { "draft-id": draftId, mark } = commentsOf(state);
  const awaitsAll =
    mark === undefined && draftId && lookup(state["comments/for-draft"], draftId)?.["remote/loading?"];
  // The second fetch can then ask for the news alone.
  return awaitsAll
    ? { "apply-ops": commentsOps({ "fetch-again?": true }) }
    : { dispatch: [event(":comments/reload-for-draft")] };
});

handle(":comments/fetch-ended", ({ state }) =>
  commentsOf(state)["fetch-again?"]
    ? { "apply-ops": commentsOps({ "fetch-again?": false }), dispatch: [event(":comments/reload-for-draft")] }
    : undefined,
);

/** Whatever names a comment by its temporary id names it by the stored one from now on. */
function exchangeOps(state: State, tempId: string, id: string): readonly PathOperation[] {
  const { "open-comment-id": openId, "thread-id": threadId, hovered } = commentsOf(state);
  return [
    ...commentsOps({
      ...(openId === tempId && { "open-comment-id": id }),
      ...(threadId === tempId && { "thread-id": id }),
      ...(hovered?.has(tempId) && { hovered: hovered.delete(tempId).add(id) }),
    }),
    ...(state.edit?.chat?.["chat-id"] === tempId ? chatOps({ "chat-id": id }) : []),
  ];
}

/** A fetch may cross a push, so a record is taken only when it is no older than what is known of it. */
function takeNews(state: State, before: Dict<string, CommentRecord>, arrived: readonly CommentNews[]) {
  let gone = commentsOf(state).gone ?? dict<string, number>();
  const taken: CommentRecord[] = [];
  const dropped: string[] = [];
  const exchanges: PathOperation[] = [];
  for (const news of arrived) {
    const known = Math.max(lookup(before, news.id)?.mark ?? 0, lookup(gone, news.id) ?? 0);
    if (isGoneComment(news)) {
      if (news.mark < known) continue;
      gone = put(gone, news.id, news.mark);
      dropped.push(news.id);
    } else if ((news.mark ?? 0) >= known) {
      taken.push(news);
      const tempId = news.info["temp-id"];
      if (!tempId || !has(before, tempId)) continue;
      dropped.push(tempId);
      exchanges.push(...exchangeOps(state, tempId, news.id));
    }
  }
  const mine = state["current-account"]?.id;
  const isNew = (each: CommentRecord) => !has(before, each.id) && each["account-id"] !== mine;
  const comments = dropped.reduce(
    (all, id) => remove(all, id),
    putAll(
      before,
      taken.map((each) => [each.id, each]),
    ),
  );
  return {
    operations: [setAt([":comments"], comments), ...commentsOps({ gone }), ...exchanges],
    hasDropped: dropped.length > 0,
    news: taken.filter(isNew),
  };
}

handle(":comments/fetched", ({ state }, place) => {
  const draftId = place["draft-id"];
  const { comments, since, mark = 0 } = lookup(state["comments/for-draft"], draftId) ?? {};
  const emptied = { p: [":comments/for-draft", draftId], unset: ":comments" };
  if (!comments || !holdsCommentsOf(state, place)) return { "apply-ops": [emptied] };
  const known = [...values(state.comments)];
  // An answer with everything replaces what was there, but for what has come since it was made.
  const kept = since ? known : known.filter((comment) => (comment.mark ?? Number.POSITIVE_INFINITY) > mark);
  const { operations } = takeNews(state, dictById(kept), comments);
  return {
    "apply-ops": [emptied, ...operations, ...commentsOps({ mark })],
    "dispatch-after": [event(":comments/reindex"), event(":comments/fetch-ended", {})],
  };
});

handle(":backend/comments", ({ state, text }, { comments, ...place }) => {
  if (!holdsCommentsOf(state, place)) return;
  const { operations, hasDropped, news } = takeNews(state, state.comments ?? dict(), comments);
  const names = news.map((each) => getIn(state, [":account-info", each["account-id"], ":name"]));
  const message = [text("comments/new", "New comment"), ...new Set(names)].filter(Boolean).join(": ");
  return {
    "apply-ops": operations,
    // The index must not name a record that is gone; for all else it waits until a burst is over.
    "dispatch-after": hasDropped ? [event(":comments/reindex")] : [],
    dispatch: news.length > 0 ? [event(":notifications/flash", { "heard?": true, message })] : [],
  };
});

handle(":comments/add", (_, comment) => ({
  "apply-ops": [setAt([":comments", comment.id], comment)],
  "dispatch-after": [event(":comments/reindex")],
}));
