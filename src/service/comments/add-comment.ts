import { randomUUID } from "node:crypto";
import type {
  CommentInfo,
  CommentRecord,
  HighlightCopy,
  ImportedThread,
  Visibility,
} from "@model/comments/records";
import { commentContexts, copiesOf, isChat, newCommentTags } from "@model/comments/records";
import type { AnchorCopy } from "@model/comments/renew";
import { setOf, type ValueSet } from "@model/data";
import type { RichText } from "@model/document/rich-text";
import type { Draft } from "@service/drafts/records";
import { othersTurn } from "@service/in-turns";
import { notify } from "@service/notifications/notify";
import { collaboratorsOf } from "@service/sharing/access";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import { addAnchors } from "./anchors";
import { checkedMentions, checkedTags, refuseMuchQuoted } from "./checks";
import { reviewOf } from "./in-reviews";
import { pushTyping, saveAndPush } from "./push";
import type { StoredComment } from "./records";
import { nextMark, pairKey } from "./records";
import { draftsShowing, seesComment } from "./visibility";

export type NewComment = Pick<
  CommentRecord,
  "account-id" | "content" | "topic" | "snapshot-id" | "review-id"
> & {
  readonly draft: Draft;
  readonly root?: StoredComment;
  readonly visibility?: Visibility;
  readonly info: CommentInfo & { readonly "temp-id": string };
  /** The change of the draft at which the copies were made. */
  readonly "change-id"?: number | undefined;
  /** The copies as the draft has the words by now. */
  readonly anchored?: readonly AnchorCopy[];
  readonly "to-open?"?: boolean;
};

/** Everybody with a grant that reaches the comment, and the reviewer who began its thread. */
export function audienceOf(service: Service, comment: StoredComment): string[] {
  const { store } = service;
  const script = store.get(":scripts", comment["script-id"]);
  const grantees = script ? collaboratorsOf(store, script, draftsShowing(store, comment)) : [];
  const ids = new Set(grantees.map((grant) => grant["account-id"]));
  const reviewerId = reviewOf(store, comment)?.["reviewer-id"];
  if (reviewerId) ids.add(reviewerId);
  return [...ids].filter((id) => seesComment(service, id, comment));
}

export function notifyOfComment(
  service: Service,
  comment: StoredComment,
  concerns: (accountId: string) => boolean = () => true,
): void {
  if (isChat(comment)) return;
  const cause = {
    "performer-id": comment["account-id"],
    "draft-id": comment["draft-id"],
    "comment-id": comment.id,
    info: { "reply-to": comment["reply-to"] },
  };
  const isMentioned = (id: string) => Boolean(comment.info.mentions?.has(id));
  const audience = audienceOf(service, comment).filter(concerns);
  notify(service, { ...cause, kind: "comment-mention" }, audience.filter(isMentioned));
  notify(
    service,
    { ...cause, kind: "comment-new" },
    audience.filter((id) => !isMentioned(id)),
  );
}

/** Stores a comment, and tells the windows that show its draft. */
function keepComment(
  service: Service,
  { draft, root, "change-id": _changeId, anchored, "to-open?": isToOpen, ...own }: NewComment,
  tagIds: ValueSet<string>,
): StoredComment {
  const { store } = service;
  const copies = copiesOf(own);
  const serial = nextMark(store, draft["script-id"]);
  const comment: StoredComment = {
    ...own,
    id: newId(),
    "draft-id": draft.id,
    "script-id": draft["script-id"],
    "reply-to": root?.id,
    "review-id": root ? root["review-id"] : own["review-id"],
    "temp-key": pairKey(own["account-id"], own.info["temp-id"]),
    ...(copies[0] && { "paragraph-id": copies[0].id, "paragraph-contexts": commentContexts(copies) }),
    info: { ...own.info, mentions: checkedMentions(store, draft.id, own.content) },
    "tag-ids": tagIds,
    "inserted-at": new Date(),
    serial,
    mark: serial,
  };
  addAnchors(service, comment, anchored);
  if (!root) return saveAndPush(service, comment)[0]!;
  // Who answers and then resolves may be heard in the other order.
  const isSettled = isToOpen && root["resolved-by"] === own["account-id"];
  const opens = root["resolved-at"] && !isSettled;
  // Threads are listed and filtered by their roots, so a tag in a reply tags the root. A resolved thread is hidden,
  // and nobody would see the answer.
  const answered =
    tagIds.size > 0 || opens
      ? [
          {
            ...root,
            "tag-ids": tagIds.with(root["tag-ids"] ?? []),
            "resolved-at": opens ? undefined : root["resolved-at"],
          },
        ]
      : [];
  return saveAndPush(service, comment, ...answered)[0]!;
}

/** Stores a comment whose writer's right has been checked, and tells everybody whom it concerns. */
export function addComment(
  service: Service,
  given: NewComment,
  concerns?: (accountId: string) => boolean,
): StoredComment {
  const { store } = service;
  const { draft, root, "account-id": accountId } = given;
  refuseMuchQuoted(store, draft.id, accountId, copiesOf(given));
  const tagIds = checkedTags(store, draft["script-id"], newCommentTags(given.content, root));
  return store.transaction(() => {
    const saved = keepComment(service, given, tagIds);
    if (root) pushTyping(service, root, accountId, 0);
    notifyOfComment(service, saved, concerns);
    return saved;
  });
}

/** Each transaction waits for the disk. */
const THREADS_AT_ONCE = 20;

/** Stores the threads that a file has brought along. They are no news to anybody. */
export async function addImportedThreads(
  service: Service,
  draft: Draft,
  accountId: string,
  threads: readonly ImportedThread[],
): Promise<void> {
  const common = { draft, "account-id": accountId, topic: [":drafts", draft.id] };
  const keep = (content: RichText, more: Partial<NewComment>, copies?: readonly HighlightCopy[]) => {
    const info = { "temp-id": randomUUID(), ...(copies && { paragraphs: copies }) };
    return keepComment(service, { ...common, content, info, ...more }, setOf());
  };
  for (let start = 0; start < threads.length; start += THREADS_AT_ONCE) {
    service.store.transaction(() => {
      for (const { content, copies, replies, ...thread } of threads.slice(start, start + THREADS_AT_ONCE)) {
        const root = keep(content, { visibility: ":public" }, copies);
        for (const reply of replies) keep(reply, { root });
        if (thread["resolved?"]) saveAndPush(service, { ...root, "resolved-at": new Date() });
      }
    });
    await othersTurn();
  }
}
