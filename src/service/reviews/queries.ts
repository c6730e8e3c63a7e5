import { dict, type Path, values } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { lookOf, withCards } from "@model/outline/with-series";
import { cutDocument, marksIn } from "@model/reviews/cut-document";
import type { ReviewData } from "@model/reviews/review";
import { tagsOfScript } from "@service/comments/records";
import { bibleFor, seasonCards } from "@service/outline/season-cards";
import { type Request, servePublicQuery, serveQuery } from "@service/requests/registry";
import { isText, notFound } from "@service/requests/request-checks";
import type { Entry } from "@service/sharing/levels";
import type { Service } from "@service/start";
import { hashToken } from "@service/storage/secrets";
import type { Store } from "@service/storage/store";
import { isInForce, letsIn, mayReadReview, reviewFor } from "./access";
import type { StoredReview } from "./records";
import { reviewEntries, reviewView, threadsOf } from "./views";

for (const id of [":review-info", ":reviews"] as const) {
  serveQuery(id, ({ store, account }, reviewId) =>
    dict(reviewEntries(store, account.id, reviewFor(store, account.id, String(reviewId)))),
  );
}

/** The script's other tags may tell of what isn't reviewed. */
function tagsShown(store: Store, review: StoredReview, document: Document) {
  const inText = marksIn([...values(document.paragraphs)]).map(({ tag }) => tag);
  const inThreads = threadsOf(store, review).flatMap((thread) => [...(thread["tag-ids"] ?? [])]);
  const used = new Set([...inText, ...inThreads]);
  return tagsOfScript(store, review["script-id"])
    .filter(({ id }) => used.has(id))
    .map(({ id, label, color }) => ({ id, label, color }));
}

/** Its beats name cards of the season, too: as far as whoever asked for the review may read these. */
function reviewedDocument(service: Service, review: StoredReview): Document {
  const whole = service.documents.at(review["draft-id"], review["change-id"]);
  if (!whole) throw notFound();
  const { "script-id": id, "requested-by": requesterId } = review;
  const projectId = service.store.get(":scripts", id)?.["project-id"];
  const bible = review.outline ? bibleFor(service, requesterId, id, projectId) : undefined;
  const cards = bible ? seasonCards(service, bible, cutDocument(whole, review)) : [];
  return cutDocument(withCards(whole, cards.map(lookOf)), review);
}

function dataEntries(service: Service, review: StoredReview): Entry[] {
  const { store } = service;
  const document = reviewedDocument(service, review);
  const tags = tagsShown(store, review, document);
  const data: ReviewData = {
    document,
    page: review.page,
    "tag-ids": tags.map(({ id }) => id),
  };
  return [
    [[":reviews/data", review.id], data],
    ...tags.map((tag): Entry => [[":scripts/custom-tags*", tag.id], tag]),
  ];
}

serveQuery(":reviews/data", (request, id, draftId) => {
  const { store, account } = request;
  const review = reviewFor(store, account.id, String(id), draftId);
  if (!isInForce(store, review)) throw notFound();
  const earlier = store.get(":reviews", review["based-on"]);
  // Who reads this one may not have the copy that the earlier one is of.
  const isReadable = earlier && isInForce(store, earlier) && mayReadReview(store, account.id, earlier);
  const isComparable = isReadable && !earlier.outline === !review.outline;
  return dict([
    ...reviewEntries(store, account.id, review),
    ...dataEntries(request, review),
    ...(isComparable ? dataEntries(request, earlier) : []),
  ]);
});

/** A mailed token that somebody has used is theirs alone. */
export function reviewByToken({ store, account }: Request, given: unknown): StoredReview {
  const token = isText(given) && given.length < 100 ? given : "";
  const review =
    store.find(":reviews", "token", token)[0] ?? store.find(":reviews", "token-hash", hashToken(token))[0];
  if (!review || (review["reviewer-id"] && review["reviewer-id"] !== account?.id)) throw notFound();
  return review;
}

servePublicQuery(":reviews/by-token", (request, token) => {
  const { store } = request;
  const review = reviewByToken(request, token);
  const path: Path = [":reviews/by-token", String(token)];
  if (!letsIn(store, review)) return dict([[path, { "archived-at": review["archived-at"] ?? new Date() }]]);
  const view = reviewView(store, request.account?.id ?? "", review);
  const requester = store.get(":accounts", review["requested-by"]);
  return dict<Path, unknown>([
    [path, { ...view, token, "requester-name": requester?.name }],
    [[":review-info", review.id], view],
    ...dataEntries(request, review),
  ]);
});
