import { useQuery } from "@client/core/views/view";
import { ParagraphCommentButton } from "@features/comments/thread/ParagraphCommentButton";
import { ThreadPopover } from "@features/comments/thread/ThreadPopover";
import type { ParagraphId } from "@model/document/rich-text";
import { useState } from "react";

type Props = {
  readonly beatId: ParagraphId;
  /** On a closed card, and for readers, the button shows only where there is something to read. */
  readonly isAlone?: boolean;
};

export function CardComments({ beatId, isAlone }: Props) {
  const [holder, setHolder] = useState<HTMLElement | null>(null);
  const threads = useQuery(":comments/roots-for-paragraph-id", beatId);
  if (isAlone && !threads?.length) return null;
  const card = holder?.closest("article");
  return (
    // biome-ignore lint/a11y: it only keeps the button's click from opening the card
    <span ref={setHolder} className="inline-flex self-start" onClick={(click) => click.stopPropagation()}>
      <ParagraphCommentButton paragraphId={beatId} id={`board-comment-${beatId}`} showsEmpty />
      {card && <ThreadPopover paragraphId={beatId} anchor={card} />}
    </span>
  );
}
