import { byArrival } from "@model/comments/records";
import type { Path } from "@model/data";
import type { Review } from "@model/reviews/review";
import { implies } from "@model/sharing/roles";
import type { StoredComment } from "@service/comments/records";
import type { Store } from "@service/storage/store";
import { isReviewer, letsIn, writerRole } from "./access";
import type { StoredReview } from "./records";

type Entry = readonly [Path, unknown];

export const threadsOf = (store: Store, review: StoredReview): StoredComment[] =>
  store
    .find(":comments", "review-id", review.id)
    .filter((comment) => !comment["reply-to"] && !comment["deleted-at"])
    .sort(byArrival);

/** As this account may know it; a visitor's id is empty. */
export function reviewView(store: Store, accountId: string, review: StoredReview): Review {
  const {
    token,
    "token-hash": _hash,
    "link-id": _link,
    "address-hash": _address,
    "paragraph-ids": chosenIds,
    page: _page,
    ...shown
  } = review;
  const seesThreads = review["resolved-at"] || review["reviewer-id"] === accountId;
  const role = writerRole(store, accountId, review);
  return {
    ...shown,
    ...(isReviewer(store, accountId, review) && { "archived-at": undefined }),
    "partial?": chosenIds !== undefined,
    "writers-side?": role !== undefined,
    ...(token && implies(role, "author") && letsIn(store, review) && { token }),
    "comment-ids": seesThreads ? threadsOf(store, review).map(({ id }) => id) : [],
  };
}

/** The desk keeps its reviews at a place of their own. */
export function reviewEntries(store: Store, accountId: string, review: StoredReview): Entry[] {
  const view = reviewView(store, accountId, review);
  return [
    [[":review-info", review.id], view],
    [[":reviews", review.id], view],
  ];
}

const newestFirst = (a: StoredReview, b: StoredReview) => Number(b["inserted-at"]) - Number(a["inserted-at"]);

export const reviewsOfScript = (store: Store, accountId: string, scriptId: string): StoredReview[] =>
  store
    .find(":reviews", "script-id", scriptId)
    .filter((review) => !review["archived-at"] && writerRole(store, accountId, review))
    .sort(newestFirst);

const isConcluded = (review: StoredReview): number => Number(Boolean(review["resolved-at"]));

/** Those that wait for the reviewer come first. */
export const reviewsAskedOf = (store: Store, accountId: string): StoredReview[] =>
  store
    .find(":reviews", "reviewer-id", accountId)
    .filter((review) => !review["hidden-at"] && isReviewer(store, accountId, review))
    .sort((a, b) => isConcluded(a) - isConcluded(b) || newestFirst(a, b));
