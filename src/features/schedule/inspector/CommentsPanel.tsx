import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { useOpen } from "@client/ui/overlays/open-flag";
import { classes } from "@client/ui/styles/colors";
import { useAnswers } from "@client/ui/use-answers";
import { CommentComposer } from "@features/comments/composer/CommentComposer";
import { CommentItem } from "@features/comments/thread/CommentItem";
import { AccountFace, Byline, CommentText } from "@features/comments/thread/parts";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import { commentsOpenFlag as flag } from "./inspector-events";

function ThreadEntry({ id }: { readonly id: string }) {
  const { dispatch, text } = useApp();
  const comment = useQuery(":comments/by-id", id);
  if (!comment) return null;
  const count = comment["reply-ids"]?.length ?? 0;
  return (
    <button
      type="button"
      className={classes("schedule-thread", comment["resolved-at"] && "is-resolved")}
      // Until the service has it, its id is not the last one.
      disabled={comment["pending?"]}
      onClick={() => dispatch(event(":schedule/open-comments", { "root-id": id }))}
    >
      <AccountFace id={comment["account-id"]} size={1.5} />
      <div className="minw-0">
        <Byline accountId={comment["account-id"]} comment={comment} />
        <CommentText content={comment.content} />
        {count > 0 && (
          <small className="muted">{`${count} ${count === 1 ? text("comments/one-reply", "reply") : text("comments/many-replies", "replies")}`}</small>
        )}
      </div>
    </button>
  );
}

type InputProps = { readonly paragraphId: ParagraphId; readonly rootId: string | undefined };

function InputRow({ paragraphId, rootId }: InputProps) {
  const { dispatch, text } = useApp();
  const reply = useQuery(":comments/reply-content", rootId ?? "");
  const written = useQuery(":comments/row", paragraphId);
  if (!useQuery(":comments/may-comment?")) return null;
  const input = rootId ? { "comment-id": rootId, "reply?": true } : { "paragraph-id": paragraphId };
  const content = rootId ? reply : written?.content;
  const submit = () => dispatch(event(":comments/submit", input));
  return (
    <footer>
      <CommentComposer
        inputPath={rootId ? [":comments", rootId, ":reply"] : [":comments", paragraphId]}
        content={content ?? emptyRichText}
        takesFocus={rootId !== undefined}
        pickersAbove
        onChange={(next) => dispatch(event(":comments/set-new-content", { ...input, content: next }))}
        onSubmit={submit}
        // It stays where it is until it is sent.
        onCancel={() => undefined}
      />
      <SecondaryButton small onClick={submit}>
        {rootId ? text("comments/reply", "Reply") : text("schedule/start-thread", "Start new thread")}
      </SecondaryButton>
    </footer>
  );
}

/** The threads of a strip, sheet or resource, at the foot of its inspector; those from before an update as well. */
export function CommentsPanel({ paragraphId }: { readonly paragraphId: ParagraphId }) {
  const { dispatch, text } = useApp();
  const isOpen = useOpen(flag);
  const earlier = useQuery(":schedule/earlier-ids", paragraphId);
  const places = [paragraphId, ...earlier];
  const roots = useAnswers(":comments/roots-for-paragraph-id", places)
    .toReversed()
    .flatMap((ids) => ids ?? []);
  const written = useAnswers(":comments/row", places).findLastIndex(Boolean);
  const openId = useQuery(":schedule/open-comment-id");
  // What was begun before an update goes on there, also once its last letter is taken away.
  const writtenId = places[written] ?? paragraphId;
  const rootId = roots.find((id) => id === openId);
  const replies = useQuery(":comments/by-id", rootId ?? "")?.["reply-ids"] ?? [];
  const ids = rootId ? [rootId, ...replies] : roots;
  const title = rootId
    ? text("schedule/comment-replies", "Comments - Replies")
    : text("comments", "Comments");
  return (
    <section className={classes("schedule-comments", isOpen && "is-open")}>
      <header>
        {rootId && (
          <IconButton
            icon=":arrow/left"
            size={14}
            small
            aria-label={text("back", "Back")}
            onClick={event(":schedule/open-comments", { "root-id": null })}
          />
        )}
        <button type="button" aria-expanded={isOpen} onClick={() => dispatch(event(":ui/toggle", { flag }))}>
          {ids.length > 0 ? `${title} (${ids.length})` : title}
          <Icon icon={isOpen ? ":phosphor/caret-down" : ":phosphor/caret-up"} size={14} />
        </button>
      </header>
      {isOpen && (
        <>
          <div>
            {ids.map((id) => (rootId ? <CommentItem key={id} id={id} /> : <ThreadEntry key={id} id={id} />))}
            {ids.length === 0 && (
              <p className="schedule-note">{text("schedule/no-comments", "No comments yet.")}</p>
            )}
          </div>
          <InputRow key={rootId ?? writtenId} paragraphId={writtenId} rootId={rootId} />
        </>
      )}
    </section>
  );
}
