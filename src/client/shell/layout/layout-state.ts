import { carryOver } from "@client/core/state/carried-state";
import type { State } from "@client/core/state/state";
import { getIn, type Keyword } from "@model/data";
import {
  type AuxViewMetrics,
  type CommentsArea,
  type LeftSpace,
  SIDEBAR_WIDTH,
} from "@model/document/lines/page-geometry";
import { hasPanels, tabsOf } from "../sidebar/panels";

export const sides = ["sidebar", "sidebar-right"] as const;
export type Side = (typeof sides)[number];

/** Takes the right sidebar over from its tabs. */
export type SidebarMode =
  ":chat" | ":breakdown-mode" | ":shot-list-mode" | ":table-read" | ":translation-mode";

/** The panels add their keys. */
export interface SidebarState {
  readonly width?: number;
  /** While its edge is dragged: where the pointer was at the start, and how wide it was then. */
  readonly resizing?: { readonly x: number; readonly width: number } | null;
  /** The writer lets it float over the page instead of taking its room. */
  readonly "unpinned?"?: boolean | null;
  /** Pinned, it floats as long as the window has no room for it. The layout works that out. */
  readonly "no-room?"?: boolean;
  /** The width of the window in which it was pinned, or needed: down to that the other sidebar gives way first. */
  readonly "kept-at"?: number | null;
  readonly "open?"?: boolean | null;
  readonly tab?: Keyword | null;
  /** Comes back when the sidebar opens without a tab. */
  readonly "last-tab"?: Keyword | null;
  /** In place of the side's usual tabs. */
  readonly "tab-list"?: readonly Keyword[] | null;
  /** Those that the side has now; the layout works them out. */
  readonly tabs?: readonly Keyword[];
  readonly mode?: SidebarMode | null;
  readonly "support-open?"?: boolean;
  readonly "expanded-mobile?"?: boolean;
  readonly "show-help-soon?"?: boolean;
  readonly "help-open?"?: boolean;
  readonly state?: { readonly "collab-invite?"?: boolean };
}

export type AuxMode = ":notes" | ":stash" | ":history";

/** The panel between the page and the right sidebar. */
export type AuxView = Partial<AuxViewMetrics> & {
  readonly mode?: AuxMode | null;
  readonly "open?"?: boolean;
  readonly "resizing?"?: boolean;
  /** Where the pointer was when the resizing began. */
  readonly "resize-start-x"?: number | null;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly sidebar?: SidebarState;
    readonly "sidebar-right"?: SidebarState;
    readonly "comments-layout"?: CommentsArea;
    readonly "left-gutter"?: LeftSpace;
    readonly "aux-view"?: AuxView;
  }
}

carryOver("sidebar", "sidebar-right");

/** Up to these widths a note has no room beside a sidebar, and two sidebars none beside each other. */
export const NO_ROOM_FOR_NOTE = 1512;
export const NO_ROOM_FOR_BOTH = 1024;

const WIDEST_SIDEBAR = 560;

export const allowedWidth = (width: unknown): number =>
  typeof width === "number"
    ? Math.min(WIDEST_SIDEBAR, Math.max(SIDEBAR_WIDTH, Math.round(width)))
    : SIDEBAR_WIDTH;

/** The right sidebar floats until the writer pins it. */
export function sidebarOf(state: State, side: Side): SidebarState {
  const sidebar = {
    "unpinned?": side === "sidebar-right",
    ...(getIn(state, [":current-account", ":settings", `:${side}`]) as SidebarState | undefined),
    ...state.edit?.[side],
  };
  const width = side === "sidebar-right" ? allowedWidth(sidebar.width) : SIDEBAR_WIDTH;
  return { ...sidebar, width, tabs: tabsOf(state, side, sidebar) };
}

export const isFloating = (sidebar: SidebarState | undefined): boolean =>
  Boolean(sidebar?.["unpinned?"] || sidebar?.["no-room?"]);

/** Whether it covers the page when it opens. In focus mode it does so although the writer has pinned it. */
export const coversPage = (state: State, side: Side): boolean =>
  Boolean(state.edit?.view?.["focus-mode?"]) || isFloating(sidebarOf(state, side));

/** A sidebar that has nothing to show takes no room, whatever the writer chose. */
export function isPinned(state: State, side: Side): boolean {
  const sidebar = sidebarOf(state, side);
  return !isFloating(sidebar) && hasPanels(sidebar);
}
