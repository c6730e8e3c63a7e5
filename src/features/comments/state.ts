import type { Topic } from "@client/core/routes/topics";
import { isNarrowWindow, uiSetting } from "@client/core/state/accessors";
import { setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { SidebarState } from "@client/shell/layout/layout-state";
import type { CommentNews, CommentRecord, HighlightCopy, Visibility } from "@model/comments/records";
import type { Dict, Path } from "@model/data";
import { lookup, type ValueSet } from "@model/data";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import type { PathOperation } from "@model/operations/types";
import type { CommentsIndex, IndexEntry } from "./index/build-index";

/** `[":comments", id]` for a comment's own text, with `":reply"` behind it for the answer to it. */
export type InputPath = readonly [":comments", string] | readonly [":comments", string, ":reply"];

/** Of a thread's answer. It is the same before and after the service has stored the comment, so keys can wait for it. */
export const replyPath = ({ id, info }: CommentRecord): InputPath => [
  ":comments",
  info["temp-id"] ?? id,
  ":reply",
];

/** A root that is being written. */
export type NewComment = {
  readonly id: string;
  readonly "paragraph-id"?: ParagraphId;
  readonly info: { readonly paragraphs: readonly HighlightCopy[] };
  readonly content: RichText;
  readonly visibility: Visibility;
  readonly "composing?": true;
  readonly "idea?"?: boolean;
  /** Beside its paragraph, in a dialog, or among the `rows`. */
  readonly place: ":page" | ":modal" | ":row";
  readonly "change-id"?: number;
  /** Begun before the draft was opened: its input doesn't ask for the keyboard. */
  readonly "found-again?"?: boolean;
};

export type TagChoice = { readonly id: string; readonly label?: string; readonly untagged?: boolean };

export type CommentFilter = {
  readonly "account-id"?: string | null;
  readonly "mentioning-me?"?: boolean;
  readonly tag?: TagChoice | null;
  readonly "show-resolved?"?: boolean;
  /** The rows of the view settings are shown. */
  readonly "open?"?: boolean;
};

export type SortField = ":last-reply-at" | ":inserted-at" | ":page";

export type CommentSettings = { readonly "sort-field"?: string; readonly "hide-deleted-ps?"?: boolean };

export type Picker = {
  readonly kind: ":mention" | ":tag";
  readonly "input-path": Path;
  readonly offset: number;
};

/** Where a comment stands in the text. */
export type CommentPlace = {
  readonly "paragraph-id": ParagraphId;
  readonly offset: number;
  /** Of two on the same words the earlier one comes first. */
  readonly "inserted-at": Date;
};

export type CommentsState = {
  /** The draft whose comments the state holds. */
  readonly "draft-id"?: string;
  /** Set when they are those of a review of it, and no others. */
  readonly "review-id"?: string;
  /** All that the service had up to this mark has been fetched. */
  readonly mark?: number;
  /** The window was subscribed only after the first fetch had gone out. */
  readonly "fetch-again?"?: boolean;
  /** The marks at which comments went, so that an older answer doesn't bring them back. */
  readonly gone?: Dict<string, number>;
  /** The delay with which a rebuilding of the index is on its way. */
  readonly "reindex-due"?: number | null;
  /** Counts the pauses after which commented words were searched exactly. */
  readonly settled?: number;
  readonly "new-comment"?: NewComment | null;
  /** Those begun in the rows of views that show a paragraph's threads, by their paragraphs. */
  readonly rows?: Dict<ParagraphId, NewComment | null>;
  readonly "open-comment-id"?: string | null;
  /** The first comment of the group that is open. */
  readonly "thread-id"?: string | null;
  /** The paragraph whose threads are shown, as on a card of the board. */
  readonly "open?"?: Dict<ParagraphId, boolean> | null;
  /** Asked for before the comments were there. */
  readonly "wanted-id"?: string | null;
  readonly hovered?: ValueSet<string> | null;
  /** The paragraph beside which the pointer is. */
  readonly "offered-id"?: ParagraphId | null;
  readonly filter?: CommentFilter;
  /** Unsent answers by their roots. */
  readonly replies?: Dict<string, RichText | null>;
  readonly editing?: { readonly id: string; readonly content: RichText } | null;
  readonly picker?: Picker | null;
  /** Until when each account counts as typing, by root. */
  readonly writing?: Dict<string, Dict<string, number>>;
  /** Of the comment that was opened last. Previous and next go on from there, also when it is no longer listed. */
  readonly "last-place"?: CommentPlace | null;
};

export type CommentsFetch = {
  readonly comments?: readonly CommentNews[];
  readonly since?: number;
  readonly mark?: number;
  readonly "remote/loading?"?: boolean;
  readonly "remote/error"?: boolean;
};

declare module "@client/core/state/state" {
  interface State {
    /** Those that the open draft shows, without deleted ones. */
    readonly comments?: Dict<string, CommentRecord>;
    readonly "comments/for-draft"?: Dict<string, CommentsFetch>;
  }
  interface EditState {
    readonly comments?: CommentsState;
    readonly "comments-index"?: CommentsIndex;
  }
}

declare module "@client/core/state/account" {
  interface AccountSettings {
    readonly comments?: CommentSettings;
  }
}

const nothing: CommentsState = {};

export const commentsOf = (state: State): CommentsState => state.edit?.comments ?? nothing;

export const commentsOps = (changes: CommentsState): readonly PathOperation[] =>
  setKeysAt([":edit", ":comments"], changes);

export const commentById = (state: State, id: string | null | undefined): CommentRecord | undefined =>
  id ? lookup(state.comments, id) : undefined;

export const indexEntryOf = (state: State, id: string | null | undefined): IndexEntry | undefined =>
  id ? lookup(state.edit?.["comments-index"]?.comments, id) : undefined;

/** Reviewers write for the one who asked them, so they have no private comments. */
export const isReviewTopic = (topic: Topic | undefined): boolean =>
  topic?.[0] === ":reviews" || topic?.[0] === ":reviews-pre";

export const roleMayComment = (role: string | null | undefined, topic: Topic | undefined): boolean =>
  topic?.[0] === ":reviews" || Boolean(role && role !== "readonly");

export const mayComment = (state: State): boolean => roleMayComment(state.edit?.["my-role"], state.topic);

/** In a review, threads are begun by its reviewer until they conclude. */
export function topicTakesThreads(
  topic: Topic | undefined,
  reviews: State["review-info"],
  accountId: string | undefined,
): boolean {
  if (topic?.[0] !== ":reviews") return true;
  const review = lookup(reviews, topic[1]);
  return review?.["reviewer-id"] === accountId && !review?.["resolved-at"];
}

export const takesNewThreads = (state: State): boolean =>
  topicTakesThreads(state.topic, state["review-info"], state["current-account"]?.id);

/** While it is, all commented words are marked, and the markers show faces. */
export const showsCommentsTab = (
  sidebar: SidebarState | undefined,
  isNarrow: unknown,
  narrowTab: unknown,
): boolean =>
  isNarrow ? narrowTab === ":comments" : (sidebar?.tab ?? sidebar?.["last-tab"]) === ":comments";

export const isCommentsTabActive = (state: State): boolean =>
  showsCommentsTab(state.edit?.sidebar, isNarrowWindow(state), uiSetting(state, ":mobile/editor-tab"));

export function wantsCommentsColumn(state: State): boolean {
  const { "new-comment": written, "open-comment-id": openId } = commentsOf(state);
  return (
    isCommentsTabActive(state) ||
    written?.place === ":page" ||
    Boolean(indexEntryOf(state, openId)?.["in-script?"])
  );
}
