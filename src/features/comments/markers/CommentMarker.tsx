import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { keepCaret } from "@client/core/window/leaving";
import { StaticText } from "@client/richtext/StaticText";
import { caretRect, textBoxOf } from "@client/richtext/text-offsets";
import { classes } from "@client/ui/styles/colors";
import { useAnswers } from "@client/ui/use-answers";
import type { ParagraphId } from "@model/document/rich-text";
import { type CSSProperties, memo, useLayoutEffect, useRef } from "react";
import type { Marker } from "../anchors/queries";
import type { ShownComment } from "../queries";
import { TagSquares } from "../tags/TagChips";
import { AccountFace, CommentAvatar, hasUnread, useHoverEvents } from "../thread/parts";

type Props = {
  readonly paragraphId: ParagraphId;
  readonly marker: Marker;
  /** 0 where the page leaves no room for previews. */
  readonly previewWidth: number;
};

/** A page break or deleted text in the paragraph moves its lines; only then is the marker's place measured. */
function useMeasuredLine(paragraphId: ParagraphId, { start }: Marker) {
  const element = useRef<HTMLDivElement>(null);
  const pages = useQuery(":analysis/page-entries", paragraphId);
  const { showsDeletions } = useQuery(":page/surface");
  const isMoved = showsDeletions || pages.some(({ offset }) => offset > 0 && offset <= start);
  useLayoutEffect(() => {
    const box = isMoved ? textBoxOf(paragraphId) : undefined;
    const drop = box ? `${caretRect(box, start).top - box.getBoundingClientRect().top}px` : null;
    element.current?.style.setProperty("--measured-drop", drop);
  });
  return element;
}

function Bubble({ comments }: { readonly comments: readonly ShownComment[] }) {
  const [first] = comments;
  const count = comments.length === 1 && (first?.["unread-replies"] || first?.["reply-ids"]?.length);
  const looks = classes(
    "comment-bubble",
    comments.some(hasUnread) && "is-unread",
    comments.length > 1 && "is-stack",
    comments.every((comment) => comment["resolved-at"]) && "is-resolved",
  );
  return (
    <span className={looks} aria-hidden>
      {count || null}
    </span>
  );
}

function Faces({ comments }: { readonly comments: readonly ShownComment[] }) {
  const ownId = useQuery(":current-account")?.id ?? "";
  const [first, second] = comments;
  if (first && !second) return <CommentAvatar id={first.id} />;
  return (
    <span className="comment-avatar" aria-hidden>
      <AccountFace id={first?.["account-id"] ?? ownId} size={1.75} />
      {second && <AccountFace id={second["account-id"]} size={1.75} />}
      {comments.length > 2 && <span className="comment-bubble">{comments.length}</span>}
    </span>
  );
}

export const CommentMarker = memo(function CommentMarker({ paragraphId, marker, previewWidth }: Props) {
  const { onEvent, text } = useApp();
  const { ids, "new?": isNew } = marker;
  const comments = useAnswers(":comments/by-id", ids).filter((comment) => comment !== undefined);
  const isTabActive = useQuery(":comments/tab-active?");
  const isPublicOnly = useQuery(":comments/public-only?");
  const openId = useQuery(":comments/open-comment-id");
  const isHovered = useAnswers(":comments/hovered?", ids).includes(true);
  const hover = useHoverEvents({ "comment-ids": ids });
  const element = useMeasuredLine(paragraphId, marker);
  const [first] = comments;
  const isGroup = ids.length > 1;
  const isActive = isNew || ids.some((id) => id === openId);
  const label = isGroup
    ? `${ids.length} ${text("comments/comments", "comments")}`
    : text("comments/open-one", "Open comment");
  const toggle = onEvent(
    isGroup
      ? event(":comments/toggle-thread", { "thread-id": ids[0] })
      : event(":comments/toggle", { "comment-id": ids[0] }),
  );
  const looks = classes(
    "comment-marker",
    isActive && "is-active",
    (isActive || isHovered) && "is-raised",
    comments.some(hasUnread) && "is-unread",
  );
  const place = { "--line": marker.line, "--clamp": marker["clamp-to"] } as CSSProperties;
  return (
    <div ref={element} className={looks} style={place} {...hover}>
      <button
        type="button"
        data-comment-ids={ids.join(" ")}
        aria-label={label}
        aria-expanded={isActive}
        disabled={isNew}
        onMouseDown={keepCaret}
        onClick={toggle}
      >
        {isTabActive || isActive || isPublicOnly ? (
          <Faces comments={comments} />
        ) : (
          <Bubble comments={comments} />
        )}
      </button>
      {isTabActive && !isActive && previewWidth > 0 && first && (
        <button
          type="button"
          tabIndex={-1}
          className="comment-preview"
          style={{ width: previewWidth - 32 }}
          onClick={toggle}
        >
          <TagSquares ids={comments.flatMap((comment) => [...(comment["tag-ids"] ?? [])])} />
          {isGroup ? label : <StaticText content={first.content} />}
        </button>
      )}
    </div>
  );
});
