import { windowInSight } from "@client/core/window/sight";
import { PAGE_CONTAINER_ID } from "@client/editing/scrolling/scroll-effects";
import { clampOrNil } from "@model/data";

export type CardLayout = {
  /** The width of the column beside the page; 0 when the card has to lie over the text. */
  readonly columnWidth: number;
  readonly isNarrow: boolean;
};

const GAP = 8;
const WIDEST = 512;
const LEAST_HEIGHT = 160;
/** Above the keyboard of a phone there is no room for both the commented lines and a thread. */
const LEAST_SHARE = 0.85;

type Span = { readonly top: number; readonly bottom: number };

/** Between the bars, and above the keyboard of a phone. */
function roomInWindow(): Span {
  const page = document.getElementById(PAGE_CONTAINER_ID)?.getBoundingClientRect();
  const bar = document.querySelector(".narrow-bar.is-top")?.getBoundingClientRect();
  const tabs = document.querySelector(".narrow-tabs")?.getBoundingClientRect();
  const sight = windowInSight(window);
  return {
    top: Math.max(page?.top ?? 64, bar?.bottom ?? 0, sight.top) + GAP,
    bottom: Math.min(sight.bottom, tabs?.top ?? sight.bottom) - GAP,
  };
}

function setFrame(card: HTMLElement, left: number, width: number, height: number): void {
  const fitting = Math.min(width, innerWidth - 2 * GAP);
  card.style.width = `${fitting}px`;
  card.style.left = `${clampOrNil(GAP, left, innerWidth - fitting - GAP)}px`;
  card.style.maxHeight = `${height}px`;
}

function setTop(card: HTMLElement, top: number, room: Span): void {
  card.style.top = `${clampOrNil(room.top, top, room.bottom - card.offsetHeight)}px`;
}

function beside(card: HTMLElement, left: number, top: number, width: number): void {
  const room = roomInWindow();
  setFrame(card, left, width, room.bottom - room.top);
  setTop(card, top, room);
}

/** Out of the window, where its fields still take the keyboard. */
const AWAY = "-200vh";

/** Below the commented lines, or above them when it fits better there. It leaves the window with them. */
function overText(card: HTMLElement, marker: Element, isNarrow: boolean): void {
  const room = roomInWindow();
  const paragraph = marker.closest(".paragraph") ?? marker;
  const lines = [marker, ...paragraph.querySelectorAll(".comment-active")].map((each) =>
    each.getBoundingClientRect(),
  );
  const top = Math.min(...lines.map((line) => line.top)) - GAP;
  const bottom = Math.max(...lines.map((line) => line.bottom)) + GAP;
  if ((bottom < room.top || top > room.bottom) && mayLeave(card, isNarrow)) {
    card.style.top = AWAY;
    return;
  }
  const { left, width } = paragraph.getBoundingClientRect();
  const cardWidth = isNarrow ? innerWidth : Math.min(WIDEST, width);
  const most = room.bottom - room.top;
  const least = isNarrow ? LEAST_SHARE * most : LEAST_HEIGHT;
  const frame = (height: number) =>
    setFrame(card, left + (width - cardWidth) / 2, cardWidth, clampOrNil(least, height, most));
  const [above, below] = [top - room.top, room.bottom - bottom];
  frame(below);
  const isAbove = card.scrollHeight > below && above > below;
  if (isAbove) frame(above);
  setTop(card, isAbove ? top - card.offsetHeight : bottom, room);
}

/** Not from under its writer's hands. On a phone it has the whole window anyway. */
const mayLeave = (card: HTMLElement, isNarrow: boolean): boolean =>
  !isNarrow && !card.matches(":focus-within");

export const listItemElementId = (commentId: string): string => `comment-item-${commentId}`;

/**
 * At the comment's marker, else at its item in the list. Beside the page, a card whose marker was scrolled away
 * stays; over the text it would cover what is written there.
 */
export function placeCard(card: HTMLElement, commentId: string, isOnPage: boolean, layout: CardLayout): void {
  const marker = document.querySelector(`[data-comment-ids~="${CSS.escape(commentId)}"]`);
  if (marker && layout.columnWidth > 0) {
    const { right, top } = marker.getBoundingClientRect();
    beside(card, right + 2 * GAP, top - GAP, Math.min(WIDEST, layout.columnWidth));
  } else if (marker) overText(card, marker, layout.isNarrow);
  else if (!isOnPage) {
    const item = (
      document.getElementById(listItemElementId(commentId)) ?? document.getElementById("sidebar-panel")
    )?.getBoundingClientRect();
    beside(card, (item?.right ?? 0) + GAP, item?.top ?? 0, WIDEST);
  } else if (layout.columnWidth === 0 && mayLeave(card, layout.isNarrow)) card.style.top = AWAY;
  else if (!card.style.top || card.style.top === AWAY)
    beside(card, innerWidth, 0, layout.columnWidth || WIDEST);
}

/** The previews that would lie under the card go below it, each where the one before leaves room, and back without it. */
export function makeRoomFor(card: HTMLElement | null): void {
  const previews = Array.from(document.querySelectorAll<HTMLElement>(".comment-preview"));
  for (const preview of previews) preview.style.translate = "";
  if (!card || previews.length === 0) return;
  const { top, bottom } = card.getBoundingClientRect();
  const places = previews.map((preview) => preview.getBoundingClientRect());
  let free = bottom + GAP;
  for (const [index, place] of places.entries()) {
    if (place.bottom <= top + GAP || place.top >= free) continue;
    previews[index]!.style.translate = `0 ${free - place.top}px`;
    free += place.height + GAP;
  }
}
