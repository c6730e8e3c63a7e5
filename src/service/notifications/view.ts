// Nothing that somebody wrote in a comment is stored with a notification: it is read anew each time.

import { mentionedIds } from "@model/comments/records";
import { dict } from "@model/data";
import { richTextDisplayText } from "@model/document/rich-text";
import type { Notification, NotificationInfo } from "@model/notifications/kinds";
import { assistantAccountId } from "@model/product/assistant";
import { isOfOwnReview, reviewOf } from "@service/comments/in-reviews";
import { type StoredComment, tagsOfScript } from "@service/comments/records";
import { draftsWhereSeen, seesComment } from "@service/comments/visibility";
import { mayReadReview } from "@service/reviews/access";
import { roleInDraft } from "@service/sharing/access";
import type { Service } from "@service/start";
import type { Store } from "@service/storage/store";
import type { StoredNotification } from "./records";

/** More than any excerpt shows. */
const SENT_LETTERS = 400;

const nameOf = (store: Store, id: string): string =>
  id === assistantAccountId ? "Assistant" : (store.get(":accounts", id)?.name ?? "");

function plainText(store: Store, { content, "script-id": scriptId }: StoredComment): string {
  const tags = content.ms?.some(({ marks }) => marks.tag) ? tagsOfScript(store, scriptId) : [];
  return richTextDisplayText(content, {
    "account-names": dict(Array.from(mentionedIds(content), (id) => [id, nameOf(store, id)])),
    "tag-labels": dict(tags.map(({ id, label }) => [id, label])),
  }).slice(0, SENT_LETTERS);
}

type Shown = { readonly "draft-id"?: string; readonly info: NotificationInfo };

/** Where its receiver finds the comment by now: its draft may be merged, or shown to them in a copy alone. */
function placeNow(
  service: Service,
  { "account-id": accountId, action }: StoredNotification,
  of: StoredComment,
) {
  const drafts = draftsWhereSeen(service, accountId, of);
  const draft = drafts.find((each) => !each["archived?"]) ?? drafts[0];
  if (!draft || draft.id === action["draft-id"]) return undefined;
  return { id: draft.id, description: draft.master ? undefined : (draft.description ?? "") };
}

/** Its place and the words that it quotes; nothing when its receiver can no longer see them. */
function shownNow(service: Service, stored: StoredNotification): Shown | undefined {
  const { store } = service;
  const { "account-id": accountId, action } = stored;
  if (action.info["review-id"]) {
    const review = store.get(":reviews", action.info["review-id"]);
    if (!review || !mayReadReview(store, accountId, review)) return undefined;
    return { info: { "comment-content": review.conclusion?.slice(0, SENT_LETTERS) } };
  }
  if (!action["comment-id"]) return { info: {} };
  const comment = store.get(":comments", action["comment-id"]);
  if (!comment || !seesComment(service, accountId, comment)) return undefined;
  const content = { "comment-content": plainText(store, comment) };
  const hasItsDraft = Boolean(roleInDraft(store, accountId, comment["draft-id"]));
  const isReviewers = !hasItsDraft && isOfOwnReview(store, accountId, comment);
  const review = isReviewers ? reviewOf(store, comment) : undefined;
  // With a merged copy the comment has gone to the main draft. Its review stays where it was.
  if (review) {
    const info = { ...content, "review-id": review.id, "draft-description": undefined };
    return { "draft-id": review["draft-id"], info };
  }
  const isThere = hasItsDraft && comment["draft-id"] === action["draft-id"];
  const place = isThere ? undefined : placeNow(service, stored, comment);
  return place
    ? { "draft-id": place.id, info: { ...content, "draft-description": place.description } }
    : { info: content };
}

/** As its receiver gets it now, if at all. */
export function notificationView(service: Service, stored: StoredNotification): Notification | undefined {
  const shown = shownNow(service, stored);
  if (!shown) return undefined;
  const { id, action } = stored;
  const performer = {
    "performer-name": nameOf(service.store, action["performer-id"]),
    "performer-image-id": service.store.get(":accounts", action["performer-id"])?.["image-id"],
  };
  return {
    id,
    action: { ...action, ...shown, info: { ...action.info, ...performer, ...shown.info } },
    "seen-at": stored["seen-at"],
    "bookmarked-at": stored["bookmarked-at"],
    "archived-at": stored["archived-at"],
  };
}
