import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { LoadingDots } from "@client/ui/displays/Dots";
import { displayName } from "@client/ui/displays/people";
import { Icon } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import { useAnswers } from "@client/ui/use-answers";
import { assistantAccountId } from "@model/product/assistant";
import { memo, useLayoutEffect, useRef } from "react";
import { CommentReplyRow } from "../composer/CommentReplyRow";
import { TagChips } from "../tags/TagChips";
import { CommentContexts } from "./CommentContexts";
import { CommentItem, EditableText } from "./CommentItem";
import { CommentMenu } from "./CommentMenu";
import { Byline, useSeen } from "./parts";
import { ReactionsRow } from "./Reactions";
import { VisibilityMenu } from "./VisibilityMenu";

function TypingLine({ rootId }: { readonly rootId: string }) {
  const { text } = useApp();
  const names = useAnswers(":account-info", useQuery(":comments/accounts-writing", rootId)).map(displayName);
  if (names.length === 0) return null;
  const verb = names.length === 1 ? text("is-typing", "is typing...") : text("are-typing", "are typing...");
  return (
    <p className="comment-typing">
      <LoadingDots small />
      {`${names.join(", ")} ${verb}`}
    </p>
  );
}

/** Keeps the newest reply in view. */
function Replies({ ids }: { readonly ids: readonly string[] }) {
  const list = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another reply is the reason to scroll
  useLayoutEffect(() => void list.current?.scrollTo({ top: list.current.scrollHeight }), [ids.length]);
  return (
    <div ref={list} className="comment-replies">
      {ids.map((id) => (
        <CommentItem key={id} id={id} mutesRead />
      ))}
    </div>
  );
}

type Props = { readonly id: string; readonly hasCloseButton?: boolean; readonly pickersAbove?: boolean };

/** A root comment with all that hangs on it. */
export const CommentThread = memo(function CommentThread({ id, hasCloseButton, pickersAbove }: Props) {
  const { text } = useApp();
  const comment = useQuery(":comments/by-id", id);
  const isOwn = useQuery(":current-account")?.id === comment?.["account-id"];
  const mayChange = useQuery(":comments/may-comment?");
  const isPublicOnly = useQuery(":comments/public-only?");
  const isEdited = useQuery(":comments/edit-comment-id") === id;
  useSeen(id);
  if (!comment) return null;
  const { "reply-ids": replyIds = [], "pending?": isPending } = comment;
  const isOthers = (writer: string) => writer !== comment["account-id"] && writer !== assistantAccountId;
  return (
    <article
      aria-label={text("comment", "Comment")}
      className={classes("comment-thread", comment["resolved-at"] && "is-resolved")}
    >
      <div className="has-comment-menu">
        <CommentMenu comment={comment} hasCloseButton={hasCloseButton || isPublicOnly} />
        <Byline accountId={comment["account-id"]} comment={comment} />
        {comment["main-draft-comment?"] && (
          <p className="comment-note flex-c gap1 i">
            <Icon icon=":ui/star" size={10} noColor />
            {text("comment/main-draft-comment", "Main Draft comment")}
          </p>
        )}
        {isOwn && (
          <VisibilityMenu
            value={comment.visibility ?? ":public"}
            isDisabled={isPending || !mayChange}
            hasOthersReplies={comment["account-ids"]?.some(isOthers)}
            choose={(visibility) => event(":comments/set-visibility", { "comment-id": id, visibility })}
          />
        )}
        <TagChips comment={comment} />
        <CommentContexts contexts={comment["paragraph-contexts"] ?? []} entry={comment} />
        <EditableText comment={comment} />
        <ReactionsRow comment={comment} />
      </div>
      {replyIds.length > 0 && <Replies ids={replyIds} />}
      <TypingLine rootId={id} />
      {!isEdited && !isPending && <CommentReplyRow root={comment} pickersAbove={pickersAbove} />}
    </article>
  );
});
