// What is being written about a draft comes back with it: after a reload, and when the writer had to leave.
import { effect } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { followState } from "@client/core/loop/state-followers";
import type { State } from "@client/core/state/state";
import { unfinishedCommentPrefix } from "@client/core/storage/local-storage";
import { isBlankComment } from "@model/comments/records";
import { dict, entries, merge, put, values } from "@model/data";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import { chatOf, chatOps } from "./chat/state";
import { recalculate } from "./composer/write-events";
import { type CommentsState, commentsOf, commentsOps, type NewComment } from "./state";

type Unfinished = Pick<CommentsState, "new-comment" | "rows" | "editing" | "replies"> & {
  readonly chat?: RichText;
};

declare module "@client/core/loop/events" {
  interface Events {
    ":comments/keep-unfinished": null;
    /** Follows the opening of a draft's comments. */
    ":comments/find-unfinished": null;
    ":comments/unfinished-found": { readonly found: Unfinished };
    /** The writer loses the draft, or only what these texts were for, and will not find them there again. */
    ":comments/hand-back-unfinished": { readonly contents?: readonly (RichText | undefined)[] } | null;
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    /** Reads what was kept under a key. */
    readonly "comments/find-unfinished"?: string;
  }
}

const unfinishedOf = (state: State): Unfinished => {
  const { "new-comment": written, rows, editing, replies } = commentsOf(state);
  return { "new-comment": written, rows, editing, replies, chat: chatOf(state).draft };
};

function storageKey(state: State): string {
  const { "draft-id": draftId, "review-id": reviewId = "" } = commentsOf(state);
  return `${unfinishedCommentPrefix}${state["current-account"]?.id}/${draftId}/${reviewId}`;
}

function hasChanged(before: State, now: State): boolean {
  const [known, own] = [commentsOf(before), commentsOf(now)];
  if (known === own && before.edit?.chat === now.edit?.chat) return false;
  // Leaving a draft empties the state, not what was kept of it.
  if (!own["draft-id"] || storageKey(before) !== storageKey(now)) return false;
  const [old, texts] = [unfinishedOf(before), unfinishedOf(now)];
  return (Object.keys(texts) as (keyof Unfinished)[]).some((name) => old[name] !== texts[name]);
}

followState((before, now) => [hasChanged(before, now) && event(":comments/keep-unfinished")]);

handle(":comments/keep-unfinished", ({ state }) => {
  const { "new-comment": written, rows, editing, replies, chat } = unfinishedOf(state);
  const answers = [...entries(replies)].filter(([, content]) => !isBlankComment(content));
  const begun = [...entries(rows)].filter(([, row]) => !isBlankComment(row?.content));
  const kept: Unfinished = {
    ...(written && !isBlankComment(written.content) && { "new-comment": written }),
    ...(begun.length > 0 && { rows: dict(begun) }),
    ...(editing && !isBlankComment(editing.content) && { editing }),
    ...(answers.length > 0 && { replies: dict(answers) }),
    ...(!isBlankComment(chat) && { chat }),
  };
  const value = Object.keys(kept).length > 0 ? kept : null;
  return { storage: { items: dict([[storageKey(state), value]]) } };
});

handle(":comments/find-unfinished", ({ state }) => ({ "comments/find-unfinished": storageKey(state) }));

effect("comments/find-unfinished", (key, system) => {
  // Safe: only this module writes these keys.
  const found = system[":editor.system/storage"].read(key) as Unfinished | null;
  if (found) system.dispatch(event(":comments/unfinished-found", { found }));
});

handle(":comments/unfinished-found", ({ state, text }, { found }) => {
  const own = commentsOf(state);
  const { editing, replies, chat } = found;
  // Earlier builds kept one such row, in the place of the new comment.
  const row = found["new-comment"]?.place === ":row" ? found["new-comment"] : undefined;
  const written = row ? undefined : found["new-comment"];
  const rows = row?.["paragraph-id"]
    ? put(found.rows ?? dict<ParagraphId, NewComment | null>(), row["paragraph-id"], row)
    : found.rows;
  const copy = {
    label: text("comments/copy-text", "Copy text"),
    event: event(":clipboard/copy", { text: editing?.content.t ?? "" }),
  };
  const message = text("comments/edit-error", "Your change was not saved");
  return {
    "apply-ops": [
      ...commentsOps({
        // Writing goes on in the script, where the caret returns to.
        ...(written && !own["new-comment"] && { "new-comment": { ...written, "found-again?": true } }),
        rows: merge(rows, own.rows),
        replies: merge(replies, own.replies),
      }),
      ...(chat && !chatOf(state).draft ? chatOps({ draft: chat }) : []),
    ],
    dispatch: [
      recalculate,
      event(":comments/reindex"),
      ...(editing ? [event(":notifications/show", { kind: ":warn", message, button: copy })] : []),
    ],
  };
});

handle(":comments/hand-back-unfinished", ({ state, text }, lost) => {
  const { "new-comment": written, rows, editing, replies, chat } = unfinishedOf(state);
  const contents = lost?.contents ?? [
    written?.content,
    ...Array.from(values(rows), (row) => row?.content),
    editing?.content,
    ...values(replies),
    chat,
  ];
  const texts = contents.flatMap((content) => (isBlankComment(content) ? [] : [content!.t.trim()]));
  if (texts.length === 0) return;
  const notice = event(":notifications/show", {
    kind: ":warn",
    title: text("comments/not-sent", "Your comment was not sent"),
    message: texts.map((t) => `“${t.slice(0, 300)}”`).join("\n"),
    button: {
      label: text("comments/copy-text", "Copy text"),
      event: event(":clipboard/copy", { text: texts.join("\n\n") }),
    },
  });
  return { dispatch: [notice] };
});
