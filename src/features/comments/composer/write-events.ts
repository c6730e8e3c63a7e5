// Writing a comment, a reply or a change of one, from its start until it is sent or dropped.

import type { ServiceMessage } from "@client/core/channels/realtime-channel";
import { refusalText } from "@client/core/errors/refusal-text";
import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import type { AppEvent, HandlerContext } from "@client/core/loop/events";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isMultiParagraphSelection, isNarrowWindow, isUiToggled } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { clearSelection } from "@client/editing/focus/focus-events";
import { focusedId } from "@client/editing/focus/focus-ops";
import { coversPage } from "@client/shell/layout/layout-state";
import { sidebarModes } from "@client/shell/sidebar/panels";
import type { CommentRecord, HighlightCopy, Visibility } from "@model/comments/records";
import {
  commentContexts,
  copiesOf,
  isBlankComment,
  isChat,
  MOST_COPIES,
  mentionedIds,
  newCommentTags,
} from "@model/comments/records";
import { indexOfId, lookup, values } from "@model/data";
import { orderIds, paragraphById } from "@model/document/paragraph";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import { emptyRichText, joinAllRichTexts, splitRichText } from "@model/document/rich-text";
import type { PathOperation } from "@model/operations/types";
import { chatOps } from "../chat/state";
import { shownDraftId } from "../loading";
import type { NewComment } from "../state";
import { commentById, commentsOf, commentsOps, mayComment, takesNewThreads } from "../state";
import { isAnythingOpen } from "../thread/open-events";
import { selectedCopies, wholeCopies } from "./selected-copies";

/** Names the input: that of the new comment, the row of a paragraph, or with `reply?` the one that answers a root. */
export type OfInput = {
  readonly "comment-id"?: string;
  readonly "paragraph-id"?: ParagraphId;
  readonly "reply?"?: boolean;
};

declare module "@client/core/loop/events" {
  interface Events {
    /** Without paragraphs, and as an idea, it is about the whole draft. */
    ":comments/start-thread": { readonly paragraphs?: readonly HighlightCopy[]; readonly "idea?"?: boolean };
    /** About the selection, else the named or the focused paragraph. */
    ":comments/start-focused": { readonly "paragraph-id"?: ParagraphId; readonly "from-menu?"?: boolean };
    /** In the row of a paragraph the first letter starts a comment on all of it. */
    ":comments/set-new-content": OfInput & { readonly content: RichText };
    ":comments/set-new-visibility": { readonly visibility: Visibility };
    /** A chat brings its text along. */
    ":comments/submit": OfInput & { readonly content?: RichText; readonly "quote-id"?: string };
    /** With a paragraph, what is written in its row. */
    ":comments/cancel-new": { readonly "paragraph-id"?: ParagraphId } | null;
    ":comments/cancel-reply": { readonly "comment-id": string };
    /** An input has the keyboard, and the text has none. */
    ":comments/input-focused": null;
    /** The service didn't take it: the words return to where they were written. */
    ":comments/give-back": { readonly comment: CommentRecord; readonly reason: string };
  }
}

export const recalculate = event(":layout/recalculate-format");

const replyOp = (rootId: string, content: RichText | null): PathOperation =>
  setAt([":edit", ":comments", ":replies", rootId], content);

const rowOp = (id: ParagraphId, written: NewComment | null): PathOperation =>
  setAt([":edit", ":comments", ":rows", id], written);

export const isOnPage = (state: State, id: ParagraphId | undefined): boolean =>
  id !== undefined && !isUiToggled(state, ":outline/board?") && indexOfId(orderIds(state), id) >= 0;

const leavingText = (state: State): Effects => ({
  "dispatch-after": [
    event(":text-format-menu/close"),
    ...clearSelection(state),
    event(":focus/blur"),
    event(":focus/unset"),
  ],
});

handle(":comments/input-focused", ({ state }) =>
  focusedId(state) || isMultiParagraphSelection(state) ? leavingText(state) : undefined,
);

const newComment = (state: State, id: string, copies: readonly HighlightCopy[]): NewComment => ({
  id,
  "paragraph-id": copies[0]?.id,
  info: { paragraphs: copies },
  content: emptyRichText,
  visibility: ":public",
  "composing?": true,
  place: isOnPage(state, copies[0]?.id) ? ":page" : ":modal",
  "change-id": state.outbox?.["base-id"],
});

handle(":comments/start-thread", ({ state, newId, text, event: again }, asked) => {
  const { paragraphs = [], "idea?": isIdea } = asked ?? {};
  if (!mayComment(state)) {
    const message = text("comments/read-only", "You can read this draft, but not comment on it.");
    return { dispatch: [event(":notifications/flash", { message })] };
  }
  if (!takesNewThreads(state)) {
    const message = text(
      "comments/review-closed",
      "Only the reviewer adds comments here, until they conclude.",
    );
    return { dispatch: [event(":notifications/flash", { message })] };
  }
  if (isAnythingOpen(state)) return { dispatch: [event(":comments/?close", { "after-events": [again] })] };
  const written = { ...newComment(state, newId(), paragraphs.slice(0, MOST_COPIES)), "idea?": isIdea };
  const message = text(
    "comments/too-many-paragraphs",
    "Comments only support up to 128 paragraphs. We have reduced the selection to the first 128 for you.",
  );
  return mergeEffects(leavingText(state), {
    "apply-ops": commentsOps({ "new-comment": written, "offered-id": null, "wanted-id": null }),
    dispatch: eventList(
      recalculate,
      written.place === ":page" &&
        event(":focus/scroll-to", { "paragraph-id": written["paragraph-id"], "main?": true }),
      state.edit?.["sidebar-right"]?.mode === ":table-read" &&
        sidebarModes.get(":table-read")?.close({ "close?": true }),
      paragraphs.length > MOST_COPIES && event(":notifications/show", { kind: ":warn", message }),
    ),
  });
});

handle(":comments/start-focused", ({ state }, asked) => ({
  dispatch: [event(":comments/start-thread", { paragraphs: selectedCopies(state, asked?.["paragraph-id"]) })],
}));

export const typingMessage = (state: State, rootId: string, content: RichText): ServiceMessage => [
  ":editor/comment-typing",
  { "comment-id": rootId, "empty?": content.t === "", topic: state.topic },
];

handle(":comments/set-new-content", ({ state, newId }, { "comment-id": id, content, ...input }) => {
  if (input["reply?"] && id)
    return { "apply-ops": [replyOp(id, content)], backend: [typingMessage(state, id, content)] };
  const { "new-comment": written, rows } = commentsOf(state);
  const rowId = input["paragraph-id"];
  if (rowId) {
    // Deleted a moment ago, it has no words to quote.
    const paragraph = paragraphById(state, rowId);
    const begun = lookup(rows, rowId) ?? newComment(state, newId(), paragraph ? wholeCopies(paragraph) : []);
    return { "apply-ops": [rowOp(rowId, { ...begun, place: ":row", content })] };
  }
  return written ? { "apply-ops": commentsOps({ "new-comment": { ...written, content } }) } : undefined;
});

handle(":comments/set-new-visibility", ({ state }, { visibility }) => {
  const written = commentsOf(state)["new-comment"];
  return written ? { "apply-ops": commentsOps({ "new-comment": { ...written, visibility } }) } : undefined;
});

handle(":comments/cancel-new", (_, input) => {
  const paragraphId = input?.["paragraph-id"];
  if (paragraphId) return { "apply-ops": [rowOp(paragraphId, null), ...commentsOps({ picker: null })] };
  return { "apply-ops": commentsOps({ "new-comment": null, picker: null }), dispatch: [recalculate] };
});

handle(":comments/cancel-reply", ({ state }, { "comment-id": id }) => ({
  "apply-ops": [replyOp(id, null)],
  backend: [typingMessage(state, id, emptyRichText)],
}));

/** The events that show a new record at once and bring it to the service. */
export function sendingEvents(
  { state, now }: HandlerContext,
  given: Pick<CommentRecord, "id" | "content" | "info"> & Partial<CommentRecord>,
): readonly AppEvent[] {
  // Whoever has tried to send it with Enter wants no empty lines.
  const { length } = given.content.t.replace(/\n+$/, "");
  const comment: CommentRecord = {
    ...given,
    content: splitRichText(given.content, length)[0],
    "account-id": state["current-account"]?.id ?? "",
    "draft-id": shownDraftId(state) ?? "",
    topic: state.topic,
    info: { ...given.info, mentions: mentionedIds(given.content) },
    "tag-ids": newCommentTags(given.content, commentById(state, given["reply-to"])),
    // Messages that are sent in one millisecond keep their order.
    "inserted-at": new Date(
      Math.max(
        now,
        ...Array.from(values(state["unsent-comments"]), (each) => each["inserted-at"].getTime() + 1),
      ),
    ),
    "pending?": true,
  };
  return [
    event(":comments/send", { message: [":editor/comment-new", comment] }),
    event(":comments/add", comment),
  ];
}

/** Beside no line, a comment is only seen in the list. Where that would lie over the text, the writer is told so. */
function showingInList({ state, text }: HandlerContext): AppEvent {
  if (!isNarrowWindow(state) && !coversPage(state, "sidebar"))
    return event(":sidebar/open", { tab: ":comments" });
  const message = text("comments/in-list", "Your comment is in the list of comments");
  return event(":notifications/flash", { message });
}

handle(":comments/submit", (context, { "comment-id": rootId, "quote-id": quoteId, ...input }) => {
  const { "new-comment": started, rows, replies } = commentsOf(context.state);
  if (input["reply?"] && rootId) {
    const content = input.content ?? lookup(replies, rootId);
    if (!content || isBlankComment(content)) return;
    const reply = {
      id: context.newId(),
      "reply-to": rootId,
      content,
      info: { "quote-id": quoteId },
      "to-open?": !commentById(context.state, rootId)?.["resolved-at"],
    };
    return { "apply-ops": [replyOp(rootId, null)], "dispatch-after": sendingEvents(context, reply) };
  }
  const rowId = input["paragraph-id"];
  const written = rowId ? lookup(rows, rowId) : started;
  if (!written || isBlankComment(written.content)) return;
  const { content, info, visibility, "paragraph-id": paragraphId, "change-id": changeId } = written;
  // Another window may have found the same beginning, and gone on with it in its own way.
  const id = context.newId();
  const place = {
    "paragraph-id": paragraphId,
    "paragraph-contexts": commentContexts(info.paragraphs),
    "change-id": changeId,
  };
  return {
    "dispatch-after": eventList(
      ...sendingEvents(context, { id, content, info, visibility, ...place }),
      rowId ? event(":comments/cancel-new", { "paragraph-id": rowId }) : event(":comments/close"),
      !paragraphId && showingInList(context),
    ),
  };
});

const followedBy = (first: RichText, second: RichText | null | undefined): RichText =>
  second?.t ? joinAllRichTexts("\n", [first, second]) : first;

/** Where the words can be sent from again; nothing when this window has no such place. */
function returning(state: State, comment: CommentRecord, id: string): Effects | undefined {
  const { "draft-id": draftId, "new-comment": written, replies } = commentsOf(state);
  if (comment["draft-id"] !== draftId || !mayComment(state)) return undefined;
  const root = commentById(state, comment["reply-to"]);
  if (root && isChat(root))
    return { "apply-ops": chatOps({ draft: followedBy(comment.content, state.edit?.chat?.draft) }) };
  if (root) {
    return {
      "apply-ops": [replyOp(root.id, followedBy(comment.content, lookup(replies, root.id)))],
      dispatch: isAnythingOpen(state)
        ? []
        : [event(":comments/open", { "comment-id": root.id, "no-focus?": true })],
    };
  }
  if (written) return undefined;
  const again = { ...newComment(state, id, copiesOf(comment)), content: comment.content };
  return {
    "apply-ops": commentsOps({ "new-comment": { ...again, visibility: comment.visibility ?? ":public" } }),
    dispatch: [recalculate],
  };
}

handle(":comments/give-back", ({ state, text, newId }, { comment, reason }) => {
  const title = text("comments/not-sent", "Your comment was not sent");
  const back = isBlankComment(comment.content) ? {} : returning(state, comment, newId());
  const kept = {
    message: `${refusalText(text, reason)} “${comment.content.t.slice(0, 300)}”`,
    button: {
      label: text("comments/copy-text", "Copy text"),
      event: event(":clipboard/copy", { text: comment.content.t }),
    },
  };
  return mergeEffects(back, {
    dispatch: [
      event(":notifications/show", { kind: ":error", title, ...(back ? { message: reason } : kept) }),
    ],
  });
});
