// What windows send over the realtime channel: new comments, a chat's description, and who is typing.

import { isChat } from "@model/comments/records";
import { isKeyword } from "@model/data";
import { emptyRichText } from "@model/document/rich-text";
import { assistantAccountId } from "@model/product/assistant";
import type { Draft } from "@service/drafts/records";
import { signedInAccount } from "@service/drafts/topic";
import { longerSteps } from "@service/in-turns";
import type { Connection } from "@service/requests/connections";
import { serveMessage, takesLong } from "@service/requests/registry";
import type { Fields } from "@service/requests/request-checks";
import {
  fieldsOf,
  notFound,
  optionalId,
  optionalText,
  Refusal,
  refused,
  requiredId,
  requiredUuid,
} from "@service/requests/request-checks";
import { isReviewer, reviewFor } from "@service/reviews/access";
import { draftFor } from "@service/sharing/access";
import type { Service } from "@service/start";
import type { Store } from "@service/storage/store";
import type { NewComment } from "./add-comment";
import { addComment } from "./add-comment";
import { renewedSince } from "./anchors";
import { answerMention } from "./assistant";
import { checkedContent, checkedCopies, checkedVisibility } from "./checks";
import { reviewOf, withoutMentions } from "./in-reviews";
import { passComments } from "./passing";
import { pushInDraft, pushInReview, pushTyping, saveAndPush } from "./push";
import type { StoredComment } from "./records";
import { pairKey, rootOf } from "./records";
import { commentFor, commentReader } from "./visibility";

/** The draft that a window shows, and the snapshot or review through which it does. */
function placeOf(store: Store, topic: unknown) {
  const [kind, first, second] = Array.isArray(topic) ? topic : [];
  if (!isKeyword(kind) || typeof first !== "string") throw notFound();
  if (kind === ":drafts" || kind === ":merge") return { draftId: first, topic: [kind, first] };
  if (typeof second !== "string" || !/^:(snapshots|revisions$|reviews$)/.test(kind)) throw notFound();
  if (kind === ":reviews") return { draftId: second, topic: [kind, first, second], reviewId: first };
  const snapshot = kind.startsWith(":snapshots") ? store.get(":snapshots", first) : undefined;
  const isOfDraft = snapshot?.["draft-id"] === second;
  return {
    draftId: second,
    topic: isOfDraft ? [":snapshots", first, second] : [":drafts", second],
    snapshot: isOfDraft ? snapshot : undefined,
  };
}

function answeredRoot(service: Service, accountId: string, shown: Draft, rootId: string): StoredComment {
  const root = service.store.get(":comments", rootId);
  if (!root || !commentReader(service, accountId, shown).sees(root))
    throw refused("The comment that you answered is no longer there.");
  if (root["reply-to"]) throw refused("A reply can't be answered; answer its comment.");
  return root;
}

/** Threads are begun by the reviewer, until they conclude. Who may comment in the draft answers them after that. */
function readReviewComment(service: Service, accountId: string, fields: Fields, tempId: string): NewComment {
  const { store } = service;
  const { draftId, topic, reviewId = "" } = placeOf(store, fields["topic"]);
  const review = reviewFor(store, accountId, reviewId, draftId);
  const draft = store.get(":drafts", draftId);
  if (!draft) throw notFound();
  const content = checkedContent(withoutMentions(checkedContent(fields["content"])));
  const common = { draft, "account-id": accountId, topic, content, info: { "temp-id": tempId } };
  const rootId = optionalId(fields, "reply-to");
  if (rootId !== undefined) {
    const root = commentFor(service, accountId, rootId);
    if (root["review-id"] !== review.id || root["reply-to"]) throw notFound();
    // With a merged copy the thread has gone to the main draft.
    return { ...common, draft: store.get(":drafts", root["draft-id"]) ?? draft, root };
  }
  if (!isReviewer(store, accountId, review)) throw refused("Only its reviewer can comment on a review.");
  if (review["resolved-at"]) throw refused("This review is already concluded.");
  return {
    ...common,
    info: { ...common.info, paragraphs: checkedCopies(fieldsOf(fields["info"] ?? {})["paragraphs"]) },
    visibility: ":public",
    "review-id": review.id,
    "change-id": review["change-id"],
  };
}

function readComment(service: Service, accountId: string, fields: Fields, tempId: string): NewComment {
  const { store } = service;
  const { draftId, topic, snapshot, reviewId } = placeOf(store, fields["topic"]);
  if (reviewId) return readReviewComment(service, accountId, fields, tempId);
  const rootId = optionalId(fields, "reply-to");
  const shown = draftFor(store, accountId, draftId, rootId === undefined ? "comment" : "readonly").draft;
  const root = rootId === undefined ? undefined : answeredRoot(service, accountId, shown, rootId);
  // In a copy one also answers the main draft's threads, which stay there.
  const draft = store.get(":drafts", root && commentFor(service, accountId, root.id)["draft-id"]) ?? shown;
  const given = fieldsOf(fields["info"] ?? {});
  const common = { draft, "account-id": accountId, topic };
  const info = { "temp-id": tempId };
  if (!root && given["chat?"] === true)
    return { ...common, content: emptyRichText, info: { ...info, "chat?": true } };
  const content = checkedContent(fields["content"]);
  if (root) {
    const quoted = store.get(":comments", optionalId(given, "quote-id"));
    const quote = quoted?.["reply-to"] === root.id && { "quote-id": quoted.id };
    return { ...common, root, content, info: { ...info, ...quote } };
  }
  const changeId = typeof fields["change-id"] === "number" ? fields["change-id"] : undefined;
  return {
    ...common,
    content,
    info: { ...info, paragraphs: checkedCopies(given["paragraphs"]) },
    visibility: checkedVisibility(fields["visibility"] ?? ":public"),
    "snapshot-id": snapshot?.id,
    "change-id": snapshot?.["change-id"] ?? changeId,
  };
}

/**
 * In a merged copy, of which its writer may not have heard yet, nobody would look for the comment: it follows the others
 * to the main draft. Whoever looks at what the copy was must still see it there.
 */
function addWhereRead(service: Service, given: NewComment): StoredComment {
  const { store } = service;
  const { draft, root, "snapshot-id": snapshotId, "review-id": reviewId } = given;
  const main = store.get(":drafts", store.get(":scripts", draft["script-id"])?.["master-id"]);
  const staysInSight = !snapshotId || draft.info["include-comments?"];
  return store.transaction(() => {
    const comment = addComment(service, given);
    if (!draft["merged-at"] || !main || root || reviewId || !staysInSight) return comment;
    passComments(service, draft, main, { concerns: ({ id }) => id === comment.id });
    return store.get(":comments", comment.id) ?? comment;
  });
}

function reasonOf({ status, body }: Refusal): string {
  if (status === 404) return "You no longer have access to this draft.";
  return String(body["backend.mutations/error"] ?? "The comment could not be stored.");
}

// The window sends it again until it hears that it was stored or refused.
takesLong(":editor/comment-new");
serveMessage(":editor/comment-new", function* (service, connection, payload) {
  const { store } = service;
  const account = signedInAccount(service, connection);
  const fields = fieldsOf(payload);
  const tempId = requiredUuid(fields, "id");
  try {
    const find = () => store.find(":comments", "temp-key", pairKey(account.id, tempId))[0];
    const read = () => readComment(service, account.id, fields, tempId);
    const anchored = find() ? [] : yield* longerSteps(renewedSince(service, read()));
    // Meanwhile it may have come on another line, and the right may have gone.
    const known = find();
    const comment =
      known ?? addWhereRead(service, { ...read(), anchored, "to-open?": fields["to-open?"] === true });
    const shown = store.get(":drafts", placeOf(store, fields["topic"]).draftId);
    // A window that shows a snapshot gets no pushes, and the first one may have been lost with the line.
    if (shown && (known || !service.presence.watchers(shown.id).has(connection)))
      pushInDraft(service, shown, [comment], 0, [connection]);
    const review = known && reviewOf(store, known);
    if (review) pushInReview(service, review, [comment]);
    connection.send(":comments/stored", { "temp-id": tempId });
    if (!known && comment.info.mentions?.has(assistantAccountId))
      store.afterCommit(() => void answerMention(service, account, comment));
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    connection.send(":comments/refused", { "temp-id": tempId, reason: reasonOf(error) });
  }
});

const LONGEST_DESCRIPTION = 500;

serveMessage(":editor/comment-edit", (service, connection, payload) => {
  const account = signedInAccount(service, connection);
  const fields = fieldsOf(payload);
  const comment = commentFor(service, account.id, requiredId(fields, "comment-id"));
  if (!isChat(comment)) throw notFound();
  const description = optionalText(fields, "chat-description").slice(0, LONGEST_DESCRIPTION);
  saveAndPush(service, { ...comment, info: { ...comment.info, "chat-description": description } });
});

const TYPING_PAUSE = 1000;
const TYPING_LASTS = 5000;

/** When each window's typing was last passed on; no entry while the others don't see it type. */
const typingToldAt = new WeakMap<Connection, number>();

serveMessage(":editor/comment-typing", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  const toldAt = typingToldAt.get(connection);
  const hasEnded = fields["empty?"] === true;
  if (hasEnded ? toldAt === undefined : Date.now() - (toldAt ?? 0) < TYPING_PAUSE) return;
  const account = signedInAccount(service, connection);
  const comment = commentFor(service, account.id, requiredId(fields, "comment-id"));
  if (hasEnded) typingToldAt.delete(connection);
  else typingToldAt.set(connection, Date.now());
  pushTyping(service, rootOf(service.store, comment), account.id, hasEnded ? 0 : TYPING_LASTS);
});
