// What is being written about a draft comes back with it: after a reload, and when the writer had to leave.
import { effect } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { followState } from "@client/core/loop/state-followers";
import type { State } from "@client/core/state/state";
import { type LocalStorage, unfinishedCommentPrefix } from "@client/core/storage/local-storage";
import { isBlankComment } from "@model/comments/records";
import { type Dict, dict, entries, merge, put, values } from "@model/data";
import type { DraftId } from "@model/document/paragraph";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import { chatOf, chatOps } from "./chat/state";
import { recalculate } from "./composer/write-events";
import { type CommentsState, commentsOf, commentsOps, type NewComment } from "./state";

type Unfinished = Pick<CommentsState, "new-comment" | "rows" | "editing" | "replies"> & {
  readonly chat?: RichText;
};

declare module "@client/core/loop/events" {
  interface Events {
    /** Names those that have changed. */
    ":comments/keep-unfinished": { readonly ids: readonly string[] };
    /** Follows the opening of a draft's comments. */
    ":comments/find-unfinished": null;
    ":comments/unfinished-found": { readonly found: Unfinished };
    /** A merge closes the copy, and its writer goes on in the main draft. */
    ":comments/take-unfinished": { readonly from: DraftId; readonly to: DraftId };
    /** The account takes the place of the guest whom this token let in. */
    ":comments/take-from-guest": { readonly token: string };
    /** The writer loses the draft, or only what these texts were for, and will not find them there again. */
    ":comments/hand-back-unfinished": { readonly contents?: readonly (RichText | undefined)[] } | null;
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    /** Reads what was kept under a key. */
    readonly "comments/find-unfinished"?: string;
    /** Moves it from one key to another. */
    readonly "comments/move-unfinished"?: readonly [from: string, to: string];
    readonly "comments/take-from-guest"?: { readonly token: string; readonly to: string };
  }
}

export const unfinishedOf = (state: State): Unfinished => {
  const { "new-comment": written, rows, editing, replies } = commentsOf(state);
  return { "new-comment": written, rows, editing, replies, chat: chatOf(state).draft };
};

const keyOf = (state: State, draftId: DraftId | undefined, reviewId = "") =>
  `${unfinishedCommentPrefix}${state["current-account"]?.id}/${draftId}/${reviewId}`;

function storageKey(state: State): string {
  const { "draft-id": draftId, "review-id": reviewId } = commentsOf(state);
  return keyOf(state, draftId, reviewId);
}

type Kept = {
  readonly value: unknown;
  readonly content?: RichText | null | undefined;
  readonly kept: Unfinished;
};

/** By ids. Each is kept by itself, since another window may have more of the same draft. */
function textsOf(state: State): ReadonlyMap<string, Kept> {
  const { "new-comment": written, rows, editing, replies } = commentsOf(state);
  const { draft: chat } = chatOf(state);
  const texts = new Map<string, Kept>([
    [`new/${written?.id}`, { value: written, content: written?.content, kept: { "new-comment": written } }],
    [`editing/${editing?.id}`, { value: editing, content: editing?.content, kept: { editing } }],
    ["chat", { value: chat, content: chat, kept: { chat } }],
  ]);
  for (const [id, row] of entries(rows))
    texts.set(`row/${id}`, { value: row, content: row?.content, kept: { rows: dict([[id, row]]) } });
  for (const [id, content] of entries(replies))
    texts.set(`reply/${id}`, { value: content, content, kept: { replies: dict([[id, content]]) } });
  for (const [id, { content }] of texts) if (isBlankComment(content)) texts.delete(id);
  return texts;
}

function changedTexts(before: State, now: State): readonly string[] {
  const [known, own] = [commentsOf(before), commentsOf(now)];
  if (known === own && before.edit?.chat === now.edit?.chat) return [];
  // Leaving a draft empties the state, not what was kept of it.
  if (!own["draft-id"] || storageKey(before) !== storageKey(now)) return [];
  const [old, texts] = [textsOf(before), textsOf(now)];
  return [...new Set([...old.keys(), ...texts.keys()])].filter(
    (id) => old.get(id)?.value !== texts.get(id)?.value,
  );
}

followState((before, now) => {
  const ids = changedTexts(before, now);
  return [ids.length > 0 && event(":comments/keep-unfinished", { ids })];
});

handle(":comments/keep-unfinished", ({ state }, { ids }) => {
  const texts = textsOf(state);
  const items = ids.map((id) => [`${storageKey(state)}/${id}`, texts.get(id)?.kept ?? null] as const);
  return { storage: { items: dict(items) } };
});

handle(":comments/find-unfinished", ({ state }) => ({ "comments/find-unfinished": storageKey(state) }));

effect("comments/find-unfinished", (key, system) => {
  const storage = system[":editor.system/storage"];
  // Earlier builds kept all texts of a draft under its own key.
  const whole = storage.read(key);
  for (const [at, value] of [...(whole ? [[key, whole] as const] : []), ...storage.under(`${key}/`)]) {
    // Safe: only this module writes these keys.
    const found = value as Unfinished;
    system.dispatch(event(":comments/unfinished-found", { found }));
    // What returns to its field is kept anew, and a changed comment comes in a notice, once.
    if (at === key || found.editing) storage.clear(at);
  }
});

handle(":comments/take-unfinished", ({ state }, { from, to }) => ({
  "comments/move-unfinished": [keyOf(state, from), keyOf(state, to)],
}));

function move(storage: LocalStorage, from: string, to: string): void {
  for (const [at, value] of storage.under(`${from}/`)) {
    storage.clear(at);
    storage.write(to + at.slice(from.length), value);
  }
}

effect("comments/move-unfinished", ([from, to], system) => move(system[":editor.system/storage"], from, to));

handle(":comments/take-from-guest", ({ state }, { token }) => ({
  "comments/take-from-guest": { token, to: `${unfinishedCommentPrefix}${state["current-account"]?.id}` },
}));

effect("comments/take-from-guest", ({ token, to }, system) => {
  const storage = system[":editor.system/storage"];
  // Safe: only a guest's login writes it.
  const tokens = storage.readLocal("guest-account-tokens") as Dict<string, string> | null;
  for (const [guestId, own] of tokens ? entries(tokens) : [])
    if (own === token) move(storage, unfinishedCommentPrefix + guestId, to);
});

handle(":comments/unfinished-found", ({ state, text }, { found }) => {
  const own = commentsOf(state);
  // They are looked for once the draft's comments open.
  if (!own["draft-id"]) return undefined;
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
