import type { Draft } from "@service/drafts/records";
import type { Connection } from "@service/requests/connections";
import type { StoredReview } from "@service/reviews/records";
import type { Service } from "@service/start";
import { accountsWithScript } from "@service/statuses/audience";
import { reviewNews, reviewOf } from "./in-reviews";
import type { StoredComment } from "./records";
import { lastMark, nextMark, saveComment } from "./records";
import { commentReader, draftsShowing } from "./visibility";

/** Tells the windows of one draft of changed comments, each as its account may see them. */
export function pushInDraft(
  service: Service,
  draft: Draft,
  changed: readonly StoredComment[],
  since: number,
  windows: Iterable<Connection> = service.presence.watchers(draft.id),
): void {
  for (const connection of windows) {
    const reader = commentReader(service, connection.accountId, draft);
    const comments = changed.flatMap((comment) => reader.news(comment, since) ?? []);
    if (comments.length > 0) connection.send(":backend/comments", { "draft-id": draft.id, comments });
  }
}

/** Nobody joins a review, so all windows of its readers are told; those that show something else pass it over. */
export function pushInReview(
  { store, connections }: Service,
  review: StoredReview,
  changed: readonly StoredComment[],
): void {
  const script = store.get(":scripts", review["script-id"]);
  const writers = script && review["resolved-at"] ? accountsWithScript(store, script) : [];
  const place = { "draft-id": review["draft-id"], "review-id": review.id };
  for (const accountId of new Set([...writers, review["reviewer-id"]])) {
    for (const window of accountId ? connections.ofAccount(accountId) : []) {
      const comments = changed.flatMap((each) =>
        reviewNews(store, window.accountId, review, [each], each.mark - 1),
      );
      if (comments.length > 0) window.send(":backend/comments", { ...place, comments });
    }
  }
}

/** Stores comments of one thread or review, and tells everybody who has it open, or a draft that shows it. */
export function saveAndPush(service: Service, ...comments: readonly StoredComment[]): StoredComment[] {
  const { store } = service;
  const [first] = comments;
  if (!first) return [];
  return store.transaction(() => {
    const before = lastMark(store, first["script-id"]);
    const mark = nextMark(store, first["script-id"]);
    const saved = comments.map((comment) => saveComment(store, comment, mark));
    for (const draft of draftsShowing(store, first)) pushInDraft(service, draft, saved, before);
    const review = reviewOf(store, first);
    if (review) pushInReview(service, review, saved);
    return saved;
  });
}

/** Tells the other writers who see the thread. Their windows forget it after `for-ms`. */
export function pushTyping(
  service: Service,
  root: StoredComment,
  accountId: string,
  milliseconds: number,
): void {
  const typing = { "comment-id": root.id, "account-id": accountId, "for-ms": milliseconds };
  for (const draft of draftsShowing(service.store, root)) {
    for (const other of service.presence.watchers(draft.id)) {
      if (other.accountId !== accountId && commentReader(service, other.accountId, draft).sees(root))
        other.send(":backend/comment-typing", typing);
    }
  }
}
