// A review shows its own threads and no others, on the text as it was reviewed.

import type { CommentNews, CommentRecord } from "@model/comments/records";
import { rootIdOf } from "@model/comments/records";
import { isUnmarked, mergeMarks, normaliseRichText, type RichText } from "@model/document/rich-text";
import { isReviewer, writerRole } from "@service/reviews/access";
import type { StoredReview } from "@service/reviews/records";
import type { Store } from "@service/storage/store";
import { pairKey, recordOf, type StoredComment } from "./records";

/** The replies of a thread name the review of its root. */
export const reviewOf = (store: Store, comment: StoredComment): StoredReview | undefined =>
  store.get(":reviews", comment["review-id"]);

/** Until its review is concluded, a comment is no part of the draft. */
export const isWithheld = (store: Store, comment: StoredComment): boolean =>
  comment["review-id"] !== undefined && !reviewOf(store, comment)?.["resolved-at"];

export function isOfOwnReview(store: Store, accountId: string, comment: StoredComment): boolean {
  const review = reviewOf(store, comment);
  return review !== undefined && isReviewer(store, accountId, review);
}

/** What the account is told, within the review, of those of its comments that have changed since that mark. */
export function reviewNews(
  store: Store,
  accountId: string,
  review: StoredReview,
  comments: readonly StoredComment[],
  since: number,
): CommentNews[] {
  const maySee =
    isReviewer(store, accountId, review) || (review["resolved-at"] && writerRole(store, accountId, review));
  if (!maySee) return [];
  function view(comment: StoredComment): CommentRecord {
    const read = store.get(":comment-readings", pairKey(accountId, rootIdOf(comment)))?.serial ?? 0;
    const isUnread = comment["account-id"] !== accountId && comment.serial > read;
    return { ...recordOf(comment), ...(isUnread && { unread: true }) };
  }
  return comments
    .filter((comment) => comment.mark > since && (since > 0 || !comment["deleted-at"]))
    .map((comment) =>
      comment["deleted-at"] ? { id: comment.id, mark: comment.mark, "gone?": true } : view(comment),
    );
}

/** A reviewer calls on nobody, and not on the assistant either. */
export function withoutMentions({ t, ms = [] }: RichText): RichText {
  const ranges = ms.map((range) => ({ ...range, marks: mergeMarks(range.marks, { mention: null }) }));
  return normaliseRichText(
    t,
    ranges.filter(({ marks }) => !isUnmarked(marks)),
  );
}
