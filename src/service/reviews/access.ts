// A reviewer has no grant. All that they may do follows from the review itself.

import type { Role } from "@model/sharing/roles";
import { notFound } from "@service/requests/request-checks";
import { draftRole, scriptRole } from "@service/sharing/access";
import type { Store } from "@service/storage/store";
import type { StoredReview } from "./records";

/** Nobody but their reviewer has these comments yet. */
const hasUnseenComments = (store: Store, review: StoredReview): boolean =>
  !review["resolved-at"] &&
  store.find(":comments", "review-id", review.id).some((comment) => !comment["deleted-at"]);

/** Neither it nor its script was taken away. An archived one that somebody is writing may still be concluded. */
export function isInForce(store: Store, review: StoredReview): boolean {
  const script = store.get(":scripts", review["script-id"]);
  const isOpen = !review["archived-at"] || hasUnseenComments(store, review);
  return Boolean(script && !script["deleted-at"] && isOpen);
}

/** Who has lost the draft keeps no way into it: not by a link of their own, nor by having asked themselves. */
export function letsIn(store: Store, review: StoredReview): boolean {
  const { "requested-by": requesterId, "reviewer-id": reviewerId } = review;
  if (!isInForce(store, review)) return false;
  const isSomebodyElses = reviewerId !== undefined && reviewerId !== requesterId;
  return isSomebodyElses || writerRole(store, requesterId, review) !== undefined;
}

export const isReviewer = (store: Store, accountId: string, review: StoredReview): boolean =>
  review["reviewer-id"] === accountId && letsIn(store, review);

/** The role on the writers' side. Who has that one draft only knows of no reviews but their own. */
export function writerRole(store: Store, accountId: string, review: StoredReview): Role | undefined {
  const draft = store.get(":drafts", review["draft-id"]);
  const script = store.get(":scripts", review["script-id"]);
  if (!draft || !script || script["deleted-at"]) return undefined;
  const isInside = review["requested-by"] === accountId || scriptRole(store, accountId, script);
  return isInside ? draftRole(store, accountId, draft, script) : undefined;
}

export const mayReadReview = (store: Store, accountId: string, review: StoredReview): boolean =>
  isReviewer(store, accountId, review) || writerRole(store, accountId, review) !== undefined;

/** The review, if the account may read it and it is of the named draft. */
export function reviewFor(store: Store, accountId: string, id: string, draftId?: unknown): StoredReview {
  const review = store.get(":reviews", id);
  if (!review || !mayReadReview(store, accountId, review)) throw notFound();
  if (draftId !== undefined && draftId !== review["draft-id"]) throw notFound();
  return review;
}
