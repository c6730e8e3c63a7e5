import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import type { AnchorReference } from "@client/ui/overlays/Popover";
import { Popover } from "@client/ui/overlays/Popover";
import type { ParagraphId } from "@model/document/rich-text";
import { NewCommentRow } from "../composer/CommentReplyRow";
import { CommentThread } from "./CommentThread";
import { CloseButton, CommentAvatar, keepToItself, useHoverEvents } from "./parts";

function Face({ id, onClick }: { readonly id: string; readonly onClick: () => void }) {
  return (
    <button type="button" {...useHoverEvents({ "comment-id": id })} onClick={onClick}>
      <CommentAvatar id={id} />
    </button>
  );
}

type Props = {
  readonly ids: readonly string[];
  /** Adds a row for a new comment on this paragraph. */
  readonly paragraphId?: ParagraphId;
  readonly pickersAbove?: boolean;
};

/** Several threads, one below the other. */
export function ThreadList({ ids, paragraphId, pickersAbove }: Props) {
  const { dispatch, text } = useApp();
  const threadId = useQuery(":comments/thread-id");
  const goTo = (id: string) => {
    if (threadId) dispatch(event(":comments/open", { "comment-id": id, "thread-id": threadId }));
    document.getElementById(`thread-comment-${id}`)?.scrollIntoView({ block: "nearest" });
  };
  return (
    <div className="thread-list">
      {ids.length > 1 && (
        <header>
          <div className="flex-c justify-between">
            <b>{`${ids.length} ${text("comments/comments", "comments")}`}</b>
            <CloseButton />
          </div>
          <div className="thread-faces">
            {ids.map((id) => (
              <Face key={id} id={id} onClick={() => goTo(id)} />
            ))}
          </div>
        </header>
      )}
      {paragraphId && (
        <NewCommentRow paragraphId={paragraphId} takesFocus={ids.length === 0} pickersAbove={pickersAbove} />
      )}
      <div id={`thread-container-${ids[0]}`} className="thread-container">
        {ids.map((id) => (
          <div key={id} id={`thread-comment-${id}`}>
            <CommentThread id={id} pickersAbove={pickersAbove} />
          </div>
        ))}
      </div>
    </div>
  );
}

type PopoverOfParagraph = { readonly paragraphId: ParagraphId; readonly anchor: AnchorReference };

/** The threads of a paragraph that isn't on the page, such as a beat; `ParagraphCommentButton` opens it. */
export function ThreadPopover({ paragraphId, anchor }: PopoverOfParagraph) {
  const ids = useQuery(":comments/roots-for-paragraph-id", paragraphId) ?? [];
  if (!useQuery(":comments/paragraph-open?", paragraphId)) return null;
  return (
    <Popover
      open
      anchor={anchor}
      anchorCorner="top right"
      popoverCorner="top left"
      useLegacy
      shadowEvent={event(":comments/?close")}
    >
      {/* biome-ignore lint/a11y: it only keeps clicks from what it hangs on */}
      <div
        className="comment-card is-popover"
        onClick={keepToItself}
        onDoubleClick={keepToItself}
        onContextMenu={keepToItself}
      >
        <ThreadList ids={ids} paragraphId={paragraphId} />
      </div>
    </Popover>
  );
}
