/*
 * Puts the chat together: description, messages, typing line and input, shown in the sidebar or,
 * in a narrow window, in a modal. The parts hold no state of their own; they read it with queries
 * and send events that `chat/events` handles. While the chat has no id yet, the panel shows dots
 * instead of the messages, but its input already takes text. The button that opens the chat adds
 * up the unread messages of the unresolved chats.
 */
import { event } from "@client/core/loop/events";
import type { Text } from "@client/core/views/translation";
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { displayName } from "@client/ui/displays/people";
import { WindowedList } from "@client/ui/lists/WindowedList";
import { Modal } from "@client/ui/overlays/Modal";
import { useAnswers } from "@client/ui/use-answers";
import { isBlankComment } from "@model/comments/records";
import { isUuid } from "@model/data";
import { emptyRichText } from "@model/document/rich-text";
import { useEffect } from "react";
import { CommentComposer } from "../composer/CommentComposer";
import { SendButton } from "../composer/CommentReplyRow";
import { useSeen } from "../thread/parts";
import { ChatMessage, QuotedMessage } from "./ChatMessage";
import { CHAT_LIST_ID, chatInputPath } from "./state";

/**
 * Names two writers and counts the others: Ann, Ben, Cy and Di give "Ann, Ben, + 2 more are
 * typing". The caller leaves the line out when nobody types, since no names would give the
 * singular form without a name.
 */
function typingLine(text: Text, names: readonly string[]): string {
  const others = names.length > 2 ? [text("chat/and-more", "+ %1 more", [names.length - 2])] : [];
  // One entry, because the joined names fill a single placeholder.
  const shown = [[...names.slice(0, 2), ...others].join(", ")];
  return names.length > 1
    ? text("chat/are-typing", "%1 are typing", shown)
    : text("chat/is-typing", "%1 is typing", shown);
}

/**
 * Kept outside the component, so that the list gets the same function at each drawing.
 */
const messageKey = (id: string) => id;

function MessageList({ ids }: { readonly ids: readonly string[] }) {
  const { dispatch } = useApp();
  // Runs when the list is mounted. `Messages` gives it the chat's id as its key, so another chat
  // mounts a new list, which starts at its bottom again.
  useEffect(() => dispatch(event(":chat/scroll-to-bottom")), [dispatch]);
  return (
    <WindowedList
      items={ids}
      itemKey={messageKey}
      itemView={(index, id) => <ChatMessage id={id} previousId={ids[index - 1]} nextId={ids[index + 1]} />}
      refId={CHAT_LIST_ID}
      alignToBottom
    />
  );
}

function Messages({ chatId }: { readonly chatId: string }) {
  const { text } = useApp();
  const ids = useQuery(":comments/index-entry", chatId)?.["reply-ids"] ?? [];
  // Undefined as long as no position is known. The comparison with false below keeps the button
  // away until the list is known to be scrolled up.
  const isAtBottom = useQuery(":ui/at-bottom?", CHAT_LIST_ID);
  // Stays above the return for an empty chat, as a hook may not be skipped in some drawings.
  useSeen(chatId);
  if (ids.length === 0)
    return (
      <EmptyState
        icon=":phosphor/chats-circle"
        title={text("sidebar.comments/no-messages", "No messages so far.")}
      />
    );
  // Without the key a switch between two chats would reuse the list, and its effect wouldn't
  // scroll the new messages to the bottom.
  return (
    <>
      <MessageList key={chatId} ids={ids} />
      {isAtBottom === false && (
        <div className="chat-to-bottom">
          <IconButton
            icon=":caret/down-bold"
            size={20}
            circle
            keepFocus
            tooltip={{ label: text("chat/scroll-to-recent", "Scroll to recent messages"), placement: ":top" }}
            onClick={event(":chat/scroll-to-bottom")}
          />
        </div>
      )}
    </>
  );
}

/**
 * The paragraph is there even when nobody types, so that a screen reader has a status region in
 * which the names can appear. A UUID as the chat's id means that it isn't connected yet;
 * `:chat/send!` refuses messages for the same reason.
 */
function Status({ chatId }: { readonly chatId: string }) {
  const { text } = useApp();
  const names = useAnswers(":account-info", useQuery(":comments/accounts-writing", chatId)).map(displayName);
  return (
    <p className="comment-typing" role="status">
      {names.length > 0 && (
        <>
          <LoadingDots small color=":strong-muted" />
          <span className="truncate">{typingLine(text, names)}</span>
        </>
      )}
      {isUuid(chatId) && <span className="ml-auto">{text("chat/connecting", "Chat connecting...")}</span>}
    </p>
  );
}

function Input() {
  const { dispatch, text } = useApp();
  const content = useQuery(":chat/draft") ?? emptyRichText;
  const quoteId = useQuery(":chat/quote-id");
  // Takes no content along: the handler reads the draft and the quote from the state, where
  // `:chat/set-content` has put them.
  const send = () => dispatch(event(":chat/send!"));
  // Cancelling in the composer drops the quote only, and the text stays.
  return (
    <>
      {quoteId && (
        <div className="flex items-start gap1 mb2">
          <QuotedMessage id={quoteId} />
          <IconButton
            icon=":ui/close"
            size={12}
            small
            aria-label={text("chat/remove-quote", "Remove quote")}
            onClick={event(":chat/quote", { "comment-id": null })}
          />
        </div>
      )}
      <div className="flex gap2">
        <CommentComposer
          inputPath={chatInputPath}
          content={content}
          isPlain
          enterSubmits
          takesFocus
          onChange={(changed) => dispatch(event(":chat/set-content", { content: changed }))}
          onSubmit={send}
          onCancel={() => dispatch(event(":chat/quote", { "comment-id": null }))}
        />
        <SendButton isIdle={isBlankComment(content)} onClick={send} />
      </div>
    </>
  );
}

/**
 * Serves as label and as button. Who may not comment sees a description but can't press it, and
 * without one sees nothing. It is also disabled while the chat has a UUID as its id.
 */
function Description({ chatId }: { readonly chatId: string }) {
  const { text } = useApp();
  const description = useQuery(":comments/record", chatId)?.info["chat-description"]?.trim();
  const mayChange = useQuery(":comments/may-comment?");
  if (!description && !mayChange) return null;
  return (
    <LinkButton
      fontSize="f7"
      align=":left"
      className="truncate"
      disabled={!mayChange || isUuid(chatId)}
      onClick={event(":chat/prompt-description", { "chat-id": chatId })}
    >
      {description || text("chat/add-description", "Add a description")}
    </LinkButton>
  );
}

export function ChatPanel() {
  // Null while a wish in the chat's state waits for the index or for a new chat. What is typed
  // then is kept in the draft, and no typing message goes out.
  const chatId = useQuery(":chat/chat-id");
  const mayComment = useQuery(":comments/may-comment?");
  // The sidebar's mode may have come along from another draft. What is typed meanwhile is meant for the text.
  if (!useQuery(":chat/open?")) return null;
  return (
    <div className="chat-panel">
      <header>{chatId && <Description chatId={chatId} />}</header>
      <div className="chat-messages">
        {chatId ? (
          <Messages chatId={chatId} />
        ) : (
          <div className="flex-cc h-100">
            <LoadingDots />
          </div>
        )}
      </div>
      <footer>
        <Status chatId={chatId ?? ""} />
        {mayComment && <Input />}
      </footer>
    </div>
  );
}

/** A narrow window has no sidebar, so the chat fills it. */
export function NarrowChat() {
  const { text } = useApp();
  const isNarrow = useQuery(":window/narrow?");
  // The open state is asked for first. In the other order a wide window would skip that hook, and
  // the order of hooks would change with the window's width.
  if (!useQuery(":chat/open?") || !isNarrow) return null;
  // `close?` makes it one-way. A plain toggle that reached a closed chat would open a new one.
  const close = event(":chat/toggle", { "close?": true });
  return (
    <Modal open shadowEvent={close}>
      <section className="chat-sheet" aria-label={text("chat", "Chat")}>
        <div className="flex-c justify-between pl3 pr2 pt2">
          <h2 className="f4 semibold">{text("chat", "Chat")}</h2>
          <IconButton icon=":ui/close" aria-label={text("close", "Close")} onClick={close} />
        </div>
        <ChatPanel />
      </section>
    </Modal>
  );
}

/** Opens the chat with unread messages, else the draft's active one, or starts one. It counts those of all chats. */
export function ChatButton({ size }: { readonly size: number }) {
  const { text } = useApp();
  const activeId = useQuery(":chat/active-chat-id");
  // Chats with 2 and 3 unread messages and a resolved one with 4 give 5. A chat whose record isn't
  // there is left out.
  const unread = useAnswers(":comments/by-id", useQuery(":comments/chat-ids") ?? [])
    .filter((chat) => chat && !chat["resolved-at"])
    .reduce((total, chat) => total + (chat?.["unread-replies"] ?? 0), 0);
  const isDraft = useQuery(":topic/draft?");
  // An unknown permission counts as allowed here; `:chat/new` checks again before it starts one.
  const mayStart = useQuery(":comments/may-comment?") !== false && isDraft;
  const isOpen = Boolean(useQuery(":chat/open?"));
  // A reader who may not start a chat still gets the button if the draft has an active one.
  if (!activeId && !mayStart) return null;
  // A total of 0 is passed on as undefined, so the button gets no count.
  return (
    <IconButton
      icon=":phosphor/chats-circle"
      size={size}
      small={size < 20}
      active={isOpen}
      badgeCount={unread || undefined}
      bubbleColor=":primary"
      tooltip={{ label: text("chat/open", "Open chat"), placement: ":bottom" }}
      onClick={event(":chat/open-active")}
    />
  );
}

/**
 * For places where the button should show only once there is a chat, never as an offer to start
 * one.
 */
export function ActiveChatButton() {
  return useQuery(":chat/active-chat-id") ? <ChatButton size={16} /> : null;
}
