// Nothing that somebody wrote in a comment is stored with a notification: it is read anew each time.

import { mentionedIds } from "@model/comments/records";
import { dict } from "@model/data";
import { richTextDisplayText } from "@model/document/rich-text";
import type { Notification, NotificationInfo } from "@model/notifications/kinds";
import { assistantAccountId } from "@model/product/assistant";
import { type StoredComment, tagsOfScript } from "@service/comments/records";
import { roleInDraft, seesComment } from "@service/comments/visibility";
import { mayReadReview } from "@service/reviews/access";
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

/** The words that it quotes; nothing when its receiver can no longer see them. */
function quotedInfo(service: Service, stored: StoredNotification): NotificationInfo | undefined {
  const { store } = service;
  const { "account-id": accountId, action } = stored;
  if (action.info["review-id"]) {
    const review = store.get(":reviews", action.info["review-id"]);
    if (!review || !mayReadReview(store, accountId, review)) return undefined;
    return { "comment-content": review.conclusion?.slice(0, SENT_LETTERS) };
  }
  if (!action["comment-id"]) return {};
  const comment = store.get(":comments", action["comment-id"]);
  if (!comment || !seesComment(service, accountId, comment)) return undefined;
  const isOutsider = comment["review-id"] && !roleInDraft(store, accountId, comment["draft-id"]);
  return {
    "comment-content": plainText(store, comment),
    ...(isOutsider && { "review-id": comment["review-id"], "draft-description": undefined }),
  };
}

/** As its receiver gets it now, if at all. */
export function notificationView(service: Service, stored: StoredNotification): Notification | undefined {
  const quoted = quotedInfo(service, stored);
  if (!quoted) return undefined;
  const { id, action } = stored;
  const performer = {
    "performer-name": nameOf(service.store, action["performer-id"]),
    "performer-image-id": service.store.get(":accounts", action["performer-id"])?.["image-id"],
  };
  return {
    id,
    action: { ...action, info: { ...action.info, ...performer, ...quoted } },
    "seen-at": stored["seen-at"],
    "bookmarked-at": stored["bookmarked-at"],
    "archived-at": stored["archived-at"],
  };
}
