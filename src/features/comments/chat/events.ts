// A chat is a thread without a place in the text; its messages are the replies.

import { command } from "@client/core/loop/commands";
import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { event, handle } from "@client/core/loop/events";
import {
  isChannelConnected,
  isDocumentFlavour,
  isNarrowWindow,
  uiSetting,
} from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { isBlankComment } from "@model/comments/records";
import { isUuid, lookup } from "@model/data";
import type { RichText } from "@model/document/rich-text";
import { emptyRichText } from "@model/document/rich-text";
import { toInput } from "../composer/picker-events";
import { sendingEvents, typingMessage } from "../composer/write-events";
import { commentById, indexEntryOf, mayComment } from "../state";
import type { ChatState } from "./state";
import { CHAT_LIST_ID, chatInputPath, chatOf, chatOps } from "./state";

/**
 * Adds the chat's events to the shared interface, which gives the parameters of each name a type.
 * An event with null takes none.
 */
declare module "@client/core/loop/events" {
  interface Events {
    /** Without a chat it opens a new one. `quiet?` leaves the sidebar to what comes next. */
    ":chat/toggle": {
      /**
       * The chat to show. If it is the one in the panel already, a plain toggle closes it.
       */
      readonly "chat-id"?: string;
      /**
       * Opens even where a plain toggle would close.
       */
      readonly "open?"?: boolean;
      /**
       * Closes whatever is shown, unless `open?` or `new?` is set as well.
       */
      readonly "close?"?: boolean;
      readonly "quiet?"?: boolean;
      /**
       * Wishes for a new chat, even if an id is given.
       */
      readonly "new?"?: boolean;
    };
    ":chat/open-active": null;
    ":chat/new": null;
    /** Follows every rebuilding of the comments' index. */
    ":chat/sync": null;
    ":chat/send!": null;
    ":chat/set-content": { readonly content: RichText };
    ":chat/quote": { readonly "comment-id": string | null };
    ":chat/prompt-description": { readonly "chat-id": string };
    ":chat/add-description": { readonly "chat-id": string };
    ":chat/scroll-to-bottom": null;
    ":chat/follow-bottom": null;
    ":chat/scroll-to-message": { readonly "comment-id": string };
  }
}

/**
 * The names with the types of their answers. A null chat id or quote is one that was reset;
 * undefined means that it was never set.
 */
declare module "@client/core/views/queries" {
  interface Queries {
    ":chat/open?": () => boolean | undefined;
    ":chat/chat-id": () => string | null | undefined;
    ":chat/active-chat-id": () => string | null | undefined;
    ":chat/draft": () => RichText | undefined;
    ":chat/quote-id": () => string | null | undefined;
  }
}

// The paths lead to the keys that `chatOps` writes, so a key renamed in `ChatState` has to change
// here, too.
pathQueries({
  ":chat/open?": [":edit", ":chat", ":open?"],
  ":chat/chat-id": [":edit", ":chat", ":chat-id"],
  ":chat/active-chat-id": [":edit", ":chat", ":active-chat-id"],
  ":chat/draft": [":edit", ":chat", ":draft"],
  ":chat/quote-id": [":edit", ":chat", ":quote-id"],
});

const sync = event(":chat/sync");
const focusInput = toInput(chatInputPath, command(":quill/focus", ":end"));

/**
 * Tells only what the sidebar is set to. That mode can be there while the chat's own `open?` is
 * not, which `:chat/sync` looks for.
 */
const isInSidebar = (state: State) => state.edit?.["sidebar-right"]?.mode === ":chat";

/**
 * The replies of the chat in the panel, or an empty list as long as there is no chat or no entry
 * for it.
 */
const messageIds = (state: State): readonly string[] =>
  indexEntryOf(state, chatOf(state)["chat-id"])?.["reply-ids"] ?? [];

/**
 * Starts from a clean panel: the old id, wish and quote are cleared first, and `what` comes last
 * so that it can set one of them. The draft isn't touched. The sync follows afterwards because it
 * has to find the new wish in the state. A narrow window leaves the sidebar alone, as `NarrowChat`
 * shows the panel there.
 */
const opening = (state: State, what: ChatState): Effects => ({
  "apply-ops": chatOps({ "open?": true, "chat-id": null, wish: null, "quote-id": null, ...what }),
  "paragraph-command": focusInput,
  "dispatch-after": eventList(
    !isNarrowWindow(state) && event(":sidebar-right/open", { mode: ":chat" }),
    sync,
  ),
});

handle(":chat/toggle", ({ state }, asked = {}) => {
  const { "chat-id": id, "new?": isNew } = asked;
  const chat = chatOf(state);
  // With chat "a" open, asking for "b" switches, while asking for "a" or for none doesn't and so
  // closes.
  const switches = !chat["open?"] || (id !== undefined && id !== chat["chat-id"]);
  if (asked["open?"] || isNew || (!asked["close?"] && switches))
    return opening(state, isNew || !id ? { wish: ":new" } : { "chat-id": id });
  // Leaves the draft in the state for the next chat that is opened. The sidebar is sent on only if
  // it still shows the chat and the caller hasn't asked for quiet.
  return {
    "apply-ops": chatOps({ "open?": false, "chat-id": null, wish: null, "quote-id": null }),
    "dispatch-after": isInSidebar(state) && !asked["quiet?"] ? [event(":sidebar-right/open", {})] : [],
  };
});

/** The newest one with unread messages. */
const chatWithNews = (state: State): string | undefined =>
  state.edit?.["comments-index"]?.["chat-ids"].findLast(
    (id) => !commentById(state, id)?.["resolved-at"] && indexEntryOf(state, id)?.["unread-replies"],
  );

handle(":chat/open-active", ({ state }) => {
  const { "open?": isOpen, "chat-id": openId, "active-chat-id": activeId } = chatOf(state);
  // An open one that isn't the active one was opened for its news, and closes.
  const id = chatWithNews(state) ?? (isOpen ? openId : undefined) ?? activeId;
  // Goes through the toggle, so a second press closes the chat that the first one opened. Without
  // an id the wish leaves the choice to `:chat/sync`, which takes the active chat or starts one.
  return id ? { dispatch: [event(":chat/toggle", { "chat-id": id })] } : opening(state, { wish: ":active" });
});

handle(":chat/new", (context) => {
  const { state, newId, text } = context;
  // A wish can come true after the reader has gone elsewhere, so place and permission are checked
  // here and not only at the button.
  if (state.topic?.[0] !== ":drafts" || !mayComment(state)) {
    const message = text("chat/cannot-start", "You can't start a chat here.");
    return {
      dispatch: [event(":chat/toggle", { "close?": true }), event(":notifications/flash", { message })],
    };
  }
  // The panel takes the new id before the comment is sent, so that it has a chat to show in the
  // meantime. The chat itself is a comment without text that is marked by `chat?`.
  const id = newId();
  return {
    "apply-ops": chatOps({ "chat-id": id }),
    "dispatch-after": sendingEvents(context, { id, content: emptyRichText, info: { "chat?": true } }),
  };
});

// Brings the panel in line with the index: it finds the active chat, fulfils a waiting wish,
// closes a chat that is gone and follows new messages. The values are read before the operations
// apply, so the comparisons below are with the old state.
handle(":chat/sync", ({ state }) => {
  const chat = chatOf(state);
  const index = state.edit?.["comments-index"];
  // Chats that are resolved are passed over from the end, and null says that none is left.
  const activeId = index?.["chat-ids"].findLast((id) => !commentById(state, id)?.["resolved-at"]) ?? null;
  const lastId = messageIds(state).at(-1) ?? null;
  // Stays unfulfilled until the comments are loaded. Otherwise an existing chat could be missed
  // and a second one started beside it.
  const wish = index?.["loaded?"] && chat.wish;
  // With the wish `:active` and "c7" as the active chat, the panel takes "c7" below. With no
  // active chat, or with the wish `:new`, `:chat/new` follows.
  const takesActive = wish === ":active" && activeId;
  // Deleted, or the sidebar's mode has come along from another draft.
  const isStale = chat["chat-id"]
    ? !commentById(state, chat["chat-id"])
    : isInSidebar(state) && !chat["open?"];
  // The wish is cleared in the same step that fulfils it, so the next sync doesn't start another
  // chat. For a deleted chat the unsent text is handed back before the panel closes. The list
  // follows only when the last id has changed, not at each rebuilding of the index.
  return {
    "apply-ops": chatOps({
      "active-chat-id": activeId,
      "last-id": lastId,
      ...(wish && { wish: null }),
      ...(takesActive && { "chat-id": activeId }),
    }),
    "dispatch-after": eventList(
      Boolean(wish) && !takesActive && event(":chat/new"),
      Boolean(isStale && chat["chat-id"]) &&
        event(":comments/hand-back-unfinished", { contents: [chat.draft] }),
      isStale && event(":chat/toggle", { "close?": true }),
      lastId !== chat["last-id"] && event(":chat/follow-bottom"),
    ),
  };
});

// The draft is kept in any case, but co-writers are told of the typing only once the chat has an
// id that isn't a UUID.
handle(":chat/set-content", ({ state }, { content }) => {
  const id = chatOf(state)["chat-id"];
  return {
    "apply-ops": chatOps({ draft: content }),
    backend: id && !isUuid(id) ? [typingMessage(state, id, content)] : [],
  };
});

// The list learns of a new message when it is next drawn.
const scrollWhenDrawn: Effects = { "when-drawn": [event(":chat/scroll-to-bottom")] };

handle(":chat/send!", ({ state, text }) => {
  const { "chat-id": id, draft: content, "quote-id": quoteId } = chatOf(state);
  // Blank text sends nothing and raises no notice.
  if (isBlankComment(content)) return;
  // The text stays in the draft, so the writer can send it again once the chat is connected.
  if (!id || isUuid(id)) {
    const message = text("chat/not-connected", "Chat not connected. Try again.");
    return { dispatch: [event(":notifications/show", { message, "flash?": true, "disappear-after": 3000 })] };
  }
  // The draft is emptied before the submission runs, so the event carries the content itself.
  // Draft and quote go together, else the next message would quote the same one again.
  return {
    "apply-ops": chatOps({ draft: emptyRichText, "quote-id": null }),
    "dispatch-after": [
      event(":comments/submit", {
        "comment-id": id,
        "reply?": true,
        content,
        "quote-id": quoteId ?? undefined,
      }),
    ],
    ...scrollWhenDrawn,
  };
});

// Null takes the quote away. The input gets the focus in both cases, so the writer can go on
// typing.
handle(":chat/quote", (_, { "comment-id": id }) => ({
  "apply-ops": chatOps({ "quote-id": id }),
  "paragraph-command": focusInput,
}));

/**
 * The prompt keeps its text under this key, and `:chat/add-description` reads it from there.
 */
const descriptionKey = ":chat-description";

// Starts with the present description, so that it can be changed and not only replaced. The chat's
// id travels along in `then`, for the panel may show another chat by the time the prompt is
// answered.
handle(":chat/prompt-description", ({ state, text }, params) => ({
  dispatch: [
    event(":ui.prompt/open", {
      message: text("chat/add-description-title", "Add chat description"),
      "value-key": descriptionKey,
      "default-value": commentById(state, params["chat-id"])?.info["chat-description"] ?? "",
      input: {
        placeholder: isDocumentFlavour(state)
          ? text("chat/document-example", "Chapter 2 discussion")
          : text("chat/description-example", "Act 2 discussion"),
      },
      then: event(":chat/add-description", params),
    }),
  ],
}));

handle(":chat/add-description", ({ state, text }, { "chat-id": id }) => {
  // The chat may have been deleted while the prompt was open.
  if (!commentById(state, id)) return;
  // Checked before anything is written, so that the record doesn't show a description that wasn't
  // sent.
  if (!isChannelConnected(state))
    return {
      dispatch: [
        event(":notifications/flash", {
          message: text("chat/not-connected", "Chat not connected. Try again."),
        }),
      ],
    };
  // An emptied prompt stores an empty description, which the views treat as none.
  const description = String(uiSetting(state, descriptionKey) ?? "");
  // The record changes at once, without waiting for the answer to the message.
  return {
    "apply-ops": [setAt([":comments", id, ":info", ":chat-description"], description)],
    dispatch: [
      event(":comments/send", {
        message: [":editor/comment-edit", { "comment-id": id, "chat-description": description }],
      }),
    ],
  };
});

/**
 * Takes -1 as "nothing to scroll to": an empty list gives it as its last index, and `indexOf`
 * gives it for a message that isn't in the list.
 */
const scrollingTo = (index: number): Effects =>
  index < 0 ? {} : { "scroll-to-index": { id: CHAT_LIST_ID, index } };

// Five messages scroll to index 4.
handle(":chat/scroll-to-bottom", ({ state }) => scrollingTo(messageIds(state).length - 1));

// Leaves a reader who has scrolled up where they are. Only a list that stands at its bottom moves
// on with the new message.
handle(":chat/follow-bottom", ({ state }) =>
  lookup(state.ui?.virtuoso, CHAT_LIST_ID)?.["at-bottom?"] ? scrollWhenDrawn : undefined,
);

// Searches the chat in the panel alone, so the id of a message from another chat moves nothing.
handle(":chat/scroll-to-message", ({ state }, { "comment-id": id }) =>
  scrollingTo(messageIds(state).indexOf(id)),
);
