import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import type { ParagraphId } from "@model/document/rich-text";
import { TagSquares } from "../tags/TagChips";
import { useHoverEvents } from "./parts";

type Props = {
  readonly paragraphId: ParagraphId;
  readonly id?: string;
  /** A click starts a comment instead of showing those that are there. */
  readonly startsNew?: boolean;
  readonly showsEmpty?: boolean;
  readonly showsTags?: boolean;
  readonly size?: number;
};

/** Counts a paragraph's open threads and opens its `ThreadPopover`. */
export function ParagraphCommentButton({
  paragraphId,
  id,
  startsNew,
  showsEmpty,
  showsTags,
  size = 16,
}: Props) {
  const { text } = useApp();
  const {
    "open-count": count = 0,
    unread = 0,
    "tag-ids": tagIds = [],
  } = useQuery(":comments/paragraph-stats", paragraphId) ?? {};
  const ofParagraph = { "paragraph-id": paragraphId };
  const hover = useHoverEvents(ofParagraph);
  if (count === 0 && !showsEmpty) return null;
  return (
    <span className="inline-flex items-center" {...hover}>
      <IconButton
        id={id}
        icon=":cards/comment"
        size={size}
        small
        caption={count > 0 ? String(count) : undefined}
        color={unread > 0 ? ":primary" : ":muted"}
        tooltip={text("comments/open", "Open comments")}
        onClick={event(startsNew ? ":comments/start-focused" : ":comments/toggle", ofParagraph)}
      />
      {showsTags && <TagSquares ids={tagIds} />}
    </span>
  );
}
