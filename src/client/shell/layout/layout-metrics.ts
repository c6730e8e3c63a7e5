import { command } from "@client/core/loop/commands";
import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import {
  isDocumentFlavour,
  isMergeView,
  isNarrowWindow,
  isUiToggled,
  openDraftId,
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
  isReadable,
  type LayoutInputs,
  maxCharsForWindow,
  NARROW_WIDTH,
  pageLayout,
} from "@model/document/lines/page-geometry";
import { mainOrder } from "@model/document/paragraph";
import { setChangedOps } from "@model/operations/applying/path-operations";
import { hasPanels } from "../sidebar/panels";
import {
  type AuxMode,
  NO_ROOM_FOR_BOTH,
  NO_ROOM_FOR_NOTE,
  type Side,
  type SidebarState,
  sidebarOf,
  sides,
} from "./layout-state";

/** Pinned by the writer, whether there is room or not. */
function isChosen(state: State, side: Side): boolean {
  const sidebar = sidebarOf(state, side);
  return !sidebar["unpinned?"] && hasPanels(sidebar);
}

let areCommentsOpen: (state: State) => boolean = () => false;

/** Registers when the comments want their column beside the page. */
export function openCommentsWhen(test: (state: State) => boolean): void {
  areCommentsOpen = test;
}

function layoutInputs(
  state: State,
  { zoom, x }: { readonly zoom?: number | string; readonly x?: number } = {},
): LayoutInputs {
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
    isLeftPinned: !floats && isChosen(state, "sidebar"),
    isRightPinned: !floats && !isMerge && isChosen(state, "sidebar-right"),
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

/** Whether the window holds all that these inputs open, with a text that can be read. */
function hasRoomFor(state: State, inputs: LayoutInputs): boolean {
  const { windowWidth, isLeftPinned, isRightPinned } = inputs;
  const leastForBoth = uiSetting(state, ":notes/selected") ? NO_ROOM_FOR_NOTE : NO_ROOM_FOR_BOTH;
  if (isLeftPinned && isRightPinned && windowWidth <= leastForBoth) return false;
  return Boolean(inputs.isSchedule) || isReadable(inputs);
}

/** Whether all that is open would have room if just these sidebars were pinned. */
export function hasRoomForPins(
  state: State,
  sides: readonly Side[],
  changes: Partial<LayoutInputs> = {},
): boolean {
  const pins = {
    isLeftPinned: sides.includes("sidebar"),
    isRightPinned: sides.includes("sidebar-right"),
  };
  return hasRoomFor(state, { ...layoutInputs(state), ...pins, ...changes });
}

const pinOf = { sidebar: "isLeftPinned", "sidebar-right": "isRightPinned" } as const;

/** Without the pins for which there is no room. They come back by themselves, since the writer's choice stays. */
function withRoom(state: State, given: LayoutInputs): LayoutInputs {
  if (given.isMergeView || isNarrowWindow(state)) return given;
  const inputs = withoutCrowdingPins(state, given);
  // A translation that has no room beside the text even so stands below it, and needs no more room than that.
  return inputs.isSplit && !isReadable(inputs)
    ? withoutCrowdingPins(state, { ...given, isSplit: false })
    : inputs;
}

function withoutCrowdingPins(state: State, given: LayoutInputs): LayoutInputs {
  const isKept = (side: Side) => (sidebarOf(state, side)["kept-at"] ?? Infinity) <= given.windowWidth;
  const auxMode = given.isAuxOpen ? state.edit?.["aux-view"]?.mode : undefined;
  // A note keeps its list beside it.
  const isOfOther = auxMode === ":stash" || auxMode === ":history";
  // A mode such as the chat would float over the page and its bars, so the contents give way to it.
  const holdsMode = Boolean(sidebarOf(state, "sidebar-right").mode);
  const isLeftFirst =
    holdsMode || (isKept("sidebar") === isKept("sidebar-right") ? isOfOther : isKept("sidebar-right"));
  const crowdsAux = isOfOther && given.windowWidth <= NO_ROOM_FOR_NOTE && !isKept("sidebar");
  let inputs = crowdsAux ? { ...given, isLeftPinned: false } : given;
  for (const side of isLeftFirst ? sides : sides.toReversed()) {
    if (!inputs[pinOf[side]] || hasRoomFor(state, inputs)) continue;
    const isAlone = !(inputs.isLeftPinned && inputs.isRightPinned);
    const isNeeded = side === "sidebar-right" && holdsMode;
    if (!isAlone || !(isNeeded || (isKept(side) && !given.isAuxOpen)))
      inputs = { ...inputs, [pinOf[side]]: false };
  }
  return inputs;
}

function sidebarWithRoom(state: State, side: Side, given: LayoutInputs, inputs: LayoutInputs): SidebarState {
  const sidebar = sidebarOf(state, side);
  const hasNoRoom = Boolean(given[pinOf[side]] && !inputs[pinOf[side]]);
  const leaves = hasNoRoom && !sidebar["no-room?"];
  return { ...sidebar, "no-room?": hasNoRoom, ...(leaves && { "open?": false }) };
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
  if (shownTranslationId(state) && before["holds-two?"] !== format["holds-two?"]) return true;
  const followsWindow = isDocumentFlavour(state) || format["no-squish?"];
  return followsWindow && (Boolean(hasZoomed) || before["narrow-max-chars"] !== format["narrow-max-chars"]);
}

handle(":layout/recalculate-format", ({ state }, options = {}) => {
  const given = layoutInputs(state, { zoom: options["zoom-new-level"], x: options.x });
  const inputs = withRoom(state, given);
  const reanalysis = event(":analyzer/init-order-path", { "load-draft?": true, "no-clean?": true });
  let layout = pageLayout(inputs);
  // A mode keeps its sidebar, however wide that was drawn.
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
        [":sidebar-right", sidebarWithRoom(state, "sidebar-right", given, inputs)],
        [":sidebar", sidebarWithRoom(state, "sidebar", given, inputs)],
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

handle(":window/resized", ({ state }, { dimensions }) => {
  const [width] = dimensions;
  const focusId = state.edit?.selection?.["focus-id"];
  const aux = state.edit?.["aux-view"];
  const writesBeside =
    (aux?.mode === ":stash" || aux?.mode === ":notes") && !equal(currentOrder(state), mainOrder);
  const isNarrow = width <= NARROW_WIDTH;
  const turnsNarrow = isNarrow && !isNarrowWindow(state);
  const turnsWide = !isNarrow && isNarrowWindow(state);
  // What else shows the document keeps the choice for its draft.
  const isOnNotes = uiSetting(state, ":mobile/editor-tab") === ":notes" && !aux?.mode;
  const holdsNote = isOnNotes && Boolean(openDraftId(state) && uiSetting(state, ":notes/selected"));
  return {
    // What lies beside the text goes away.
    ...((turnsNarrow || turnsWide) && { "leave-field": true }),
    // The text with the caret stays in view, or what is typed next would be lost.
    "dispatch-first": eventList(
      writesBeside &&
        turnsNarrow &&
        event(":ui/set-value", { setting: ":mobile/editor-tab", value: aux.mode }),
    ),
    "apply-ops": [
      setAt([":env-info", ":window", ":dimensions"], dimensions),
      setAt([":env-info", ":window", ":narrow?"], isNarrow),
    ],
    "paragraph-command": focusId ? { "paragraph-id": focusId, command: command(":quill/re-render") } : null,
    "dispatch-after": eventList(
      state.document && event(":layout/recalculate-format"),
      // It had the window for itself.
      turnsWide && holdsNote && event(":aux-view/set-mode", { mode: ":notes" }),
    ),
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
  return {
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
