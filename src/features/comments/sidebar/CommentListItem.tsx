import { event } from "@client/core/loop/events";
import { scriptName } from "@client/core/records/script-records";
import { useApp, useQuery } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import { isChat } from "@model/comments/records";
import { lookup } from "@model/data";
import { capitalised } from "@model/document/text-patterns";
import { memo, type ReactNode, type SyntheticEvent, useId } from "react";
import { ChatListItem } from "../chat/ChatListItem";
import { listItemElementId } from "../markers/card-place";
import type { ShownComment } from "../queries";
import { TagChips } from "../tags/TagChips";
import { CommentMenu } from "../thread/CommentMenu";
import {
  AccountFace,
  Byline,
  CommentAvatar,
  CommentText,
  hasUnread,
  useApproach,
  useHoverEvents,
} from "../thread/parts";
import { ReactionsRow } from "../thread/Reactions";

type OfComment = { readonly comment: ShownComment };

function usePlaceLabel(comment: ShownComment): ReactNode {
  const { text } = useApp();
  const id = comment["present-paragraph-ids"]?.[0];
  const kind = useQuery(":paragraph/kind", id);
  const page = useQuery(":analysis/page-label", id ?? "");
  const isDocument = useQuery(":plumetta?");
  if (kind === ":outline/beat" && isDocument) return text("block", "Block");
  if (kind?.startsWith(":outline/")) {
    const name = kind.slice(":outline/".length);
    return text(`comments.place/${name}`, capitalised(name));
  }
  if (!id && comment["paragraph-contexts"]?.length)
    return <i>{text("comments/deleted-text", "deleted text")}</i>;
  return !isDocument && page !== undefined && comment["in-script?"] ? `p.${page}` : null;
}

function ContextLine({ comment }: OfComment) {
  const { text } = useApp();
  const label = usePlaceLabel(comment);
  const script = lookup(useQuery(":scripts/all"), useQuery(":edited-script-id") ?? "");
  const description = useQuery(":edited-draft")?.["description"];
  const isMain = comment["draft-id"] === script?.["master-id"];
  const title = script?.title?.trim() && scriptName(script, text);
  return (
    <p className="comment-where">
      {label && <span className="flex-n">{label}</span>}
      <Icon icon={isMain ? ":ui/star" : ":snapshots/branch"} size={10} noColor />
      <span className="truncate">
        {isMain ? title || text("main-draft", "Main Draft") : String(description ?? "")}
      </span>
      {comment.visibility === ":private" && (
        <span className="flex-n primary">{text("private", "Private")}</span>
      )}
    </p>
  );
}

const MOST_FACES = 4;

function RepliesRow({ comment }: OfComment) {
  const { text } = useApp();
  const { "reply-ids": ids = [], "unread-replies": unread = 0, "account-ids": writers = [] } = comment;
  if (ids.length === 0) return null;
  return (
    <p className="comment-reply-count">
      <Icon icon=":arrow/bend-down-right" size={14} color={unread > 0 ? ":primary" : ":muted"} />
      <span className="mr-auto">
        {text("comments/replies", "Replies: ")}
        {ids.length}
        {unread > 0 && (
          <>
            {" • "}
            <b>{text("comments/new-replies", "%1 New", [unread])}</b>
          </>
        )}
      </span>
      {writers.slice(1, 1 + MOST_FACES).map((id) => (
        <AccountFace key={id} id={id} size={1.25} />
      ))}
    </p>
  );
}

function ThreadItem({ comment }: OfComment) {
  const { dispatch, text } = useApp();
  const { id } = comment;
  const isOpen = useQuery(":comments/open?", id);
  const { isApproached, approachEvents } = useApproach();
  const bodyId = useId();
  const looks = classes(
    "comment-list-item has-comment-menu",
    isOpen && "is-open",
    hasUnread(comment) && "is-unread",
    comment["resolved-at"] && "is-resolved",
  );
  const toggle = ({ target }: SyntheticEvent) => {
    if (!(target as Element).closest("a"))
      dispatch(event(":comments/toggle", { "comment-id": id, "scroll?": true }));
  };
  return (
    // biome-ignore lint/a11y: the keyboard has the button around the face
    <div
      id={listItemElementId(id)}
      className={looks}
      onClick={toggle}
      {...approachEvents}
      {...useHoverEvents({ "comment-id": id })}
    >
      <button
        type="button"
        className="comment-opener"
        aria-label={text("comments/open-one", "Open comment")}
        aria-describedby={bodyId}
        aria-expanded={isOpen}
      >
        <CommentAvatar id={id} />
      </button>
      <div id={bodyId} className="comment-body">
        {comment.unread && <span className="off-screen">{text("comments/new", "New comment")}</span>}
        <Byline accountId={comment["account-id"]} comment={comment} />
        <ContextLine comment={comment} />
        <TagChips comment={comment} />
        <CommentText content={comment.content} className="is-clamped" />
        <ReactionsRow comment={comment} />
        <RepliesRow comment={comment} />
      </div>
      {isApproached && (!isOpen || comment["in-script?"]) && <CommentMenu comment={comment} />}
    </div>
  );
}

export const CommentListItem = memo(function CommentListItem({ id }: { readonly id: string }) {
  const comment = useQuery(":comments/by-id", id);
  if (!comment) return null;
  return isChat(comment) ? <ChatListItem chat={comment} /> : <ThreadItem comment={comment} />;
});
