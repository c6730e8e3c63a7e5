import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import { type CommentRecord, isBlankComment } from "@model/comments/records";
import type { ParagraphId } from "@model/document/rich-text";
import { emptyRichText } from "@model/document/rich-text";
import { replyPath } from "../state";
import { AccountFace } from "../thread/parts";
import type { ComposerProps } from "./CommentComposer";
import { CommentComposer } from "./CommentComposer";
import type { OfInput } from "./write-events";

export function SendButton({ onClick, isIdle }: { readonly onClick: () => void; readonly isIdle?: boolean }) {
  const { text } = useApp();
  return (
    <button
      type="button"
      className="comment-send"
      aria-label={text("send", "Send")}
      disabled={isIdle}
      onMouseDown={(press) => press.preventDefault()}
      onClick={onClick}
    >
      <Icon icon=":ui/send" size={14} noColor />
    </button>
  );
}

/** Who may no longer comment still finds what they were writing. */
export function NotSent({ content }: Pick<ComposerProps, "content">) {
  const { text } = useApp();
  return (
    <p className="comment-note">
      {text("comments/not-sent", "Your comment was not sent")}: “{content.t.trim()}”{" "}
      {text("comments/no-longer", "You can no longer comment here.")}
    </p>
  );
}

type RowProps = Pick<ComposerProps, "inputPath" | "content" | "takesFocus" | "pickersAbove"> & {
  readonly input: OfInput;
};

function Row({ input, ...composer }: RowProps) {
  const { dispatch } = useApp();
  const accountId = useQuery(":current-account")?.id;
  const isOffered = useQuery(input["reply?"] ? ":comments/may-comment?" : ":comments/takes-new?");
  if (!accountId) return null;
  if (!isOffered) return isBlankComment(composer.content) ? null : <NotSent content={composer.content} />;
  const submit = () => dispatch(event(":comments/submit", input));
  return (
    <div className="comment-reply-row">
      <AccountFace id={accountId} size={1.5} />
      <CommentComposer
        {...composer}
        onChange={(content) => dispatch(event(":comments/set-new-content", { ...input, content }))}
        onSubmit={submit}
        onCancel={() => dispatch(event(":comments/?close", input))}
      />
      <SendButton onClick={submit} />
    </div>
  );
}

/** Answers a thread. */
export function CommentReplyRow({
  root,
  pickersAbove,
}: {
  readonly root: CommentRecord;
  readonly pickersAbove?: boolean;
}) {
  return (
    <Row
      input={{ "comment-id": root.id, "reply?": true }}
      inputPath={replyPath(root)}
      content={useQuery(":comments/reply-content", root.id) ?? emptyRichText}
      pickersAbove={pickersAbove}
    />
  );
}

type NewProps = Pick<RowProps, "takesFocus" | "pickersAbove"> & {
  /** The first letter starts a comment on this paragraph. Without it the row writes the one that was started. */
  readonly paragraphId?: ParagraphId;
};

export function NewCommentRow({ paragraphId, ...row }: NewProps) {
  const started = useQuery(":comments/new");
  const begun = useQuery(":comments/row", paragraphId ?? "");
  const written = paragraphId ? begun : started;
  return (
    <Row
      {...row}
      input={{ "paragraph-id": paragraphId }}
      inputPath={[":comments", paragraphId ?? written?.id ?? ""]}
      content={written?.content ?? emptyRichText}
    />
  );
}
