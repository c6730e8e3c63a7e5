import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { windowWidthOf } from "@client/core/views/view-format";
import { isSeen } from "@client/ui/seen";
import { getIn, type Keyword } from "@model/data";
import type { PathOperation } from "@model/operations/types";
import { closingOf, hasRoomForPins } from "../layout/layout-metrics";
import {
  allowedWidth,
  isFloating,
  isPinned,
  type Side,
  type SidebarMode,
  type SidebarState,
  sidebarOf,
  sides,
} from "../layout/layout-state";
import { sidebarModes } from "./panels";

type OpenOrClose = { readonly "open?"?: boolean; readonly "close?"?: boolean };
/** Without a flag the pin changes; `open?` pins and `close?` unpins. */
type Pinning = OpenOrClose;
/** With `silent?` the sidebar stays as open or closed as it is. */
type TabChoice = { readonly tab: Keyword; readonly "silent?"?: boolean };

declare module "@client/core/loop/events" {
  interface Events {
    ":sidebar/open": { readonly tab?: Keyword; readonly "pin?"?: boolean };
    ":sidebar/close": null;
    ":sidebar/toggle": null;
    ":sidebar/set-tab": TabChoice;
    ":sidebar/toggle-pin": Pinning;
    /** Puts the sidebar away for a tour, without storing that as the writer's choice. */
    ":sidebar/-unpin": { readonly tab?: Keyword };
    ":sidebar/toggle-support": { readonly "close?"?: boolean };
    ":sidebar/toggle-collab-invite": OpenOrClose;
    ":sidebar/toggle-expanded-mobile": null;
    /** Without a flag it opens only the help that is due. */
    ":sidebar/show-help": OpenOrClose;
    /** A mode pins the sidebar; `info` is laid into its state for the panel to read. */
    ":sidebar-right/open": {
      readonly tab?: Keyword;
      readonly info?: SidebarState;
      readonly "pin?"?: boolean;
      readonly mode?: SidebarMode;
    };
    ":sidebar-right/close": { readonly "unpin?"?: boolean };
    ":sidebar-right/toggle": null;
    /** The shown tab once more closes the sidebar. */
    ":sidebar-right/set-tab": TabChoice & { readonly "close?"?: boolean };
    ":sidebar-right/toggle-pin": Pinning;
    /** As for the other side. The tab is the one that stands there when it opens again. */
    ":sidebar-right/-unpin": { readonly tab: Keyword };
    ":sidebar-right/close-suggestions": null;
    ":sidebar-right/resize-start": { readonly x: number };
    ":sidebar-right/resize": { readonly x: number };
    ":sidebar-right/resize-end": null;
  }
}

const recalculate = event(":layout/recalculate-format");

const changes = (side: Side, to: SidebarState): readonly PathOperation[] =>
  setKeysAt([":edit", `:${side}`], to);

const otherSide = (side: Side): Side => (side === "sidebar" ? "sidebar-right" : "sidebar");

const NO_ROOM = ":sidebar/pin-both-small-screen";

/** Once. A sidebar that opens along with something, such as a row of a table, must not take the next keys. */
function tellOfRoom(
  { state, text }: Pick<HandlerContext, "state" | "text">,
  isByHand: boolean,
): readonly AppEvent[] {
  const title = text("small-screen", "Small screen");
  const info = text(
    "sidebar/pin-both-small-screen-info",
    "Your current screen size is too small to allow both sidebars to be pinned. We will unpin the other one for you.",
  );
  if (isByHand) {
    const request = { message: title, info, then: event(":no-op"), "no-cancel?": true };
    return [event(":ui.prompt/open-once", { id: NO_ROOM, ...request })];
  }
  if (isSeen(state, NO_ROOM)) return [];
  const notice = { kind: ":info", title, message: info, "disappear-after": 10_000 } as const;
  return [event(":notifications/show", notice), event(":ui/mark-seen", { item: NO_ROOM })];
}

function togglePin(side: Side, { state, text }: HandlerContext, asked: Pinning | undefined): Effects {
  const other = otherSide(side);
  const isFocusMode = Boolean(getIn(state, [":edit", ":view", ":focus-mode?"]));
  const pins =
    !asked?.["close?"] && Boolean(asked?.["open?"] || isFocusMode || isFloating(sidebarOf(state, side)));
  // The view beside the page must not stay open out of sight: the other sidebar gives way, or else the view closes.
  const aux = pins && state.edit?.["aux-view"]?.["show?"] ? state.edit["aux-view"].mode : undefined;
  const closesAux = aux && !hasRoomForPins(state, [side]);
  const crowdsOther =
    pins && isPinned(state, other) && !hasRoomForPins(state, sides, closesAux ? { isAuxOpen: false } : {});
  return {
    "apply-ops": [
      ...changes(side, { "unpinned?": !pins, "kept-at": pins ? windowWidthOf(state) : null }),
      ...(pins ? changes(other, { "kept-at": null }) : []),
    ],
    dispatch: [
      ...(isFocusMode && pins ? [event(":focus-mode/toggle", { "turn-off?": true })] : []),
      ...eventList(closesAux && closingOf(aux)),
      recalculate,
      event(":settings/set", { p: [`:${side}`, ":unpinned?"], v: !pins }),
      ...(crowdsOther ? tellOfRoom({ state, text }, !asked?.["open?"]) : []),
    ],
  };
}

handle(":sidebar/toggle-pin", (context, asked) => togglePin("sidebar", context, asked));
handle(":sidebar-right/toggle-pin", (context, asked) => togglePin("sidebar-right", context, asked));

/** The comments light up in the text, and take room beside it, for as long as their tab is the chosen one. */
const commentsFollow = (before: SidebarState["tab"], after: SidebarState["tab"]): readonly AppEvent[] =>
  (before === ":comments") === (after === ":comments")
    ? []
    : [recalculate, event(after === ":comments" ? ":comments/highlight-on" : ":comments/highlight-off")];

handle(":sidebar/open", ({ state }, asked) => {
  const sidebar = sidebarOf(state, "sidebar");
  const tab = asked?.tab ?? sidebar.tab ?? sidebar["last-tab"] ?? null;
  return {
    "apply-ops": changes("sidebar", { "open?": true, tab, "last-tab": tab }),
    "dispatch-after": commentsFollow(sidebar.tab, tab),
    dispatch: asked?.["pin?"] ? [event(":sidebar/toggle-pin", { "open?": true })] : [],
  };
});

handle(":sidebar/close", ({ state }) =>
  state.edit?.sidebar?.["open?"] ? { "dispatch-after": [event(":sidebar/toggle")] } : undefined,
);

handle(":sidebar/toggle", ({ state }) => {
  const { "open?": isOpen, tab = null, "last-tab": last = null } = sidebarOf(state, "sidebar");
  return { "apply-ops": changes("sidebar", { "open?": !isOpen, tab: tab ?? last, "last-tab": tab ?? last }) };
});

handle(":sidebar/set-tab", ({ state }, { tab, "silent?": isSilent }) => ({
  "apply-ops": changes("sidebar", isSilent ? { tab } : { tab, "open?": true }),
  "dispatch-after": commentsFollow(state.edit?.sidebar?.tab, tab),
}));

/** The sidebar that a tour puts away is pinned again in its course, and no question about room may come between. */
const putAway = (state: State, side: Side, to: SidebarState): readonly PathOperation[] => [
  ...changes(side, { ...to, "unpinned?": true, "open?": false }),
  ...(hasRoomForPins(state, sides) ? [] : changes(otherSide(side), { "unpinned?": true, "open?": false })),
];

handle(":sidebar/-unpin", ({ state }, asked) => {
  const tab = asked?.tab ?? ":nav";
  return {
    "apply-ops": putAway(state, "sidebar", { tab }),
    "dispatch-after": [recalculate, ...commentsFollow(state.edit?.sidebar?.tab, tab)],
  };
});

handle(":sidebar/toggle-support", ({ state }, asked) => ({
  "apply-ops": changes("sidebar", {
    "support-open?": !asked?.["close?"] && !state.edit?.sidebar?.["support-open?"],
  }),
}));

handle(":sidebar/toggle-collab-invite", ({ state }, asked) => {
  const panels = state.edit?.sidebar?.state;
  const isOpen = Boolean(asked?.["open?"]) || (!asked?.["close?"] && !panels?.["collab-invite?"]);
  return { "apply-ops": changes("sidebar", { state: { ...panels, "collab-invite?": isOpen } }) };
});

handle(":sidebar/toggle-expanded-mobile", ({ state }) => ({
  "apply-ops": changes("sidebar", { "expanded-mobile?": !state.edit?.sidebar?.["expanded-mobile?"] }),
}));

handle(":sidebar/show-help", ({ state }, asked) => {
  const opens = Boolean(asked?.["open?"] || (state.edit?.sidebar?.["show-help-soon?"] && !asked?.["close?"]));
  if (!opens && !asked?.["close?"]) return;
  return { "apply-ops": changes("sidebar", { "show-help-soon?": false, "help-open?": opens }) };
});

function endOfMode(state: State, next?: SidebarMode): readonly AppEvent[] {
  const { mode } = sidebarOf(state, "sidebar-right");
  const panel = mode !== next && sidebarModes.get(mode);
  return panel ? [panel.close({ "close?": true, "keep-sidebar?": true })] : [];
}

handle(":sidebar-right/open", ({ state }, asked) => {
  const { info, mode, "pin?": pins } = asked ?? {};
  const sidebar = { ...sidebarOf(state, "sidebar-right"), ...info };
  const tab = asked?.tab ?? sidebar.tab ?? sidebar["last-tab"] ?? null;
  return {
    "apply-ops": changes("sidebar-right", {
      ...info,
      "open?": true,
      tab,
      "last-tab": tab,
      mode: mode ?? null,
    }),
    dispatch: [
      recalculate,
      ...(isFloating(sidebar) && (mode || pins)
        ? [event(":sidebar-right/toggle-pin", { "open?": true })]
        : []),
      ...endOfMode(state, mode),
    ],
  };
});

handle(":sidebar-right/close", ({ state }, asked) => ({
  "dispatch-after": [
    ...(asked?.["unpin?"] ? [event(":sidebar-right/toggle-pin", { "close?": true })] : []),
    ...(state.edit?.["sidebar-right"]?.["open?"] ? [event(":sidebar-right/toggle")] : []),
  ],
}));

handle(":sidebar-right/toggle", ({ state }) => {
  const { "open?": isOpen, tab, "last-tab": last } = sidebarOf(state, "sidebar-right");
  const shown = tab ?? last ?? null;
  return {
    "apply-ops": changes("sidebar-right", {
      "open?": !isOpen,
      tab: isOpen ? null : shown,
      "last-tab": shown,
    }),
    dispatch: [recalculate],
  };
});

handle(":sidebar-right/set-tab", ({ state }, { tab, "close?": closes, "silent?": isSilent }) => {
  if (tab === state.edit?.["sidebar-right"]?.tab && !isSilent)
    return { dispatch: [event(":sidebar-right/close")] };
  return {
    "dispatch-first": endOfMode(state),
    "apply-ops": changes("sidebar-right", { tab, mode: null, ...(!isSilent && { "open?": !closes }) }),
  };
});

handle(":sidebar-right/-unpin", ({ state }, { tab }) => ({
  "dispatch-first": endOfMode(state),
  "apply-ops": putAway(state, "sidebar-right", { tab, "last-tab": tab, mode: null }),
  "dispatch-after": [recalculate],
}));

handle(":sidebar-right/close-suggestions", ({ state }) => {
  const { tab, "last-tab": last } = sidebarOf(state, "sidebar-right");
  if ((tab ?? last) !== ":suggestions") return;
  return {
    dispatch: [
      event(":sidebar-right/close", { "unpin?": true }),
      event(":sidebar-right/set-tab", { tab: ":stash", "silent?": true }),
    ],
  };
});

handle(":sidebar-right/resize-start", ({ state }, { x }) => ({
  "apply-ops": changes("sidebar-right", {
    resizing: { x, width: allowedWidth(sidebarOf(state, "sidebar-right").width) },
  }),
}));

handle(":sidebar-right/resize", ({ state }, { x }) => {
  const start = state.edit?.["sidebar-right"]?.resizing;
  if (!start) return;
  const width = allowedWidth(Math.min(start.width + start.x - x, windowWidthOf(state) / 3));
  return { "apply-ops": changes("sidebar-right", { width }), "dispatch-after": [recalculate] };
});

handle(":sidebar-right/resize-end", ({ state }) => {
  const { resizing, width } = sidebarOf(state, "sidebar-right");
  if (!resizing) return;
  return {
    "apply-ops": changes("sidebar-right", { resizing: null }),
    dispatch: [event(":settings/set", { p: [":sidebar-right", ":width"], v: width })],
  };
});
