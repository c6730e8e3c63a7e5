import {
  isChat,
  mayDelete,
  newCommentTags,
  quickEmojis,
  reactorsOf,
  withMember,
  withReaction,
} from "@model/comments/records";
import type { Path } from "@model/data";
import { dict, setOf } from "@model/data";
import { emptyRichText } from "@model/document/rich-text";
import { assistantAccountId } from "@model/product/assistant";
import type { ActionOn } from "@model/sharing/rights";
import type { Role } from "@model/sharing/roles";
import type { Draft } from "@service/drafts/records";
import { markRead } from "@service/notifications/marks";
import { notify, refreshNotifications } from "@service/notifications/notify";
import type { ActionReply, SignedIn } from "@service/requests/registry";
import { serveAction, serveQuery, serveSubject } from "@service/requests/registry";
import type { Fields } from "@service/requests/request-checks";
import {
  fieldsOf,
  notFound,
  optionalId,
  refused,
  requiredId,
  wholeNumber,
} from "@service/requests/request-checks";
import { reviewFor } from "@service/reviews/access";
import type { StoredReview } from "@service/reviews/records";
import { draftFor } from "@service/sharing/access";
import { audienceOf, notifyOfComment } from "./add-comment";
import { loadAnchors, removeAnchors } from "./anchors";
import { checkedContent, checkedFlag, checkedMentions, checkedTags, checkedVisibility } from "./checks";
import { isOfOwnReview, reviewNews, withoutMentions } from "./in-reviews";
import { pushInDraft, saveAndPush } from "./push";
import type { StoredComment } from "./records";
import { lastMark, markAhead, nextMark, pairKey, repliesTo, rootOf } from "./records";
import { commentReader, commentsShownIn, commentWithRole, draftsShowing, seesComment } from "./visibility";

function newsOfDraft(request: SignedIn, draft: Draft, since: number) {
  const { store, account } = request;
  loadAnchors(request, draft.id);
  const reader = commentReader(request, account.id, draft);
  const comments = commentsShownIn(store, draft).flatMap((comment) => reader.news(comment, since) ?? []);
  return { comments, mark: lastMark(store, draft["script-id"]) };
}

function newsOfReview({ store, account }: SignedIn, review: StoredReview, since: number) {
  const comments = reviewNews(
    store,
    account.id,
    review,
    store.find(":comments", "review-id", review.id),
    since,
  );
  return { comments, mark: lastMark(store, review["script-id"]) };
}

serveQuery(":comments/for-draft", (request, params) => {
  const { store, account } = request;
  const fields = fieldsOf(params);
  const [draftId, reviewId] = [requiredId(fields, "draft-id"), optionalId(fields, "review-id")];
  const since = typeof fields["since"] === "number" ? fields["since"] : 0;
  const news = reviewId
    ? newsOfReview(request, reviewFor(store, account.id, reviewId, draftId), since)
    : newsOfDraft(request, draftFor(store, account.id, draftId, "readonly").draft, since);
  return dict<Path, unknown>([[[":comments/for-draft", draftId], { ...news, since }]]);
});

/** What it gives is told to the event that follows. */
type Change = (
  request: SignedIn,
  comment: StoredComment,
  fields: Fields,
  role: Role,
) => ActionReply["then"] | undefined;

declare module "@service/requests/registry" {
  interface Subjects {
    ":comment": { readonly comment: StoredComment };
  }
}

serveSubject(":comment", (request, fields) =>
  commentWithRole(request, request.account.id, requiredId(fields, "comment-id")),
);

function serveChange(id: ActionOn<":comment">, change: Change): void {
  serveAction(id, (request, params, { comment, role }) => {
    const then = request.store.transaction(() => change(request, comment, fieldsOf(params), role));
    return then ? { then } : {};
  });
}

function requireWriter({ account }: SignedIn, comment: StoredComment): void {
  if (comment["account-id"] !== account.id) throw refused("Only its writer can change a comment.");
}

/** Besides those of the assistant, which has answered its writer. */
const hasOthersReplies = ({ store, account }: SignedIn, root: StoredComment): boolean =>
  repliesTo(store, root).some((reply) => ![account.id, assistantAccountId].includes(reply["account-id"]));

function requireRoot(comment: StoredComment): void {
  if (comment["reply-to"]) throw refused("This can't be done with a reply.");
}

serveChange(":comments/edit", (request, comment, fields) => {
  requireWriter(request, comment);
  const typed = checkedContent(fields["content"]);
  const content = isOfOwnReview(request.store, request.account.id, comment) ? withoutMentions(typed) : typed;
  refreshNotifications(request, audienceOf(request, comment));
  const root = rootOf(request.store, comment);
  const named = newCommentTags(content).without(newCommentTags(comment.content));
  const tagIds = checkedTags(request.store, comment["script-id"], named).with(root["tag-ids"] ?? []);
  const info = { ...comment.info, mentions: checkedMentions(request.store, comment["draft-id"], content) };
  const edited = { ...comment, content, info };
  if (root === comment) saveAndPush(request, { ...edited, "tag-ids": tagIds });
  else saveAndPush(request, edited, { ...root, "tag-ids": tagIds });
  notifyOfComment(request, edited, (id) => info.mentions.has(id) && !comment.info.mentions?.has(id));
});

serveChange(":comments/set-visibility", (request, comment, fields) => {
  const { store } = request;
  requireWriter(request, comment);
  requireRoot(comment);
  if (isChat(comment)) throw refused("A chat can't be private.");
  if (comment["review-id"]) throw refused("A review's comments can't be private.");
  const visibility = checkedVisibility(fields["visibility"]);
  if (visibility === comment.visibility) return;
  const isPrivate = visibility === ":private";
  if (isPrivate && hasOthersReplies(request, comment))
    throw refused("Others have answered this comment, so it can't be private.");
  refreshNotifications(request, audienceOf(request, { ...comment, visibility: ":public" }));
  const hiddenAt = isPrivate ? markAhead(store, comment["script-id"]) : undefined;
  const [saved] = saveAndPush(
    request,
    { ...comment, visibility, "hidden-at": hiddenAt },
    ...repliesTo(store, comment),
  );
  // Nobody has been told of one that was private from its beginning.
  if (saved && !isPrivate && comment["hidden-at"] === undefined) notifyOfComment(request, saved);
});

/** What is left tells windows that it has gone, and keeps a second sending from bringing it back. */
const emptied = (comment: StoredComment): StoredComment => ({
  ...comment,
  content: emptyRichText,
  "paragraph-contexts": undefined,
  "tag-ids": undefined,
  info: { "temp-id": comment.info["temp-id"], "chat?": comment.info["chat?"] },
  "deleted-at": new Date(),
});

serveChange(":comments/delete", (request, comment, _, role) => {
  if (!mayDelete(comment, request.account.id, role)) requireWriter(request, comment);
  refreshNotifications(request, audienceOf(request, comment));
  // What others have answered isn't its writer's to delete, and says little without the place in the text.
  if (!isChat(comment) && hasOthersReplies(request, comment)) {
    saveAndPush(request, {
      ...comment,
      content: emptyRichText,
      info: { ...comment.info, mentions: setOf() },
    });
    return { "kept?": true };
  }
  const root = rootOf(request.store, comment);
  const isLast = repliesTo(request.store, root).every((reply) => reply.id === comment.id);
  // An emptied comment was only left for its answers.
  const gone = isLast && root.content.t === "" && !isChat(root) ? root : comment;
  saveAndPush(request, ...[gone, ...repliesTo(request.store, gone)].map(emptied));
  removeAnchors(request.store, gone);
  return undefined;
});

serveChange(":comments/complete", (request, comment, fields) => {
  requireRoot(comment);
  const isResolved = checkedFlag(fields, "resolved?");
  const resolvedAt = isResolved ? (comment["resolved-at"] ?? new Date()) : undefined;
  saveAndPush(request, { ...comment, "resolved-at": resolvedAt, "resolved-by": request.account.id });
});

serveChange(":comments/toggle-comment-tag", (request, comment, fields) => {
  const tagId = requiredId(fields, "tag-id");
  const isOn = checkedFlag(fields, "on?");
  if (isOn && checkedTags(request.store, comment["script-id"], [tagId]).size === 0) throw notFound();
  saveAndPush(request, { ...comment, "tag-ids": withMember(comment["tag-ids"], tagId, isOn) });
});

serveChange(":comments/toggle-reaction", (request, comment, fields) => {
  const accountId = request.account.id;
  const emoji = quickEmojis.find((each) => each === fields["emoji"]);
  if (!emoji) throw refused("There is no such reaction.");
  const isOn = checkedFlag(fields, "on?");
  if (isOn === reactorsOf(comment, emoji).includes(accountId)) return;
  const info = withReaction(comment.info, emoji, accountId, isOn ? new Date() : undefined);
  saveAndPush(request, { ...comment, info });
  if (!isOn || !seesComment(request, comment["account-id"], comment)) return;
  const where = { "draft-id": comment["draft-id"], "comment-id": comment.id };
  const about = { emoji, "reply-to": comment["reply-to"] };
  notify(request, { ...where, kind: "comment-reaction", "performer-id": accountId, info: about }, [
    comment["account-id"],
  ]);
});

serveAction(":comments/mark-read", (request, params, { comment }) => {
  const { store, account, presence } = request;
  const fields = fieldsOf(params);
  const root = rootOf(store, comment);
  const key = pairKey(account.id, root.id);
  const before = store.get(":comment-readings", key)?.serial ?? 0;
  const serial = Math.min(wholeNumber(fields, "serial"), lastMark(store, root["script-id"]));
  if (serial <= before) return {};
  store.transaction(() => {
    const mark = nextMark(store, root["script-id"]);
    store.put(":comment-readings", key, {
      "account-id": account.id,
      "draft-id": root["draft-id"],
      serial,
      mark,
    });
    markRead(request);
    if (request.connections.ofAccount(account.id).length < 2) return;
    const read = [root, ...repliesTo(store, root)].filter(
      (each) => each.serial > before && each.serial <= serial,
    );
    for (const draft of draftsShowing(store, root)) {
      const own = [...presence.watchers(draft.id)].filter(({ accountId }) => accountId === account.id);
      pushInDraft(request, draft, read, mark - 1, own);
    }
  });
  return {};
});
