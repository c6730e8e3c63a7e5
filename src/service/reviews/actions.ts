import { dict } from "@model/data";
import { LONGEST_REVIEW_TEXT } from "@model/reviews/review";
import { passComments } from "@service/comments/passing";
import { saveAndPush } from "@service/comments/push";
import { notify, refreshNotifications } from "@service/notifications/notify";
import { type ActionReply, type SignedIn, serveAction, serveSubject } from "@service/requests/registry";
import { fieldsOf, notFound, refused, requiredId } from "@service/requests/request-checks";
import { isGuest } from "@service/sharing/records";
import { newId } from "@service/storage/ids";
import { isReviewer, letsIn, reviewFor, writerRole } from "./access";
import { limitedText } from "./create";
import { conclusionMail, wasSent } from "./mails";
import { reviewByToken } from "./queries";
import type { StoredReview } from "./records";
import { reviewEntries, threadsOf } from "./views";

function save(request: SignedIn, review: StoredReview): ActionReply {
  request.store.put(":reviews", review.id, review);
  return {
    updates: dict(reviewEntries(request.store, request.account.id, review)),
    then: { "review-id": review.id, "draft-id": review["draft-id"] },
  };
}

/** A link serves many: each gets a review of their own, and the same one when they come again. */
function startedFrom({ store, account }: SignedIn, link: StoredReview): StoredReview {
  const own = store.find(":reviews", "link-id", link.id).find((each) => each["reviewer-id"] === account.id);
  if (own?.["archived-at"]) throw refused("Review was removed");
  if (own) return { ...own, "hidden-at": undefined };
  return {
    ...link,
    id: newId(),
    token: undefined,
    "link-id": link.id,
    "reviewer-id": account.id,
    "unlisted?": true,
    "inserted-at": new Date(),
  };
}

serveAction(":reviews/start", async (request, params) => {
  const { store, account } = request;
  // Whoever gets hold of a guest's link can sign in as that guest, who therefore never gets a second thing.
  if (isGuest(account)) throw refused("Please sign up to comment.");
  const found = reviewByToken(request, requiredId(fieldsOf(params), "token"));
  if (!letsIn(store, found)) throw refused("Review was removed");
  if (found["requested-by"] === account.id) throw refused("You asked for this review yourself.");
  return save(request, found.token ? startedFrom(request, found) : { ...found, "reviewer-id": account.id });
});

const namedReview = ({ store, account }: SignedIn, params: unknown): StoredReview =>
  reviewFor(store, account.id, requiredId(fieldsOf(params), "review-id"));

function ownReview(request: SignedIn, params: unknown): StoredReview {
  const review = namedReview(request, params);
  if (!isReviewer(request.store, request.account.id, review)) throw notFound();
  return review;
}

/** One for the whole review. It leads to the first comment, or to the conclusion where that is all. */
function notifyRequester(request: SignedIn, review: StoredReview, hasOwnMail: boolean): void {
  const [first] = threadsOf(request.store, review);
  if (!first && !review.conclusion) return;
  const about = first ? { "comment-id": first.id } : { info: { "review-id": review.id } };
  const cause = { "performer-id": request.account.id, "draft-id": review["draft-id"], ...about };
  notify(request, { ...cause, kind: "comment-new" }, [review["requested-by"]], { hasOwnMail });
}

serveAction(":reviews/conclude", async (request, params) => {
  const { store, account } = request;
  const open = ownReview(request, params);
  if (open["resolved-at"]) throw refused("This review is already concluded.");
  const conclusion = limitedText(fieldsOf(params), "conclusion", LONGEST_REVIEW_TEXT).trim();
  const review = { ...open, conclusion, "resolved-at": new Date(), "archived-at": undefined };
  const requester = store.get(":accounts", review["requested-by"]);
  const mailed =
    requester?.["confirmed-at"] && requester.id !== account.id && writerRole(store, requester.id, review)
      ? requester
      : undefined;
  const reply = store.transaction(() => {
    const saved = save(request, review);
    // Under a new mark they reach the windows of the draft, which never had them. Nobody there has read them yet.
    const comments = store.find(":comments", "review-id", review.id).filter((each) => !each["deleted-at"]);
    saveAndPush(request, ...comments.map((each) => ({ ...each, "resolved-at": undefined })));
    const draft = store.get(":drafts", review["draft-id"]);
    const main = store.get(":drafts", store.get(":scripts", review["script-id"])?.["master-id"]);
    if (draft?.["merged-at"] && main)
      passComments(request, draft, main, { concerns: (root) => root["review-id"] === review.id });
    notifyRequester(request, review, mailed !== undefined);
    return saved;
  });
  if (mailed) await wasSent(request, conclusionMail(request, review, account, mailed.email));
  return reply;
});

declare module "@service/requests/registry" {
  interface Subjects {
    ":review": { readonly review: StoredReview };
  }
}

serveSubject(":review", (request, fields) => {
  const review = namedReview(request, fields);
  const role = writerRole(request.store, request.account.id, review);
  return { review, role, "made-by": review["requested-by"] };
});

serveAction(":reviews/archive", (request, _, { review }) => {
  const { store } = request;
  const archived = { "archived-at": review["archived-at"] ?? new Date() };
  const open = store.find(":reviews", "link-id", review.id).filter((started) => !started["resolved-at"]);
  return store.transaction(() => {
    for (const started of open) save(request, { ...started, ...archived });
    if (review["reviewer-id"]) refreshNotifications(request, [review["reviewer-id"]]);
    return save(request, { ...review, ...archived });
  });
});

serveAction(":reviews/hide", (request, params) =>
  save(request, { ...ownReview(request, params), "hidden-at": new Date() }),
);
