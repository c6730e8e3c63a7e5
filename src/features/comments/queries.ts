import type { Topic } from "@client/core/routes/topics";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import type { CommentRecord, HighlightCopy } from "@model/comments/records";
import { lookup, type ValueSet } from "@model/data";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import type { IndexEntry, ParagraphComments, ParagraphStats } from "./index/build-index";
import type { CommentFilter, CommentSettings, CommentsFetch, NewComment, Picker } from "./state";
import { isReviewTopic, roleMayComment, showsCommentsTab, topicTakesThreads } from "./state";

export type ShownComment = CommentRecord & Partial<IndexEntry>;

declare module "@client/core/views/queries" {
  interface Queries {
    ":comments/record": (id: string) => CommentRecord | undefined;
    ":comments/index-entry": (id: string) => IndexEntry | undefined;
    /** The record with its index entry. */
    ":comments/by-id": (id: string) => ShownComment | undefined;
    ":comments/indexed?": () => boolean | undefined;
    ":comments/of-paragraph": (id: ParagraphId) => ParagraphComments | undefined;
    ":comments/paragraph-stats": (id: ParagraphId) => ParagraphStats | undefined;
    ":comments/roots-for-paragraph-id": (id: ParagraphId) => readonly string[] | undefined;
    /** The ids of the open threads in an item of the navigation. */
    ":comments/of-nav-item": (id: ParagraphId) => readonly string[] | undefined;
    /** Also of what the filter leaves out. */
    ":comments/all-ids": () => readonly string[] | undefined;
    ":comments/chat-ids": () => readonly string[] | undefined;
    ":comments/sidebar-ids": () => readonly string[] | undefined;
    ":comments/draft-id": () => string | undefined;
    ":comments/for-draft-fetch": (draftId: string) => CommentsFetch | undefined;
    ":comments/filter": () => CommentFilter | undefined;
    ":comments/new": () => NewComment | null | undefined;
    /** What is being written in the row of a paragraph. */
    ":comments/row": (id: ParagraphId) => NewComment | null | undefined;
    ":comments/new-open?": () => boolean | undefined;
    ":comments/new-id": () => string | undefined;
    ":comments/new-place": () => NewComment["place"] | undefined;
    ":comments/new-copies": () => readonly HighlightCopy[] | undefined;
    ":comments/open-comment-id": () => string | null | undefined;
    ":comments/open?": (id: string) => boolean;
    ":comments/paragraph-open?": (id: ParagraphId) => boolean | undefined;
    ":comments/thread-id": () => string | null | undefined;
    ":comments/hovered": () => ValueSet<string> | null | undefined;
    ":comments/hovered?": (id: string) => boolean;
    ":comments/offered-id": () => ParagraphId | null | undefined;
    ":comments/settled": () => number | undefined;
    ":comments/reply-content": (rootId: string) => RichText | null | undefined;
    ":comments/edit-comment-id": () => string | undefined;
    ":comments/edit-content": () => RichText | undefined;
    ":comments/picker": () => Picker | null | undefined;
    ":comments/may-comment?": () => boolean;
    /** Whether to offer the beginning of a thread. Who may comment can answer also where it isn't. */
    ":comments/takes-new?": () => boolean;
    ":comments/public-only?": () => boolean;
    /** Those of a review show to nobody else until it is concluded. */
    ":comments/withheld?": () => boolean;
    ":comments/tab-active?": () => boolean;
    ":comments/settings": () => CommentSettings | undefined;
  }
}

const own = [":edit", ":comments"] as const;
const index = [":edit", ":comments-index"] as const;

pathQueries({
  ":comments/record": (id) => [":comments", id],
  ":comments/index-entry": (id) => [...index, ":comments", id],
  ":comments/indexed?": [...index, ":loaded?"],
  ":comments/of-paragraph": (id) => [...index, ":paragraphs", id],
  ":comments/paragraph-stats": (id) => [...index, ":paragraphs", id, ":stats"],
  ":comments/roots-for-paragraph-id": (id) => [...index, ":paragraphs", id, ":root-ids"],
  ":comments/of-nav-item": (id) => [...index, ":nav-items", id],
  ":comments/all-ids": [...index, ":threads"],
  ":comments/chat-ids": [...index, ":chat-ids"],
  ":comments/sidebar-ids": [...index, ":roots"],
  ":comments/draft-id": [...own, ":draft-id"],
  ":comments/for-draft-fetch": (draftId) => [":comments/for-draft", draftId],
  ":comments/filter": [...own, ":filter"],
  ":comments/new": [...own, ":new-comment"],
  ":comments/row": (id) => [...own, ":rows", id],
  ":comments/new-open?": [...own, ":new-comment", ":composing?"],
  ":comments/new-id": [...own, ":new-comment", ":id"],
  ":comments/new-place": [...own, ":new-comment", ":place"],
  ":comments/new-copies": [...own, ":new-comment", ":info", ":paragraphs"],
  ":comments/open-comment-id": [...own, ":open-comment-id"],
  ":comments/paragraph-open?": (id) => [...own, ":open?", id],
  ":comments/thread-id": [...own, ":thread-id"],
  ":comments/hovered": [...own, ":hovered"],
  ":comments/offered-id": [...own, ":offered-id"],
  ":comments/settled": [...own, ":settled"],
  ":comments/reply-content": (rootId) => [...own, ":replies", rootId],
  ":comments/edit-comment-id": [...own, ":editing", ":id"],
  ":comments/edit-content": [...own, ":editing", ":content"],
  ":comments/picker": [...own, ":picker"],
  ":comments/settings": [":current-account", ":settings", ":comments"],
});

query(":comments/by-id", (id) => ({
  inputs: [question(":comments/record", id), question(":comments/index-entry", id)],
  derive: (record: CommentRecord | undefined, entry: IndexEntry | undefined) =>
    record && entry ? { ...entry, ...record } : record,
}));

query(":comments/open?", (id) => ({
  inputs: [question(":comments/open-comment-id")],
  derive: (openId: string | null | undefined) => openId === id,
}));

query(":comments/hovered?", (id) => ({
  inputs: [question(":comments/hovered")],
  derive: (hovered: ValueSet<string> | null | undefined) => Boolean(hovered?.has(id)),
}));

query(":comments/may-comment?", () => ({
  inputs: [question(":drafts/my-role"), question(":topic")],
  derive: roleMayComment,
}));

query(":comments/takes-new?", () => ({
  inputs: [
    question(":comments/may-comment?"),
    question(":topic"),
    question(":reviews/all"),
    question(":rights/account-id"),
  ],
  derive: (
    mayComment: boolean,
    topic: Topic | undefined,
    reviews: State["review-info"],
    accountId: string | undefined,
  ) => mayComment && topicTakesThreads(topic, reviews, accountId),
}));

query(":comments/public-only?", () => ({ inputs: [question(":topic")], derive: isReviewTopic }));

query(":comments/withheld?", () => ({
  inputs: [question(":topic"), question(":reviews/all")],
  derive: (topic: Topic | undefined, reviews: State["review-info"]) =>
    topic?.[0] === ":reviews" && !lookup(reviews, topic[1])?.["resolved-at"],
}));

query(":comments/tab-active?", () => ({
  inputs: [
    question(":sidebar-left"),
    question(":window/narrow?"),
    question(":ui/setting-value", ":mobile/editor-tab"),
  ],
  derive: showsCommentsTab,
}));
