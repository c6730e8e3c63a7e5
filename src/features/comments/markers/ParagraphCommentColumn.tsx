import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PAGE_CONTAINER_ID } from "@client/editing/scrolling/scroll-effects";
import type { AtParagraph } from "@client/page/places";
import { IconButton } from "@client/ui/buttons/IconButton";
import { classes } from "@client/ui/styles/colors";
import type { ParagraphId } from "@model/document/rich-text";
import { useEffect, useState } from "react";
import { settleStretches } from "../anchors/stretches";
import { keepToItself } from "../thread/parts";
import { CommentMarker } from "./CommentMarker";

const PAUSE_MS = 400;

/** Searches the commented words exactly once the typing in their paragraph has paused. */
function useSettling(id: ParagraphId): void {
  const { dispatch } = useApp();
  const text = useQuery(":paragraph/text", id);
  const anchors = useQuery(":comments/of-paragraph", id)?.anchors;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the text begins the wait anew
  useEffect(() => {
    const settle = () =>
      settleStretches(anchors?.map(({ copy }) => copy) ?? []) && dispatch(event(":comments/settled"));
    const timer = setTimeout(settle, PAUSE_MS);
    return () => clearTimeout(timer);
  }, [text, anchors, dispatch]);
}

function AddButton({ id }: { readonly id: ParagraphId }) {
  const { text } = useApp();
  return (
    <div id={`paragraph-id-${id}`} className="comment-offer fade-in">
      <IconButton
        icon=":sidebar/comments-new"
        size={16}
        small
        circle
        keepFocus
        tooltip={text("comments/start", "Start a comment")}
        onClick={event(":comments/start-focused", { "paragraph-id": id })}
      />
    </div>
  );
}

function Column({ id }: { readonly id: ParagraphId }) {
  const markers = useQuery(":comments/markers", id);
  const layout = useQuery(":comments-layout");
  const isOffered = useQuery(":comments/offered-id") === id;
  const mode = useQuery(":sidebar-right")?.mode;
  useSettling(id);
  // Both have marks of their own there.
  if (mode === ":shot-list-mode" || mode === ":table-read") return null;
  const previewWidth = layout?.["beside-page?"] ? Math.min(512, layout["comment-mode-width"]) : 0;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the paragraph's menu away
    <div
      className={classes("comment-column", (layout?.width ?? 0) < 32 && "is-inside")}
      onContextMenu={keepToItself}
    >
      {markers.map((marker) => (
        <CommentMarker key={marker.ids[0]} paragraphId={id} marker={marker} previewWidth={previewWidth} />
      ))}
      {isOffered && !markers.some(({ line }) => line === 0) && <AddButton id={id} />}
    </div>
  );
}

/** The markers beside one paragraph of the page. Most paragraphs have none, and draw nothing. */
export function ParagraphCommentColumn({ id }: AtParagraph) {
  return useQuery(":comments/column?", id) ? <Column id={id} /> : null;
}

/** The paragraph in whose right margin the pointer is. */
function paragraphBeside({ target, clientX }: MouseEvent): ParagraphId | undefined {
  const paragraph = target instanceof Element ? target.closest<HTMLElement>(".page .paragraph") : null;
  if (!paragraph) return undefined;
  const margin = Number.parseFloat(getComputedStyle(paragraph).paddingLeft);
  const isInMargin = clientX > paragraph.getBoundingClientRect().right - Math.min(margin, 80);
  return isInMargin ? paragraph.dataset["paragraphId"] : undefined;
}

/** Offers a new comment beside selected text, or beside the pointer. One listener serves all paragraphs. */
export function GutterPointer() {
  const { dispatch } = useApp();
  const [hoveredId, setHoveredId] = useState<ParagraphId>();
  const textId = useQuery(":tfm/paragraph-id");
  const hasSelection = useQuery(":tfm/open?");
  const hindrances = [
    !useQuery(":comments/may-comment?"),
    useQuery(":window/narrow?"),
    useQuery(":comments/public-only?"),
    useQuery(":revert-mode?"),
    useQuery(":comments/new-open?"),
  ];
  const isOff = hindrances.some(Boolean);
  const offered = (!isOff && (hoveredId ?? (hasSelection && textId))) || null;
  useEffect(() => dispatch(event(":comments/offer", { "paragraph-id": offered })), [dispatch, offered]);
  useEffect(() => {
    const page = document.getElementById(PAGE_CONTAINER_ID);
    const follow = (move: MouseEvent) => setHoveredId(move.buttons === 0 ? paragraphBeside(move) : undefined);
    const listening = new AbortController();
    page?.addEventListener("mousemove", follow, { passive: true, signal: listening.signal });
    page?.addEventListener("mouseleave", () => setHoveredId(undefined), { signal: listening.signal });
    return () => listening.abort();
  }, []);
  return null;
}
