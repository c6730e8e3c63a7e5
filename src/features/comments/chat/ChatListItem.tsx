/*
 * Draws one chat as a row of the comments list: icon with unread count, description, participants
 * and their faces. What it shows comes from the chat record it is given and from queries on the
 * open and the active chat. A click sends `:chat/toggle`, so the row of the chat in the panel
 * closes it and another row switches to its own.
 */
import { event } from "@client/core/loop/events";
import type { Text } from "@client/core/views/translation";
import { useApp, useQuery } from "@client/core/views/view";
import { withCount } from "@client/ui/buttons/IconButton";
import { displayName } from "@client/ui/displays/people";
import { shortCount } from "@client/ui/displays/small-views";
import { Icon } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import { useAnswers } from "@client/ui/use-answers";
import { useId } from "react";
import type { ShownComment } from "../queries";
import { CommentMenu } from "../thread/CommentMenu";
import { AccountFace, TimeAgo } from "../thread/parts";

/**
 * Fits the line to the number of names: Ann alone gives "Chat started by Ann", while Ann, Ben, Cy
 * and Di give "Chat between Ann, Ben, and 2 more".
 */
function participantsLine([first, second, ...more]: readonly string[], text: Text): string {
  if (second === undefined) return text("comments/chat-by", "Chat started by %1", [first]);
  return more.length === 0
    ? text("comments/chat-of-two", "Chat between %1 and %2", [first, second])
    : text("comments/chat-of-more", "Chat between %1, %2, and %3 more", [first, second, more.length]);
}

export function ChatListItem({ chat }: { readonly chat: ShownComment }) {
  const { dispatch, text } = useApp();
  // A chat without a list of participants shows the account that started it.
  const { id, "account-ids": participants = [chat["account-id"]], "unread-replies": unread = 0 } = chat;
  const names = useAnswers(":account-info", participants).map(displayName);
  const isActive = useQuery(":chat/active-chat-id") === id;
  const isOpen = useQuery(":chat/chat-id") === id;
  const bodyId = useId();
  // A description of spaces alone is trimmed to nothing, and the row then looks as if it had none.
  const description = chat.info["chat-description"]?.trim();
  // Stands once in the row: after the description, or else after the participants.
  const time = <TimeAgo time={new Date(chat["last-reply-at"] ?? chat["inserted-at"])} />;
  // The button has no handler of its own: its click, from the keyboard too, bubbles up to the row.
  return (
    // biome-ignore lint/a11y: the keyboard has the button around the icon
    <div
      className={classes(
        "comment-list-item has-comment-menu is-chat",
        isOpen && "is-open",
        chat["resolved-at"] && "is-resolved",
      )}
      onClick={() => dispatch(event(":chat/toggle", { "chat-id": id }))}
    >
      <button
        type="button"
        className="comment-opener"
        aria-label={withCount(text("chat/open", "Open chat"), unread)}
        aria-describedby={bodyId}
        aria-expanded={isOpen}
      >
        <Icon icon=":phosphor/chats-circle" size={28} color={isActive ? ":primary" : ":muted"} />
        {unread > 0 && <span className="chat-unread">{shortCount(unread)}</span>}
      </button>
      <div id={bodyId} className="comment-body">
        {description && (
          <p>
            <b className="semibold text-text">{description}</b> {time}
          </p>
        )}
        <p>
          {participantsLine(names, text)} {!description && time}
        </p>
        <div className="flex flex-wrap gap1 mt1">
          {participants.map((accountId) => (
            <AccountFace key={accountId} id={accountId} size={1.5} />
          ))}
        </div>
      </div>
      <CommentMenu comment={chat} />
    </div>
  );
}
