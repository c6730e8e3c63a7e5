/*
 * Draws a message of the chat panel, with the message it quotes, its actions and its reactions. A
 * row is given ids alone and asks for the records itself, its neighbours' too, since the name and
 * the face depend on who wrote before and after. `QuotedMessage` also serves the panel's input.
 * The actions only send events, and `chat/events` answers those on quoting and scrolling.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { classes } from "@client/ui/styles/colors";
import { mayDelete } from "@model/comments/records";
import { memo } from "react";
import { AccountFace, AccountName, CommentText, useApproach } from "../thread/parts";
import { EmojiPicker, ReactionsRow } from "../thread/Reactions";

/**
 * The quoted record can be gone while the quote stays. The button then still sends its event, but
 * `:chat/scroll-to-message` finds no such id in the list and scrolls nowhere.
 */
export function QuotedMessage({ id }: { readonly id: string }) {
  const { onEvent, text } = useApp();
  const message = useQuery(":comments/record", id);
  return (
    <button
      type="button"
      className="chat-quote"
      onClick={onEvent(event(":chat/scroll-to-message", { "comment-id": id }))}
    >
      {message ? (
        <>
          <span className="db truncate strong-muted">
            <AccountName id={message["account-id"]} />
          </span>
          <CommentText content={message.content} className="is-clamped" />
        </>
      ) : (
        <i>{text("chat/message-deleted", "message deleted")}</i>
      )}
    </button>
  );
}

function Actions({ id, isDeletable }: { readonly id: string; readonly isDeletable: boolean }) {
  const { text } = useApp();
  // Both events name the message in the same way, so they share their parameters.
  const ofMessage = { "comment-id": id };
  return (
    <>
      <IconButton
        icon=":phosphor/arrow-bend-up-left"
        size={12}
        small
        aria-label={text("chat/quote", "Quote")}
        onClick={event(":chat/quote", ofMessage)}
      />
      <EmojiPicker commentId={id} size={12} />
      {isDeletable && (
        <IconButton
          icon=":ui/trash"
          size={12}
          small
          aria-label={text("comments/delete", "Delete")}
          onClick={event(":comments/?delete", ofMessage)}
        />
      )}
    </>
  );
}

/**
 * The ids beside the message are undefined at the ends of the list. As all three are strings,
 * `memo` can skip a row whose place in the list hasn't changed.
 */
type Props = {
  readonly id: string;
  readonly previousId: string | undefined;
  readonly nextId: string | undefined;
};

/** One row of the list. Messages of one writer in a row form a group: the first has the name, the last the face. */
export const ChatMessage = memo(function ChatMessage({ id, previousId, nextId }: Props) {
  const message = useQuery(":comments/record", id);
  const accountId = message?.["account-id"];
  // Hooks must run in the same order at each drawing, so the neighbour is asked for even where
  // there is none. With the writers Ann, Ann, Ben, the first row begins Ann's group, the second
  // ends it, and Ben's is both.
  const isFirst = useQuery(":comments/record", previousId ?? "")?.["account-id"] !== accountId;
  const isLast = useQuery(":comments/record", nextId ?? "")?.["account-id"] !== accountId;
  const readerId = useQuery(":current-account")?.id;
  const role = useQuery(":drafts/my-role");
  // Without a record and a reader both ids are undefined and this is true, but the row returns
  // null before that is drawn.
  const isOwn = readerId === accountId;
  const mayAct = useQuery(":comments/may-comment?");
  const { isApproached, approachEvents } = useApproach();
  // Has to stay below the hooks, because the record can come or go between two drawings.
  if (!message || !accountId) return null;
  const quoteId = message.info["quote-id"];
  return (
    <div
      {...approachEvents}
      className={classes(
        "chat-message",
        isOwn && "is-own",
        isFirst && "is-first",
        message["pending?"] && "o-70",
      )}
    >
      {!isOwn && <div className="chat-face">{isLast && <AccountFace id={accountId} size={1.5} />}</div>}
      <div className="chat-column">
        {!isOwn && isFirst && (
          <span className="comment-note">
            <AccountName id={accountId} />
          </span>
        )}
        {quoteId && <QuotedMessage id={quoteId} />}
        <div className="chat-line">
          <div
            className="chat-bubble"
            // biome-ignore lint/a11y/noNoninteractiveTabindex: the focus brings out its actions
            tabIndex={0}
            title={isApproached ? message["inserted-at"].toLocaleString() : undefined}
          >
            <CommentText content={message.content} />
          </div>
          <div className="chat-actions">
            {isApproached && mayAct && !message["pending?"] && (
              <Actions id={id} isDeletable={mayDelete(message, readerId, role)} />
            )}
          </div>
        </div>
        <ReactionsRow comment={message} />
      </div>
    </div>
  );
});
