import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { useEscape } from "@client/ui/overlays/escape";
import type { ParagraphId } from "@model/document/rich-text";
import { type ReactNode, useEffect, useLayoutEffect, useRef } from "react";
import { NewCommentCard } from "../composer/NewCommentCard";
import { CommentThread } from "../thread/CommentThread";
import { keepToItself } from "../thread/parts";
import { ThreadList } from "../thread/ThreadPopover";
import type { CardLayout } from "./card-place";
import { makeRoomFor, placeCard } from "./card-place";

type CardProps = {
  readonly commentId: string;
  /** Of the paragraph that has the marker, while the page shows the script. */
  readonly paragraphId: ParagraphId | undefined;
  readonly children: ReactNode;
};

function useCardLayout(): CardLayout {
  const layout = useQuery(":comments-layout");
  const isNarrow = Boolean(useQuery(":window/narrow?"));
  return { isNarrow, columnWidth: layout?.["beside-page?"] && !isNarrow ? layout["comment-mode-width"] : 0 };
}

function usePlacing(place: (card: HTMLElement) => void) {
  const card = useRef<HTMLDivElement>(null);
  const latest = useRef(place);
  latest.current = place;
  useLayoutEffect(() => place(card.current!));
  useEffect(() => {
    let frame = 0;
    const placeNow = () => card.current && latest.current(card.current);
    // Paragraphs that a scroll brings to the page are there a frame later.
    const follow = () => {
      placeNow();
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(placeNow);
    };
    const sizes = new ResizeObserver(() => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(placeNow);
    });
    for (const element of [
      card.current!.firstElementChild,
      ...document.querySelectorAll(".page-spacer, #page-text-area"),
    ])
      if (element) sizes.observe(element);
    const listening = new AbortController();
    const options = { capture: true, passive: true, signal: listening.signal };
    window.addEventListener(
      "scroll",
      (scroll) => card.current?.contains(scroll.target as Node) || follow(),
      options,
    );
    window.addEventListener("focusin", follow, options);
    visualViewport?.addEventListener("resize", follow, options);
    return () => {
      listening.abort();
      sizes.disconnect();
      cancelAnimationFrame(frame);
    };
  }, []);
  return card;
}

function Card({ commentId, paragraphId, children }: CardProps) {
  const { dispatch } = useApp();
  const layout = useCardLayout();
  // Drawn, and so placed, again when the marker moves.
  useQuery(":comments/markers", paragraphId ?? "");
  const card = usePlacing((element) => {
    placeCard(element, commentId, paragraphId !== undefined, layout);
    makeRoomFor(element);
  });
  useEffect(() => () => makeRoomFor(null), []);
  useEscape(true, () => dispatch(event(":comments/?close")));
  useEffect(() => {
    if (paragraphId) return undefined;
    const closeBeside = ({ target }: MouseEvent) => {
      const isInside =
        target instanceof Element &&
        target.closest(".comment-card, .comment-list-item, .overlay-layer, dialog");
      if (!isInside) dispatch(event(":comments/?close"));
    };
    document.addEventListener("mousedown", closeBeside, true);
    return () => document.removeEventListener("mousedown", closeBeside, true);
  }, [dispatch, paragraphId]);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps presses from the frame
    <div ref={card} className="comment-card is-floating" onMouseDown={keepToItself}>
      <div>{children}</div>
    </div>
  );
}

function OpenComment({ id }: { readonly id: string }) {
  const entry = useQuery(":comments/index-entry", id);
  const isBoard = useQuery(":ui/toggled?", ":outline/board?");
  const paragraphId = entry?.["in-script?"] && !isBoard ? entry["present-paragraph-ids"][0] : undefined;
  const group =
    useQuery(":comments/markers", paragraphId ?? "").find(({ ids }) => ids.includes(id))?.ids ?? [];
  const showsGroup = Boolean(useQuery(":comments/thread-id")) && group.length > 1;
  const { columnWidth } = useCardLayout();
  return (
    <Card commentId={id} paragraphId={paragraphId}>
      {showsGroup ? (
        <ThreadList ids={group} />
      ) : (
        <CommentThread key={id} id={id} hasCloseButton={!paragraphId || columnWidth === 0} />
      )}
    </Card>
  );
}

export function OpenThread() {
  const openId = useQuery(":comments/open-comment-id");
  const newId = useQuery(":comments/new-id");
  const paragraphId = useQuery(":comments/new-copies")?.[0]?.id;
  const isWrittenHere = useQuery(":comments/new-place") === ":page";
  if (!newId || !isWrittenHere) return openId ? <OpenComment id={openId} /> : null;
  return (
    <Card commentId={newId} paragraphId={paragraphId}>
      <NewCommentCard />
    </Card>
  );
}
