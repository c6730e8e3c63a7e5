import type { CommentRecord } from "@model/comments/records";
import { byArrival, isChat, isOpenRoot } from "@model/comments/records";
import type { AnchorCopy } from "@model/comments/renew";
import { forgetWith } from "@service/accounts/forgetting";
import type { Store } from "@service/storage/store";
import { recordKind } from "@service/storage/store";

export type StoredComment = CommentRecord & {
  readonly "script-id": string;
  readonly serial: number;
  readonly mark: number;
  /** Its writer's account and its temporary id, by which a comment that is sent twice is stored once. */
  readonly "temp-key": string;
  /** The script's id while it is an open thread, so that counting needn't read the others. */
  readonly "open-in"?: string;
  /** The mark at which it was last made private. */
  readonly "hidden-at"?: number;
  /** Who resolved it last. */
  readonly "resolved-by"?: string;
};

export type StoredTag = {
  readonly id: string;
  readonly "script-id": string;
  readonly label: string;
  readonly color: string;
  readonly "inserted-at": Date;
  readonly "deleted-at"?: Date;
};

/** Where the words of a comment stand in one draft. */
export type Anchor = {
  readonly "draft-id": string;
  readonly "comment-id": string;
  readonly copies: readonly AnchorCopy[];
  readonly mark: number;
};

/** How far an account has read a thread. */
export type Reading = {
  readonly "account-id": string;
  readonly "draft-id": string;
  readonly serial: number;
  readonly mark: number;
};

declare module "@service/storage/store" {
  interface Records {
    ":comments": StoredComment;
    ":custom-tags": StoredTag;
    ":comment-anchors": Anchor;
    ":comment-readings": Reading;
    /** By script: counts the changes of all of the above but the tags. */
    ":comment-marks": { readonly "script-id": string; readonly mark: number };
  }
}

recordKind(":comments", ["draft-id", "script-id", "reply-to", "review-id", "temp-key", "open-in"]);
recordKind(":custom-tags", ["script-id"]);
recordKind(":comment-anchors", ["draft-id"]);
recordKind(":comment-readings", ["account-id", "draft-id"]);
recordKind(":comment-marks", ["script-id"]);

forgetWith(":drafts", ":comments", "draft-id");
forgetWith(":drafts", ":comment-anchors", "draft-id");
forgetWith(":drafts", ":comment-readings", "draft-id");
forgetWith(":accounts", ":comment-readings", "account-id");
forgetWith(":scripts", ":custom-tags", "script-id");
forgetWith(":scripts", ":comment-marks", "script-id");

/** Without what only the service needs. */
export function recordOf(comment: StoredComment): CommentRecord {
  const {
    "script-id": _,
    "temp-key": _key,
    "open-in": _open,
    "hidden-at": _hidden,
    "resolved-by": _resolver,
    ...record
  } = comment;
  return record;
}

export const pairKey = (first: string, second: string): string => `${first} ${second}`;

export const lastMark = (store: Store, scriptId: string): number =>
  store.get(":comment-marks", scriptId)?.mark ?? 0;

/**
 * Windows ask for what is newer than they know, also after a backup was put in place, whose last mark is older. So that
 * later ones are newer than any that a window has, they follow the clock.
 */
export const markAhead = (store: Store, scriptId: string): number =>
  Math.max(lastMark(store, scriptId) + 1, Date.now());

export const nextMark = (store: Store, scriptId: string): number =>
  store.put(":comment-marks", scriptId, { "script-id": scriptId, mark: markAhead(store, scriptId) }).mark;

/** Stores a comment under a new mark, so that whoever fetches next gets it. */
export function saveComment(
  store: Store,
  comment: StoredComment,
  mark = nextMark(store, comment["script-id"]),
): StoredComment {
  const openIn = isOpenRoot(comment) && !isChat(comment) ? comment["script-id"] : undefined;
  return store.put(":comments", comment.id, { ...comment, mark, "open-in": openIn });
}

export const rootOf = (store: Store, comment: StoredComment): StoredComment =>
  store.get(":comments", comment["reply-to"]) ?? comment;

export const repliesTo = (store: Store, root: StoredComment): StoredComment[] =>
  store
    .find(":comments", "reply-to", root.id)
    .filter((reply) => !reply["deleted-at"])
    .sort(byArrival);

export const tagsOfScript = (store: Store, scriptId: string): StoredTag[] =>
  store
    .find(":custom-tags", "script-id", scriptId)
    .filter((tag) => !tag["deleted-at"])
    .sort((a, b) => a["inserted-at"].getTime() - b["inserted-at"].getTime());
