// Brings the current hit into view in whatever holds it.
import { type Effects, effect } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, event } from "@client/core/loop/events";
import { isMergeTopic, isNarrowWindow, isUiToggled } from "@client/core/state/accessors";
import { editorView, leavingResearch } from "@client/core/state/editor-view";
import type { State } from "@client/core/state/state";
import { openingEvents } from "@client/editing/focus/holders";
import { showNarrowTab } from "@client/editing/focus/narrow-tab";
import { PAGE_CONTAINER_ID } from "@client/editing/scrolling/scroll-effects";
import { toText } from "@client/editing/scrolling/to-text";
import { coversPage } from "@client/shell/layout/layout-state";
import type { MobileTab } from "@client/ui/interface-state";
import { commentsOf } from "@features/comments/state";
import { rootIdOf } from "@model/comments/records";
import { lookup } from "@model/data";
import { childOrder, mainOrder, paragraphById } from "@model/document/paragraph";
import type { ContainerType } from "@model/search/containers";
import type { Place } from "./search-index";
import { searchOf } from "./state";

declare module "@client/core/loop/effects" {
  interface Effects {
    /** Keeps the keyboard in the panel, and the current hit out from under it. */
    readonly "search/reveal"?: boolean;
  }
}

export const PANEL_ID = "search-panel";

const narrowTabs: Partial<Record<ContainerType, MobileTab>> = {
  ":notes": ":notes",
  ":footnotes": ":notes",
  ":stash": ":stash",
  ":board": ":contents",
};

function eventsFor(state: State, { hit: { id }, row: { parent } }: Place): readonly AppEvent[] {
  const owner = parent["paragraph-id"];
  const isNarrow = isNarrowWindow(state);
  const showsBoard = isUiToggled(state, ":outline/board?");
  const toBoard = !showsBoard && !isNarrow && event(":nav-bar/set-view", { view: ":board" });
  const toPage = event(":nav-bar/set-view", { view: ":script" });
  const isBeat = (each: string | null | undefined) => paragraphById(state, each)?.kind === ":outline/beat";
  // Hits that have only just come leave the caret where it was: another term begins there, too.
  const isBehind = searchOf(state)["loading?"] && !isMergeTopic(state) && !toText(state);
  const scrollTo = (each: string | undefined) =>
    event(":focus/scroll-to", { "paragraph-id": each, "order-path": mainOrder, "behind?": isBehind });
  const openHolder = (order?: ":alts") => (owner ? openingEvents(state, childOrder(owner, order)) : []);
  switch (parent["container-type"]) {
    case ":main-doc":
      return [scrollTo(id)];
    case ":stash":
      return [...openHolder(), toPage];
    case ":alternates":
      return [scrollTo(owner), ...openHolder(":alts")];
    case ":board":
      if (isNarrow) return [event(":nav-outline/set-focus-id", { "item-id": id })];
      return eventList(
        // A note that is being developed has no such sidebar beside it.
        !isBeat(id) && editorView(state) === ":research" && leavingResearch(state, { "keep-scroll?": true }),
        isBeat(id) ? toBoard : event(":sidebar-right/open", { tab: ":story-elements" }),
        event(":outline/open-card", { "card-id": id, "no-focus?": true }),
      );
    case ":notes":
      return [...openHolder(), event(":focus/scroll-to", { "paragraph-id": id, "note?": true })];
    case ":comments":
      return eventList(
        isBeat(lookup(state.comments, id)?.["paragraph-id"]) && toBoard,
        event(":comments/open", { "comment-id": id, "scroll?": true, "no-focus?": true }),
      );
    case ":footnotes":
      return [toPage, event(":notes/select", { id: ":footnote", focus: ":none", "focus-paragraph-id": id })];
  }
}

/** A comment that was opened for the last hit would lie over the next one, and so would its sidebar if it floats. */
function leavingEvents(state: State, { hit, row }: Place): readonly AppEvent[] {
  const { "open-comment-id": openId, "new-comment": written, editing } = commentsOf(state);
  const last = lookup(state.comments, searchOf(state).current?.id ?? "");
  const isItsOwn = last && openId === rootIdOf(last) && !written && !editing;
  if (!isItsOwn || last.id === hit.id) return [];
  const staysOpen = row.parent["container-type"] === ":comments" || !coversPage(state, "sidebar");
  return eventList(event(":comments/close"), !staysOpen && event(":sidebar/close"));
}

export const revealEffects = (state: State, place: Place): Effects => ({
  "search/reveal": true,
  dispatch: [
    ...leavingEvents(state, place),
    ...eventList(showNarrowTab(state, narrowTabs[place.row.parent["container-type"]] ?? ":document")),
    ...eventsFor(state, place),
  ],
});

const GAP = 40;
/** The formatting bar floats there. */
const BOTTOM_ROOM = 112;

const COLUMNS = ".column-beats";

/** Gives back the room that a hit in the first lines needed. */
export function removeHeadRoom(document: Document): void {
  for (const scroller of [document.getElementById(PAGE_CONTAINER_ID), ...document.querySelectorAll(COLUMNS)])
    if (scroller instanceof HTMLElement) scroller.style.removeProperty("padding-top");
}

function uncoverHit(document: Document): void {
  const page = document.getElementById(PAGE_CONTAINER_ID);
  const panel = document.getElementById(PANEL_ID)?.getBoundingClientRect();
  const found =
    page?.querySelector(".found.target") ??
    page?.querySelector(".comment-active") ??
    document.querySelector(`${COLUMNS} .found.target`);
  const scroller = found?.closest<HTMLElement>(COLUMNS) ?? page;
  const hit = found?.getBoundingClientRect();
  if (!scroller || !panel || !hit) return;
  const frame = scroller.getBoundingClientRect();
  const isBeside = frame.right <= panel.left || frame.left >= panel.right;
  const isFree = isBeside || (hit.top >= panel.bottom + GAP / 4 && hit.bottom <= frame.bottom - BOTTOM_ROOM);
  if (isFree) return;
  const wanted = scroller.scrollTop + hit.top - (panel.bottom + GAP);
  // No scrolling brings the first lines below the panel; the page has to start lower.
  if (wanted < 0)
    scroller.style.paddingTop = `${Number.parseFloat(getComputedStyle(scroller).paddingTop) - wanted}px`;
  scroller.scrollTop = Math.max(0, wanted);
}

/**
 * What shows a hit may focus its own field, and the next Enter, meant to replace, would be typed there. With the next key
 * or press the writer says themselves where they want to be.
 */
function holdKeyboard(window: Window): void {
  const { document } = window;
  const field = document.activeElement;
  const panel = document.getElementById(PANEL_ID);
  if (!(field instanceof HTMLInputElement) || !panel?.contains(field)) return;
  const hold = new AbortController();
  const takeBack = () => {
    const active = document.activeElement;
    if (!hold.signal.aborted && field.isConnected && !panel.contains(active) && !active?.closest("dialog"))
      field.focus();
  };
  document.addEventListener("focusin", () => queueMicrotask(takeBack), { signal: hold.signal });
  for (const act of ["keydown", "pointerdown"])
    document.addEventListener(act, () => hold.abort(), { signal: hold.signal, capture: true });
}

effect("search/reveal", (_, { platform: { window } }) => {
  holdKeyboard(window);
  // The page scrolls in the next frame; only after that is the hit where it will stay.
  window.requestAnimationFrame(() => window.requestAnimationFrame(() => uncoverHit(window.document)));
});
