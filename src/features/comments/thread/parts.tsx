import type { Events } from "@client/core/loop/events";
import { event } from "@client/core/loop/events";
import { momentText, timeAgo } from "@client/core/views/time-text";
import { useClock } from "@client/core/views/use-clock";
import { useApp, useQuery } from "@client/core/views/view";
import { StaticText } from "@client/richtext/StaticText";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Avatar, sizeClasses } from "@client/ui/displays/Avatar";
import { displayName } from "@client/ui/displays/people";
import { Icon } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import type { CommentRecord } from "@model/comments/records";
import type { RichText } from "@model/document/rich-text";
import { assistantAccountId } from "@model/product/assistant";
import { type SyntheticEvent, useEffect, useState } from "react";
import type { ShownComment } from "../queries";

export function AccountFace({ id, size }: { readonly id: string; readonly size: number }) {
  const account = useQuery(":account-info", id);
  if (id !== assistantAccountId) return <Avatar member={{ ...account, id }} size={size} />;
  return (
    <span role="img" aria-label={account?.name} className={`avatar bg-ai-wash ai-ink ${sizeClasses(size)}`}>
      <Icon icon=":ui/sparkle" size={size * 10} noColor />
    </span>
  );
}

export function AccountName({ id }: { readonly id: string }) {
  return displayName(useQuery(":account-info", id));
}

export function TimeAgo({ time }: { readonly time: Date }) {
  const { text } = useApp();
  const now = useClock(30_000);
  // The service's clock may be ahead of this one.
  const ago = timeAgo(time, now) ?? text("just-now", "just now");
  return (
    <time dateTime={time.toISOString()} title={momentText(time)}>
      {ago}
    </time>
  );
}

function PendingMark() {
  const { text } = useApp();
  return (
    <span role="status" className="flex-cc spin" aria-label={text("comments/sending", "Sending")}>
      <Icon icon=":ui/spinner" size={14} color=":strong-muted" />
    </span>
  );
}

type BylineProps = { readonly accountId: string; readonly comment?: CommentRecord };

export const Byline = ({ accountId, comment }: BylineProps) => (
  <div className="comment-by">
    <b className={classes("truncate", accountId === assistantAccountId && "ai-ink")}>
      <AccountName id={accountId} />
    </b>
    {comment && (comment["pending?"] ? <PendingMark /> : <TimeAgo time={comment["inserted-at"]} />)}
  </div>
);

type TextProps = { readonly content: RichText; readonly className?: string };

export function CommentText({ content, className }: TextProps) {
  const { text } = useApp();
  return (
    <div className={classes("comment-content", className)}>
      {content.t === "" ? (
        <i className="muted">{text("comments/emptied", "This comment was deleted.")}</i>
      ) : (
        <StaticText content={content} />
      )}
    </div>
  );
}

export function CloseButton() {
  const { text } = useApp();
  return (
    <IconButton
      icon=":ui/close"
      size={16}
      small
      aria-label={text("close", "Close")}
      onClick={event(":comments/?close")}
    />
  );
}

/** The writer's face with the number of replies, or of the unread ones. */
export function CommentAvatar({ id }: { readonly id: string }) {
  const comment = useQuery(":comments/by-id", id);
  if (!comment) return null;
  const unread = comment["unread-replies"] ?? 0;
  const count = unread || comment["reply-ids"]?.length;
  return (
    <span className="comment-avatar" aria-hidden>
      <AccountFace id={comment["account-id"]} size={1.75} />
      {count ? <span className={classes("comment-bubble", unread > 0 && "is-unread")}>{count}</span> : null}
    </span>
  );
}

export const hasUnread = (comment: ShownComment | undefined): boolean =>
  Boolean(comment?.unread || comment?.["unread-replies"]);

/** Marks a thread as read for as long as it is shown in a tab that the writer can see. */
export function useSeen(rootId: string): void {
  const { dispatch } = useApp();
  const comment = useQuery(":comments/by-id", rootId);
  useEffect(() => {
    if (!comment || !hasUnread(comment)) return undefined;
    const see = () => {
      if (document.visibilityState === "visible")
        dispatch(event(":comments/seen", { "comment-id": comment.id }));
    };
    see();
    document.addEventListener("visibilitychange", see);
    return () => document.removeEventListener("visibilitychange", see);
  }, [comment, dispatch]);
}

/** Lets the commented words light up while the pointer is on an element. */
export function useHoverEvents(what: Events[":comments/hover"]) {
  const { dispatch } = useApp();
  return {
    onMouseEnter: () => dispatch(event(":comments/hover", what)),
    onMouseLeave: () => dispatch(event(":comments/unhover", what)),
  };
}

/** A row of a long list gets its buttons only once the pointer or the focus has come to it. */
export function useApproach() {
  const [isApproached, setApproached] = useState(() => matchMedia("(hover: none)").matches);
  const approach = () => setApproached(true);
  return { isApproached, approachEvents: { onPointerMove: approach, onFocus: approach } };
}

export const keepToItself = (from: SyntheticEvent): void => from.stopPropagation();
