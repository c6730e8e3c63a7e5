import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { classes } from "@client/ui/styles/colors";
import type { CommentRecord } from "@model/comments/records";
import { equal } from "@model/data";
import { emptyRichText } from "@model/document/rich-text";
import { memo } from "react";
import { CommentComposer } from "../composer/CommentComposer";
import { NotSent } from "../composer/CommentReplyRow";
import { CommentMenu } from "./CommentMenu";
import { AccountFace, Byline, CommentText } from "./parts";
import { ReactionsRow } from "./Reactions";

function Editor({ comment: { id, content } }: { readonly comment: CommentRecord }) {
  const { dispatch, text } = useApp();
  const edited = useQuery(":comments/edit-content") ?? emptyRichText;
  if (!useQuery(":comments/may-comment?"))
    return (
      <>
        <CommentText content={content} />
        {!equal(edited, content) && <NotSent content={edited} />}
      </>
    );
  return (
    <div className="comment-editor">
      <CommentComposer
        inputPath={[":comments", id]}
        content={edited}
        isEdit
        takesFocus
        onChange={(content) => dispatch(event(":comments/set-edit-content", { content }))}
        onSubmit={() => dispatch(event(":comments/edit!"))}
        onCancel={() => dispatch(event(":comments/?cancel-edit"))}
      />
      <LinkButton fontSize="f8" onClick={event(":comments/edit!")}>
        {text("comments/save", "Save")}
      </LinkButton>
      {" • "}
      <LinkButton fontSize="f8" onClick={event(":comments/cancel-edit")}>
        {text("comments/cancel", "Cancel")}
      </LinkButton>
    </div>
  );
}

/** A comment's text, or the field that changes it. */
export function EditableText({ comment }: { readonly comment: CommentRecord }) {
  const isEdited = useQuery(":comments/edit-comment-id") === comment.id;
  return isEdited ? <Editor comment={comment} /> : <CommentText content={comment.content} />;
}

type Props = {
  readonly id: string;
  /** Drawn muted once it has been read. */
  readonly mutesRead?: boolean;
  /** Without menu and reactions. */
  readonly isReadOnly?: boolean;
};

/** One reply, or a comment by itself. */
export const CommentItem = memo(function CommentItem({ id, mutesRead, isReadOnly }: Props) {
  const comment = useQuery(":comments/record", id);
  const isEdited = useQuery(":comments/edit-comment-id") === id;
  if (!comment) return null;
  return (
    <div
      className={classes(
        "comment-item has-comment-menu",
        mutesRead && !comment.unread && "is-read",
        comment["pending?"] && "o-70",
      )}
    >
      <AccountFace id={comment["account-id"]} size={1.5} />
      <div className="comment-body">
        <Byline accountId={comment["account-id"]} comment={comment} />
        {isReadOnly ? <CommentText content={comment.content} /> : <EditableText comment={comment} />}
        {!isReadOnly && <ReactionsRow comment={comment} />}
      </div>
      {!isReadOnly && !isEdited && <CommentMenu comment={comment} />}
    </div>
  );
});
