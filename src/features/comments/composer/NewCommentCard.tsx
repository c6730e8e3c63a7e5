import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { Modal } from "@client/ui/overlays/Modal";
import { commentContexts } from "@model/comments/records";
import { CommentContexts } from "../thread/CommentContexts";
import { Byline, CloseButton } from "../thread/parts";
import { VisibilityMenu } from "../thread/VisibilityMenu";
import { NewCommentRow } from "./CommentReplyRow";

/** The comment that is being written. */
export function NewCommentCard() {
  const { text } = useApp();
  const written = useQuery(":comments/new");
  const accountId = useQuery(":current-account")?.id;
  if (!written || !accountId) return null;
  return (
    <article className="comment-thread" aria-label={text("comments/new", "New comment")}>
      <div className="comment-menu is-plain">
        <CloseButton />
      </div>
      <Byline accountId={accountId} />
      <VisibilityMenu
        value={written.visibility}
        choose={(visibility) => event(":comments/set-new-visibility", { visibility })}
      />
      <CommentContexts contexts={commentContexts(written.info.paragraphs)} />
      <NewCommentRow key={written.id} takesFocus={!written["found-again?"]} />
    </article>
  );
}

/** For a comment that has no place beside the page. */
export function NewCommentModal() {
  if (useQuery(":comments/new-place") !== ":modal") return null;
  return (
    <Modal open shadowEvent={event(":comments/?close")}>
      <div className="comment-card is-modal">
        <NewCommentCard />
      </div>
    </Modal>
  );
}
