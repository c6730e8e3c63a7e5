// Who sees a comment, and as what. Fetching, pushing, typing, counts, exports and notifications all ask here.

import type { CommentNews, CommentRecord } from "@model/comments/records";
import { byArrival, copiesOf, isChat, rootIdOf } from "@model/comments/records";
import { has } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { isHidden } from "@model/merge/shown-part";
import { implies, roles } from "@model/sharing/roles";
import type { Draft } from "@service/drafts/records";
import { notFound, tooWeak } from "@service/requests/request-checks";
import { roleInDraft } from "@service/sharing/access";
import type { Service } from "@service/start";
import type { Store } from "@service/storage/store";
import { isOfOwnReview, isWithheld } from "./in-reviews";
import type { Anchor, Reading, StoredComment } from "./records";
import { pairKey, recordOf, rootOf } from "./records";

/** The drafts whose comments this one shows: itself, and the main draft if it was copied with them. */
export function sourceDraftIds(store: Store, draft: Draft): readonly string[] {
  const mainId = store.get(":scripts", draft["script-id"])?.["master-id"];
  return !draft.master && mainId && draft.info["include-comments?"] ? [draft.id, mainId] : [draft.id];
}

export const draftsShowing = (store: Store, comment: StoredComment): Draft[] =>
  store
    .find(":drafts", "script-id", comment["script-id"])
    .filter((draft) => sourceDraftIds(store, draft).includes(comment["draft-id"]));

export const anchorOf = (store: Store, draftId: string, comment: CommentRecord): Anchor | undefined =>
  copiesOf(comment).length > 0 ? store.get(":comment-anchors", pairKey(draftId, comment.id)) : undefined;

/** One account in one draft. It looks its rights up once, so make a new one for each request. */
export function commentReader({ store, documents }: Service, accountId: string, draft: Draft) {
  const sources = sourceDraftIds(store, draft);
  const readable = sources.filter((id) => roleInDraft(store, accountId, id));
  const readings = new Map<string, Reading | undefined>();

  function readingOf(comment: StoredComment): Reading | undefined {
    const rootId = rootIdOf(comment);
    if (!readings.has(rootId))
      readings.set(rootId, store.get(":comment-readings", pairKey(accountId, rootId)));
    return readings.get(rootId);
  }

  /** Copies quote the text, so they show only what this draft shows as well. */
  function isAboutThisText(root: StoredComment): boolean {
    const copies = anchorOf(store, draft.id, root)?.copies ?? copiesOf(root);
    const { document } = documents.head(draft.id);
    const parts = draft.info["excerpt-config"];
    const isShown = (id: ParagraphId) => has(document.paragraphs, id) && !isHidden(document, parts, id);
    return copies.length > 0 && copies.every(({ id }) => isShown(id));
  }

  /** Whether the thread is among this draft's for the reader, whoever it is meant for. */
  function reaches(root: StoredComment): boolean {
    if (isWithheld(store, root)) return false;
    if (!readable.includes(draft.id) || !sources.includes(root["draft-id"])) return false;
    if (root["draft-id"] === draft.id) return true;
    if (isChat(root)) return false;
    // A private copy may be shared later, without a word about the main draft's comments.
    const isForAll = draft.info["include-comments?"] !== ":members";
    return readable.includes(root["draft-id"]) || (isForAll && isAboutThisText(root));
  }

  const isMeantForReader = (root: StoredComment) =>
    root.visibility !== ":private" || root["account-id"] === accountId;

  function sees(comment: StoredComment): boolean {
    const root = rootOf(store, comment);
    return !comment["deleted-at"] && reaches(root) && isMeantForReader(root);
  }

  function view(comment: StoredComment): CommentRecord {
    const anchor = anchorOf(store, draft.id, comment);
    const reading = readingOf(comment);
    const copies = anchor?.copies.map(({ taken: _taken, ...copy }) => copy);
    const isUnread = comment["account-id"] !== accountId && comment.serial > (reading?.serial ?? 0);
    return {
      ...recordOf(comment),
      ...(copies && { "paragraph-id": copies[0]?.id, info: { ...comment.info, paragraphs: copies } }),
      ...(isUnread && { unread: true }),
      mark: Math.max(comment.mark, anchor?.mark ?? 0, reading?.mark ?? 0),
    };
  }

  /** What is new about the comment for somebody who knows all up to that mark. */
  function news(comment: StoredComment, since: number): CommentNews | undefined {
    if (sees(comment)) {
      const seen = view(comment);
      return seen.mark! > since ? seen : undefined;
    }
    const root = rootOf(store, comment);
    // Of what was private all along, others don't even learn the id.
    const goneAt = isMeantForReader(root) ? comment.mark : (root["hidden-at"] ?? 0);
    const wasKnown = since > 0 && goneAt > since && comment.serial < goneAt && reaches(root);
    return wasKnown ? { id: comment.id, mark: comment.mark, "gone?": true } : undefined;
  }

  return { sees, view, news };
}

export const commentsShownIn = (store: Store, draft: Draft): StoredComment[] =>
  sourceDraftIds(store, draft).flatMap((id) => store.find(":comments", "draft-id", id));

/** The comments and replies that the account sees in the draft, oldest first, with their copies of that draft. */
export function commentsIn(service: Service, accountId: string, draft: Draft): CommentRecord[] {
  const reader = commentReader(service, accountId, draft);
  return commentsShownIn(service.store, draft).filter(reader.sees).map(reader.view).sort(byArrival);
}

/** Where the account comes upon the comment: first in the draft that it belongs to. */
export const draftsWhereSeen = (service: Service, accountId: string, comment: StoredComment): Draft[] =>
  draftsShowing(service.store, comment)
    .filter((draft) => commentReader(service, accountId, draft).sees(comment))
    .sort((a, b) => Number(b.id === comment["draft-id"]) - Number(a.id === comment["draft-id"]));

export const seesComment = (service: Service, accountId: string, comment: StoredComment): boolean =>
  (!comment["deleted-at"] && isOfOwnReview(service.store, accountId, comment)) ||
  draftsShowing(service.store, comment).some((draft) =>
    commentReader(service, accountId, draft).sees(comment),
  );

/** The open threads that the account sees in these drafts of a script. */
export function openThreadIds(service: Service, accountId: string, drafts: readonly Draft[]): string[] {
  const open = service.store.find(":comments", "open-in", drafts[0]?.["script-id"]);
  const readers = open.length > 0 ? drafts.map((draft) => commentReader(service, accountId, draft)) : [];
  return open.filter((root) => readers.some((reader) => reader.sees(root))).map(({ id }) => id);
}

/** A comment that the account sees, with its strongest role in the drafts where it does, or as its reviewer. */
export function commentWithRole(service: Service, accountId: string, id: string) {
  const { store } = service;
  const comment = store.get(":comments", id);
  if (!comment || !seesComment(service, accountId, comment)) throw notFound();
  const held = draftsWhereSeen(service, accountId, comment).map((draft) =>
    roleInDraft(store, accountId, draft.id),
  );
  const role = roles.find((each) => held.includes(each)) ?? "readonly";
  return { comment, role: isOfOwnReview(store, accountId, comment) ? "comment" : role };
}

/** The same for who may take part in its thread. */
export function commentFor(service: Service, accountId: string, id: string): StoredComment {
  const { comment, role } = commentWithRole(service, accountId, id);
  if (!implies(role, "comment")) throw tooWeak();
  return comment;
}
