import { command } from "@client/core/loop/commands";
import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import {
  isDocumentFlavour,
  isMergeView,
  isNarrowWindow,
  isUiToggled,
  uiSetting,
} from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { shownTranslationId } from "@client/core/state/translation-mode";
import {
  deviceSetting,
  keepsFontSize,
  pageFontSize,
  squishesWhenNarrow,
  type ViewFormat,
  viewFontOf,
  windowWidthOf,
} from "@client/core/views/view-format";
import { currentOrder } from "@client/editing/focus/focus-ops";
import { equal, getIn, type Keyword } from "@model/data";
import { effectiveFormat } from "@model/document/document-format";
import {
  type LayoutInputs,
  maxCharsForWindow,
  NARROW_WIDTH,
  pageLayout,
} from "@model/document/lines/page-geometry";
import { mainOrder } from "@model/document/paragraph";
import { setChangedOps } from "@model/operations/path-operations";
import {
  type AuxMode,
  isPinned,
  NO_ROOM_FOR_BOTH,
  NO_ROOM_FOR_NOTE,
  type Side,
  sidebarOf,
} from "./layout-state";

let areCommentsOpen: (state: State) => boolean = () => false;

/** Registers when the comments want their column beside the page. */
export function openCommentsWhen(test: (state: State) => boolean): void {
  areCommentsOpen = test;
}

function layoutInputs(state: State, zoom: number | string | undefined, x: number | undefined): LayoutInputs {
  const flag = (...path: readonly Keyword[]) => Boolean(getIn(state, [":edit", ...path]));
  const { page } = effectiveFormat(state);
  const isMerge = isMergeView(state);
  const floats = flag(":view", ":focus-mode?") || flag(":pending-import?");
  const aux = state.edit?.["aux-view"];
  const ratio = deviceSetting(state, ":layout", ":aux-view-ratio");
  const dragStart = aux?.["resizing?"] ? aux["resize-start-x"] : undefined;
  return {
    windowWidth: windowWidthOf(state),
    maxChars: page["max-chars"],
    marginChars: page["margin-left"],
    charRatio: viewFontOf(state)["char-ratio"],
    fontSize: pageFontSize(state, zoom),
    keepsFontSize: keepsFontSize(state),
    isLeftPinned: !floats && isPinned(state, "sidebar"),
    isRightPinned: !floats && !isMerge && isPinned(state, "sidebar-right"),
    rightWidth: sidebarOf(state, "sidebar-right").width,
    areCommentsOpen: !isUiToggled(state, ":outline/board?") && areCommentsOpen(state),
    isAuxOpen: aux?.["open?"],
    auxRatio: typeof ratio === "number" ? ratio : undefined,
    auxDrag: x !== undefined && typeof dragStart === "number" ? x - dragStart : 0,
    isMergeView: isMerge,
    isSplit:
      (isMerge && !isNarrowWindow(state) && uiSetting(state, ":merge/mode") === ":split") ||
      Boolean(shownTranslationId(state)),
    isSchedule: flag(":schedule?"),
  };
}

handle(":layout/recalculate-view-font", ({ state }) => ({
  "apply-ops": setChangedOps(state, [":edit"], [[":view-font", viewFontOf(state)]]),
  "dispatch-after": [event(":layout/recalculate-format")],
}));

/** Whether the lines of the text may break elsewhere now. A draft is first analysed as for a wide window. */
function changesLines(state: State, format: ViewFormat, hasZoomed: boolean | undefined): boolean {
  const before = state.edit?.["view-format"];
  if (!before) return format["narrow?"];
  if (before.font !== format.font || before["no-squish?"] !== format["no-squish?"]) return true;
  if (before["narrow?"] !== format["narrow?"]) return true;
  const followsWindow = isDocumentFlavour(state) || format["no-squish?"];
  return followsWindow && (Boolean(hasZoomed) || before["narrow-max-chars"] !== format["narrow-max-chars"]);
}

handle(":layout/recalculate-format", ({ state }, options = {}) => {
  const inputs = layoutInputs(state, options["zoom-new-level"], options.x);
  const reanalysis = event(":analyzer/init-order-path", { "load-draft?": true, "no-clean?": true });
  let layout = pageLayout(inputs);
  // The resize is about to unpin a sidebar; until then the page has the room as if it had.
  if (layout.strategy === ":too-narrow") layout = pageLayout({ ...inputs, isRightPinned: false });
  if (layout.strategy === ":too-narrow" || inputs.windowWidth === 0) return;
  const isNarrow = isNarrowWindow(state);
  const format: ViewFormat = {
    ...layout.format,
    font: viewFontOf(state).font,
    "narrow?": isNarrow,
    "narrow-max-chars": isNarrow
      ? maxCharsForWindow(inputs.windowWidth, inputs.charRatio, inputs.fontSize)
      : null,
    "no-squish?": !squishesWhenNarrow(state),
  };
  const aux = state.edit?.["aux-view"];
  const needsAnalysis = options["reanalyze-draft?"] || changesLines(state, format, options["zoom-changed?"]);
  return {
    "apply-ops": setChangedOps(
      state,
      [":edit"],
      [
        [":view-format", format],
        [":sidebar-right", sidebarOf(state, "sidebar-right")],
        [":sidebar", sidebarOf(state, "sidebar")],
        [":comments-layout", layout["comments-area"]],
        [":left-gutter", layout["left-space"]],
        [":aux-view", { ...aux, ...layout["aux-view"] }],
      ],
    ),
    "dispatch-after": eventList(isUiToggled(state, ":outline/board?") && event(":board/recalc-column-width")),
    dispatch: eventList(needsAnalysis && state.document && reanalysis),
  };
});

afterChangesOf([[":document", ":format", ":page"]], event(":layout/recalculate-format"));

const unpin = (side: Side): AppEvent => event(`:${side}/toggle-pin`, { "close?": true });

/** Whether the view beside the page would have room with these changes. */
export function auxFits(state: State, changes: Partial<LayoutInputs>): boolean {
  const layout = pageLayout({ ...layoutInputs(state, undefined, undefined), isAuxOpen: true, ...changes });
  return layout.strategy !== ":too-narrow" && layout["aux-view"]["show?"];
}

/** Unpins the sidebars that would leave the view beside the page no room, the left one first. */
function roomForAux(state: State, windowWidth: number): readonly AppEvent[] {
  const inputs = layoutInputs(state, undefined, undefined);
  const isShown = (pins: Partial<LayoutInputs>) => auxFits(state, { windowWidth, ...pins });
  if (windowWidth === 0 || isShown({})) return [];
  return eventList(
    inputs.isLeftPinned && unpin("sidebar"),
    inputs.isRightPinned && !isShown({ isLeftPinned: false }) && unpin("sidebar-right"),
  );
}

handle(":window/resized", ({ state }, { dimensions }) => {
  const [width] = dimensions;
  const focusId = state.edit?.selection?.["focus-id"];
  const noteNeedsRoom = Boolean(uiSetting(state, ":notes/selected")) && width <= NO_ROOM_FOR_NOTE;
  const left = isPinned(state, "sidebar");
  const right = isPinned(state, "sidebar-right");
  // A mode such as the chat would float over the page and its bars, so the contents give way to it.
  const holdsMode = Boolean(sidebarOf(state, "sidebar-right").mode);
  const aux = state.edit?.["aux-view"];
  const writesBeside =
    (aux?.mode === ":stash" || aux?.mode === ":notes") && !equal(currentOrder(state), mainOrder);
  const turnsNarrow = width <= NARROW_WIDTH && !isNarrowWindow(state);
  return {
    // The text with the caret stays in view, or what is typed next would be lost.
    "dispatch-first": [
      ...(aux?.["open?"] ? roomForAux(state, width) : []),
      ...eventList(
        writesBeside &&
          turnsNarrow &&
          event(":ui/set-value", { setting: ":mobile/editor-tab", value: aux.mode }),
      ),
    ],
    "apply-ops": [
      setAt([":env-info", ":window", ":dimensions"], dimensions),
      setAt([":env-info", ":window", ":narrow?"], width <= NARROW_WIDTH),
    ],
    "paragraph-command": focusId ? { "paragraph-id": focusId, command: command(":quill/re-render") } : null,
    dispatch: eventList(
      state.document && event(":page/update-window", { "force?": true }),
      left && width <= NO_ROOM_FOR_BOTH && (noteNeedsRoom || (right && holdsMode)) && unpin("sidebar"),
      right && !holdsMode && (noteNeedsRoom || (left && width <= NO_ROOM_FOR_BOTH)) && unpin("sidebar-right"),
    ),
    "dispatch-after": state.document ? [event(":layout/recalculate-format")] : [],
  };
});

export const closingOf = (mode: AuxMode): AppEvent =>
  mode === ":notes"
    ? event(":notes/select", { id: null })
    : event(mode === ":stash" ? ":stash/edit" : ":history/open", { "close?": true });

handle(":aux-view/set-mode", ({ state }, { mode, "close?": closes }) => {
  const aux = state.edit?.["aux-view"];
  const current = aux?.mode;
  if (closes && (!mode || mode !== current)) return;
  const next = closes ? undefined : mode;
  const width = windowWidthOf(state);
  // A closed view has no width either, so only an open one tells that there is no room.
  const needsAll = width <= NO_ROOM_FOR_BOTH || (Boolean(aux?.["open?"]) && aux?.width === 0);
  return {
    "dispatch-first": eventList(
      // A note keeps its list beside it for as long as there is room.
      next && ((next !== ":notes" && width <= NO_ROOM_FOR_NOTE) || needsAll) && unpin("sidebar"),
      next && needsAll && unpin("sidebar-right"),
      ...(next ? roomForAux(state, width) : []),
    ),
    "apply-ops": [
      setAt([":edit", ":aux-view", ":mode"], next ?? null),
      setAt([":edit", ":aux-view", ":open?"], next !== undefined),
    ],
    "dispatch-after": eventList(
      current && current !== mode && closingOf(current),
      event(":layout/recalculate-format"),
    ),
  };
});
