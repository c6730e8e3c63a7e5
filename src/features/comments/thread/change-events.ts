// Changes of stored comments. Each shows at once, names the state that it wants, and is taken back when refused.

import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import type { Action } from "@client/core/records/mutations";
import { action } from "@client/core/records/mutations";
import { setAt } from "@client/core/state/set-at";
import type { Notice } from "@client/ui/overlays/notice-events";
import type { CommentRecord, Visibility } from "@model/comments/records";
import {
  isBlankComment,
  isChat,
  reactorsOf,
  rootIdOf,
  withMember,
  withReaction,
} from "@model/comments/records";
import { equal, lookup, putAll } from "@model/data";
import type { RichText } from "@model/document/rich-text";
import { recalculate } from "../composer/write-events";
import { commentById, commentsOf, commentsOps, indexEntryOf } from "../state";

type OfComment = { readonly "comment-id": string };

declare module "@client/core/loop/events" {
  interface Events {
    ":comments/toggle-complete": OfComment;
    ":comments/toggle-tag": OfComment & { readonly "tag-id": string; readonly "on?"?: boolean };
    ":comments/toggle-reaction": OfComment & { readonly emoji: string };
    ":comments/set-visibility": OfComment & { readonly visibility: Visibility };
    ":comments/start-edit": OfComment;
    ":comments/set-edit-content": { readonly content: RichText };
    ":comments/edit!": null;
    ":comments/cancel-edit": null;
    ":comments/?delete": OfComment;
    ":comments/delete": OfComment;
    /** Emptied and kept, it still holds what others have replied. */
    ":comments/deleted": OfComment & { readonly "kept?"?: boolean };
    /** The writer has the thread before their eyes. */
    ":comments/seen": OfComment;
    ":comments/take-back": OfComment & {
      readonly before: Partial<CommentRecord>;
      readonly notice: Notice;
      /** The refused text, which returns to its input. */
      readonly edited?: RichText;
      readonly "mutation/error"?: string;
    };
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":comments/complete": (params: OfComment & { readonly "resolved?": boolean }) => object;
    ":comments/toggle-comment-tag": (
      params: OfComment & { readonly "tag-id": string; readonly "on?": boolean },
    ) => object;
    ":comments/toggle-reaction": (
      params: OfComment & { readonly emoji: string; readonly "on?": boolean },
    ) => object;
    ":comments/set-visibility": (params: OfComment & { readonly visibility: Visibility }) => object;
    ":comments/edit": (params: OfComment & { readonly content: RichText }) => object;
    ":comments/delete": (params: OfComment) => object;
    ":comments/mark-read": (params: OfComment & { readonly serial: number }) => object;
  }
}

const reindex = event(":comments/reindex");

function changing(
  comment: CommentRecord,
  changes: Partial<CommentRecord>,
  asked: Action,
  notice: Notice,
): Effects {
  const before = Object.fromEntries(
    Object.keys(changes).map((key) => [key, comment[key as keyof CommentRecord]]),
  );
  const takeBack = event(":comments/take-back", {
    "comment-id": comment.id,
    before,
    notice,
    edited: changes.content,
  });
  return {
    "apply-ops": [setAt([":comments", comment.id], { ...comment, ...changes })],
    mutate: [
      {
        action: asked,
        key: [asked[0], comment.id],
        queue: [":comments", comment.id],
        "on-error": takeBack,
        // A changed text is no longer in its input.
        ...(changes.content && { "keep-as": [":comments", comment.id, ":content"] }),
      },
    ],
    "dispatch-after": [reindex],
  };
}

handle(":comments/take-back", ({ state }, { "comment-id": id, before, notice, edited, ...answer }) => {
  const comment = commentById(state, id);
  const reason = answer["mutation/error"];
  const explained = edited && reason ? { title: String(notice.message), message: reason } : {};
  const editsAgain = comment && edited && !commentsOf(state).editing;
  return {
    "apply-ops": [
      ...(comment ? [setAt([":comments", id], { ...comment, ...before })] : []),
      ...(editsAgain
        ? commentsOps({ editing: { id, content: edited }, "open-comment-id": rootIdOf(comment) })
        : []),
    ],
    dispatch: [
      reindex,
      recalculate,
      event(":notifications/show", { kind: ":error", ...notice, ...explained }),
    ],
  };
});

handle(":comments/toggle-complete", ({ state, now, text, event: again }, { "comment-id": id }) => {
  const comment = commentById(state, id);
  if (!comment) return;
  const resolves = !comment["resolved-at"];
  // An answer that is still in its field goes first, or it would open the thread again.
  const { "open-comment-id": openId, replies } = commentsOf(state);
  if (resolves && (openId === id || !isBlankComment(lookup(replies, id))))
    return { dispatch: [event(":comments/?close", { "comment-id": id, "after-events": [again] })] };
  const message = text(
    "comments/resolve-error",
    "Error marking comment as resolved. Please check your internet connection or contact support.",
  );
  const asked = action(":comments/complete", { "comment-id": id, "resolved?": resolves });
  const shown = state.edit?.draft;
  const isOfMain = resolves && shown?.id && !shown.master && comment["draft-id"] !== shown.id;
  const told = event(":notifications/show", {
    message: text("comments/resolved-in-main", "Resolved in the main draft, too"),
    "flash?": true,
    "disappear-after": 3000,
  });
  return mergeEffects(
    changing(comment, { "resolved-at": resolves ? new Date(now) : null }, asked, {
      message,
      "contact-support?": true,
    }),
    { metrics: [["comment-completed"]], dispatch: isOfMain ? [told] : [] },
  );
});

handle(":comments/toggle-tag", ({ state, text }, { "comment-id": id, "tag-id": tagId, "on?": wanted }) => {
  const comment = commentById(state, id);
  if (!comment) return;
  const isOn = wanted ?? !comment["tag-ids"]?.has(tagId);
  const asked = action(":comments/toggle-comment-tag", { "comment-id": id, "tag-id": tagId, "on?": isOn });
  const notice = { message: text("comments/tag-error", "Error tagging comment") };
  const changes = { "tag-ids": withMember(comment["tag-ids"], tagId, isOn) };
  return { ...changing(comment, changes, asked, notice), metrics: [["comment-tagged"]] };
});

handle(":comments/toggle-reaction", ({ state, now, text }, { "comment-id": id, emoji }) => {
  const comment = commentById(state, id);
  const accountId = state["current-account"]?.id;
  if (!comment || !accountId) return;
  const isOn = !reactorsOf(comment, emoji).includes(accountId);
  const info = withReaction(comment.info, emoji, accountId, isOn ? new Date(now) : undefined);
  const asked = action(":comments/toggle-reaction", { "comment-id": id, emoji, "on?": isOn });
  return changing(comment, { info }, asked, {
    message: text("comments/reaction-error", "Error reacting to comment"),
  });
});

handle(":comments/set-visibility", ({ state, text }, params) => {
  const comment = commentById(state, params["comment-id"]);
  const notice = { message: text("comments/visibility-error", "Error changing who can see the comment") };
  return (
    comment &&
    changing(comment, { visibility: params.visibility }, action(":comments/set-visibility", params), notice)
  );
});

handle(":comments/start-edit", ({ state, event: again }, { "comment-id": id }) => {
  const comment = commentById(state, id);
  const { editing, "new-comment": written, "open-comment-id": openId, ...own } = commentsOf(state);
  if (!comment || editing?.id === id) return;
  if (editing || written) return { dispatch: [event(":comments/?close", { "after-events": [again] })] };
  const rootId = rootIdOf(comment);
  const isShown = openId === rootId || own["open?"] || own["thread-id"];
  return {
    "dispatch-first": isShown ? [] : [event(":comments/open", { "comment-id": rootId, "scroll?": true })],
    "apply-ops": commentsOps({ editing: { id, content: comment.content } }),
  };
});

handle(":comments/set-edit-content", ({ state }, { content }) => {
  const { editing } = commentsOf(state);
  return editing ? { "apply-ops": commentsOps({ editing: { ...editing, content } }) } : undefined;
});

const endOfEdit: Effects = { "apply-ops": commentsOps({ editing: null, picker: null }) };

handle(":comments/cancel-edit", () => endOfEdit);

handle(":comments/edit!", ({ state, text }) => {
  const { id, content } = commentsOf(state).editing ?? {};
  const comment = commentById(state, id);
  if (!comment || !content || isBlankComment(content)) return;
  if (equal(content, comment.content)) return endOfEdit;
  const asked = action(":comments/edit", { "comment-id": comment.id, content });
  const notice = { message: text("comments/edit-error", "Your change was not saved") };
  return mergeEffects(endOfEdit, changing(comment, { content }, asked, notice));
});

handle(":comments/?delete", ({ state, text }, params) => {
  const comment = commentById(state, params["comment-id"]);
  const root = comment && commentById(state, rootIdOf(comment));
  if (!root) return;
  const ofChat =
    root === comment ? text("chat/delete", "Delete chat?") : text("chat/delete-message", "Delete message?");
  const hasReplies = root === comment && indexEntryOf(state, root.id)?.["reply-ids"].length;
  const ofReplies = isChat(root)
    ? text(
        "chat/delete-messages",
        "Everybody's messages are deleted with it. To keep them, choose Archive. This cannot be undone",
      )
    : text("comments/delete-with-replies", "What others have replied stays. This cannot be undone");
  const prompt = event(":ui.prompt/open", {
    message: isChat(root) ? ofChat : text("comments/delete-confirmation", "Delete comment?"),
    info: hasReplies ? ofReplies : text("comments/cannot-undo", "This cannot be undone"),
    "info-kind": ":warn",
    "ok-label": text("comments/delete", "Delete"),
    then: event(":comments/delete", params),
  });
  return { dispatch: [prompt] };
});

handle(":comments/delete", ({ text }, params) => ({
  mutate: [
    {
      action: action(":comments/delete", params),
      then: event(":comments/deleted", params),
      "error-notice": { "default-message": text("comments/delete-error", "Error deleting comment") },
    },
  ],
}));

handle(":comments/deleted", (_, { "comment-id": id, "kept?": isKept }) =>
  isKept ? undefined : { "apply-ops": [{ p: [":comments"], unset: id }], "dispatch-after": [reindex] },
);

handle(":comments/seen", ({ state }, { "comment-id": id }) => {
  const thread = [id, ...(indexEntryOf(state, id)?.["reply-ids"] ?? [])].flatMap(
    (each) => commentById(state, each) ?? [],
  );
  const unread = thread.filter((comment) => comment.unread);
  const serial = unread.at(-1)?.serial;
  if (serial === undefined) return;
  const read = unread.map(({ unread: _, ...comment }) => [comment.id, comment] as const);
  return {
    "apply-ops": [setAt([":comments"], putAll(state.comments, read))],
    mutate: [{ action: action(":comments/mark-read", { "comment-id": id, serial }) }],
    "dispatch-after": [reindex],
  };
});
