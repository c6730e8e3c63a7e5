import { eventList } from "@client/core/loop/event-list";
import { event, handle } from "@client/core/loop/events";
import { followEdits } from "@client/core/loop/guards";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import {
  isDocumentFlavour,
  isMergeView,
  isNarrowWindow,
  uiSetting,
  windowDimensions,
} from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { pageLineHeight } from "@client/core/views/view-format";
import { equal, getIn, indexOfId, lookup } from "@model/data";
import { pageOf } from "@model/document/analysis/analysis-readers";
import { mainOrder, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { PathOperation } from "@model/operations/types";
import { analysisOf, displayedIds, isMasked, linesAbove, linesOf } from "./page-window-lines";
import { type PageWindow, pageWindowPath } from "./page-window-state";

/** Smaller moves stay inside what is drawn. */
const LEAST_SCROLL_PX = 150;
/** Lines drawn above the view, and in all beyond the view's own. */
const usualReach = { above: 100, spare: 150 };
const passingReach = { above: 14, spare: 0 };
const reachOf = (isPassing: boolean | undefined) => (isPassing ? passingReach : usualReach);
/** A very long paragraph must not use up the window by itself. */
const MOST_LINES_COUNTED = 15;
/** The closed title page and the upper margin of a script. */
const LINES_OF_HEAD = 12;
/** The real head is lower where the page has no margins. */
const LINES_OF_DOUBT = 4;

/** A paragraph of the order by its index, and the lines above it. */
type Place = { readonly index: number; readonly lines: number };

const windowOf = (state: State): PageWindow => state.edit?.["page/window"] ?? {};

const isCondensed = (state: State): boolean =>
  Boolean(getIn(state, [":current-account", ":settings", ":view", ":condensed?"]));

function topLineAt(state: State, scrollTop: number): number {
  const isSplit = isMergeView(state) && uiSetting(state, ":merge/mode") === ":split";
  const head = isDocumentFlavour(state) || isNarrowWindow(state) || isSplit ? 0 : LINES_OF_HEAD;
  return Math.floor(scrollTop / pageLineHeight(state)) - head;
}

/** Where the window begins now; nothing when its first paragraph has left the order. */
function currentStart(state: State, ids: readonly ParagraphId[]): Place | undefined {
  const { "rendered-ids": [first = ""] = [], "start-index": known = 0 } = windowOf(state);
  const index = ids[known] === first ? known : indexOfId(ids, first);
  return index < 0 ? undefined : { index, lines: linesAbove(state, ids, index) };
}

/** The paragraph that covers a line. Walking from where the window is costs as much as the move is long. */
function placeOfLine(state: State, ids: readonly ParagraphId[], line: number, from?: Place): Place {
  if (line <= 0) return { index: 0, lines: 0 };
  let { index, lines } = from ?? { index: 0, lines: 0 };
  while (index > 0 && lines > line) lines -= linesOf(state, ids[--index]!);
  if (index === 0) lines = 0;
  for (; index < ids.length - 1; index++) {
    const next = lines + linesOf(state, ids[index]!);
    if (next > line) break;
    lines = next;
  }
  return { index, lines };
}

function documentSize(state: State, ids: readonly ParagraphId[]) {
  const analysis = analysisOf(state);
  const perPage = state.document?.format?.page?.type === ":a4" ? 70 : 66;
  const lines = isMasked(state) ? linesAbove(state, ids, ids.length) : (analysis?.["total-lines"] ?? 0);
  const pages = isMasked(state) ? Math.floor(lines / perPage) : (analysis?.pages ?? 0);
  const displayed = () => {
    if (isNarrowWindow(state)) return lines;
    if (isCondensed(state)) return Math.max(lines, 59);
    return isDocumentFlavour(state) ? lines + 16 : (pages + 1) * perPage;
  };
  return { perPage, pages, totalLines: lines, displayLines: displayed() };
}

/** The window from a paragraph on. It reaches at least to `keptId`. */
function windowFrom(
  state: State,
  ids: readonly ParagraphId[],
  start: Place,
  scrollTop: number,
  { keptId, isPassing }: { readonly keptId?: ParagraphId | null; readonly isPassing?: boolean },
): PageWindow {
  const before = windowOf(state);
  const topLine = topLineAt(state, scrollTop);
  const viewLines = Math.floor((windowDimensions(state)?.[1] ?? 0) / pageLineHeight(state));
  const budget = reachOf(isPassing).spare + viewLines;
  const viewEnd = topLine + viewLines + LINES_OF_DOUBT;
  const keptIndex = keptId ? ids.indexOf(keptId, start.index) : -1;
  let end = start.index;
  let lines = 0;
  let topId: ParagraphId | null = null;
  for (let spent = 0; end < ids.length; end++) {
    if (spent >= budget && start.lines + lines >= viewEnd && end > keptIndex) break;
    if (!topId && start.lines + lines > topLine) topId = ids[end]!;
    const own = linesOf(state, ids[end]!);
    lines += own;
    spent += Math.min(own, MOST_LINES_COUNTED);
  }
  const rendered = ids.slice(start.index, end);
  const { perPage, pages, totalLines, displayLines } = documentSize(state, ids);
  // Few pages are filled to their last line, so the lines alone would fall behind.
  const topPage = topId ? pageOf(analysisOf(state), topId) : undefined;
  const focusId = state.edit?.selection?.["focus-id"];
  return {
    // The page is drawn again only when these are others.
    "rendered-ids": equal(rendered, before["rendered-ids"]) ? before["rendered-ids"] : rendered,
    "first-id": ids[0] ?? null,
    "start-index": start.index,
    "lines-before": start.lines,
    "window-lines": lines,
    "lines-after": end < ids.length ? Math.max(0, totalLines - start.lines - lines) : 0,
    "passing?": Boolean(isPassing),
    "display-lines": displayLines,
    "top-paragraph-id": topId,
    "focus-rendered?": Boolean(focusId && rendered.includes(focusId)),
    "total-pages": pages,
    "page-position": topPage ?? Math.max(0, topLine) / perPage,
    "relative-position": displayLines > 0 ? Math.max(0, topLine) / displayLines : 0,
    "scroll-top": scrollTop,
    "line-height": pageLineHeight(state),
    "rendered?": true,
  };
}

const startForScroll = (
  state: State,
  ids: readonly ParagraphId[],
  scrollTop: number,
  isPassing?: boolean,
): Place =>
  placeOfLine(state, ids, topLineAt(state, scrollTop) - reachOf(isPassing).above, currentStart(state, ids));

const whenFirstShown = (state: State) => (windowOf(state)["rendered?"] ? [] : [event(":page/first-shown")]);

const isMeasured = (state: State): boolean =>
  typeof analysisOf(state)?.["total-lines"] === "number" && pageLineHeight(state) > 0;

const topMenu = [":edit", ":top-menu"] as const;
const showTopMenu = (y: number): PathOperation[] => [
  setAt([...topMenu, ":show?"], true),
  setAt([...topMenu, ":y"], y),
];

handle(":page/show-top-menu", ({ state }) => ({
  "apply-ops": showTopMenu(windowOf(state)["scroll-top"] ?? 0),
}));

/** The menu at the top shows near the beginning and makes way when the writer scrolls on. */
function topMenuOps(state: State, scrollTop: number, isForced: boolean): readonly PathOperation[] {
  const isShown = getIn(state, [...topMenu, ":show?"]) !== false;
  const isDown = scrollTop > (windowOf(state)["scroll-top"] ?? 0);
  if ((isForced && scrollTop > 0) || (isDown && isShown))
    return [setAt([...topMenu, ":show?"], false), setAt([":edit", ":scenes", ":popover", ":open?"], false)];
  return scrollTop < 200 && !isShown ? showTopMenu(0) : [];
}

/** Menus close while the page moves under them; a caret that has left the window gives way to the top paragraph. */
function eventsAfterScroll(state: State, window: PageWindow, isForced: boolean) {
  const { selection, tfm, sidebar } = state.edit ?? {};
  const isAway = !window["focus-rendered?"];
  const top = lookup(analysisOf(state)?.paragraphs, window["top-paragraph-id"] ?? "");
  const focused = paragraphById(state, selection?.["focus-id"]);
  const isOnPage = equal(selection?.["order-path"] ?? mainOrder, mainOrder);
  // A page that flies past may come to rest near the caret again.
  const losesCaret =
    isAway && !window["passing?"] && focused && !focused["alt?"] && !tfm?.["macro?"] && isOnPage;
  const itemId = top?.["part-of-nav-item-id"];
  const followsOutline =
    (sidebar?.tab ?? ":nav") === ":nav" || Boolean(state.edit?.["breakdown-mode"]?.["open?"]);
  const holdsMenu = Boolean(getIn(selection, [":hold-menu?"]));
  return eventList(
    isAway && event(":page/top-scene", { "scene-id": top?.["scene-id"] }),
    !isForced && tfm?.["open?"] && !holdsMenu && event(":text-format-menu/close"),
    !isForced && state.edit?.["expand-hover?"] && event(":focus/expand-hover", false),
    losesCaret && event(":focus/blur", { "scrolled?": true }),
    isAway &&
      followsOutline &&
      itemId !== undefined &&
      event(":nav-outline/set-focus-id", { "item-id": itemId }),
  );
}

handle(":page/update-window", ({ state, now }, payload) => {
  const { "order-path": path = mainOrder, "force?": isForced = false } = payload ?? {};
  const before = windowOf(state)["scroll-top"] ?? 0;
  const scrollTop = payload?.["scroll-top"] ?? before;
  const isCovered = !windowOf(state)["passing?"] && Math.abs(scrollTop - before) <= LEAST_SCROLL_PX;
  if (!isMeasured(state) || (!isForced && isCovered)) {
    const isUp = scrollTop - before < -32 || scrollTop <= 0;
    return isNarrowWindow(state) && isUp ? { "apply-ops": showTopMenu(scrollTop) } : undefined;
  }
  const ids = displayedIds(state, path);
  // The open title page is higher than the top line allows for.
  const isPassing = payload?.["passing?"] && !state.edit?.["doc-menu"]?.["open?"];
  const start = startForScroll(state, ids, scrollTop, isPassing);
  const window = windowFrom(state, ids, start, scrollTop, { isPassing });
  const scrolling = [":edit", ":ui", ":window"] as const;
  return {
    "apply-ops": [
      setAt(pageWindowPath, window),
      setAt([...scrolling, ":last-scroll"], now),
      setAt([...scrolling, ":scrolled?"], true),
      ...(equal(path, mainOrder) ? topMenuOps(state, scrollTop, isForced) : []),
    ],
    // At once: an event that waits in the queue may be the one that puts the caret into the new window.
    "dispatch-after": [...eventsAfterScroll(state, window, isForced), ...whenFirstShown(state)],
  };
});

/** More new paragraphs than fit any window. */
const LONG_PASTE = 200;

/** The page is about to go to the caret at the end of what was pasted, so all before that needn't be drawn. */
function startAfterLongPaste(state: State, ids: readonly ParagraphId[]): Place | undefined {
  const id = state.edit?.selection?.["focus-id"];
  const isNew = id && lookup(analysisOf(state)?.heights, id) === undefined;
  if (!isNew || (windowOf(state)["rendered-ids"]?.indexOf(id) ?? -1) < LONG_PASTE) return undefined;
  const index = ids.indexOf(id);
  const lines = linesAbove(state, ids, index);
  return placeOfLine(state, ids, lines - usualReach.above, { index, lines });
}

handle(":page/refit-window", ({ state }) => {
  if (!state.document || !isMeasured(state)) return;
  const before = windowOf(state);
  const ids = displayedIds(state);
  const kept = currentStart(state, ids);
  const lineHeight = pageLineHeight(state);
  const {
    "scroll-top": top = 0,
    "lines-before": lines = 0,
    "line-height": heightBefore = lineHeight,
  } = before;
  // The text is held still when the space above it changes, which moves the scroll position as much.
  const scrollTop = kept
    ? Math.max(0, kept.lines * lineHeight + (top / heightBefore - lines) * lineHeight)
    : top;
  const focusId = state.edit?.selection?.["focus-id"];
  const start = startAfterLongPaste(state, ids) ?? kept ?? startForScroll(state, ids, scrollTop);
  const shown = before["rendered-ids"] ?? [];
  const topId = before["top-paragraph-id"] ?? "";
  const isTopShown = shown.slice(0, LONG_PASTE).includes(topId);
  const window = windowFrom(state, ids, start, scrollTop, {
    // What one looks at, though a co-writer has brought much in above it.
    keptId: focusId && shown.includes(focusId) ? focusId : isTopShown ? topId : null,
    isPassing: kept && before["passing?"],
  });
  if (equal(window, before)) return undefined;
  return {
    "apply-ops": [setAt(pageWindowPath, window)],
    "dispatch-after": whenFirstShown(state),
  };
});

afterChangesOf(
  [
    mainOrder,
    [":edit", ":analysis", ":total-lines"],
    [":edit", ":analysis", ":pages"],
    [":edit", ":view-format"],
    [":env-info", ":window", ":dimensions"],
  ],
  event(":page/refit-window"),
);

followEdits((_, operations) =>
  operations.some(([, params]) => params["remote?"])
    ? { "apply-ops": [setAt([":edit", ":page/others-edit"], operations)] }
    : undefined,
);
