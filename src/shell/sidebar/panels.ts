import type { ComponentType } from "react";
import type { AppEvent } from "../../core/events";
import type { App } from "../../core/view";
import type { Keyword } from "../../data";
import type { Side, SidebarMode, SidebarState } from "../layout-state";

/** In the order of their bar. */
const tabLists = {
  sidebar: [":drafts", ":nav", ":comments", ":notes"],
  "sidebar-right": [
    ":story-elements",
    ":stash",
    ":status",
    ":skills",
    ":suggestions",
    ":changes",
    ":tasks",
    ":dev",
  ],
} as const;

const scheduleTabLists = {
  sidebar: [":schedule-all", ":schedule-boards", ":schedule-sheets", ":schedule-resources"],
  "sidebar-right": [":schedule-inspector"],
} as const;

export type TabFace = {
  readonly label: string;
  readonly isHidden?: boolean;
  readonly isDisabled?: boolean;
  readonly badgeCount?: number;
};

export type SidebarTab = {
  /** A hook, so it may ask queries. */
  readonly useFace: (text: App["text"]) => TabFace;
  readonly view: ComponentType;
};

type ModePanel = {
  readonly view: ComponentType;
  /** The feature's own toggle; with `keep-sidebar?` it must leave the sidebar to what comes next. */
  readonly close: (how: { readonly "close?": true; readonly "keep-sidebar?"?: true }) => AppEvent;
};

export const sidebarTabs = new Map<Keyword, SidebarTab>();
export const sidebarModes = new Map<SidebarMode | null | undefined, ModePanel>();

/** Registers a tab. Its id says on which side and in which order it stands. */
export function placeSidebarTab(id: Keyword, tab: SidebarTab): void {
  sidebarTabs.set(id, tab);
}

/** Registers what the right sidebar shows in a mode. */
export function placeSidebarMode(mode: SidebarMode, panel: ModePanel): void {
  sidebarModes.set(mode, panel);
}

export const tabListOf = (side: Side, sidebar: SidebarState, isSchedule = false): readonly Keyword[] =>
  sidebar["tab-list"] ?? (isSchedule ? scheduleTabLists : tabLists)[side];

export const hasPanels = (side: Side, sidebar: SidebarState): boolean =>
  sidebarModes.has(sidebar.mode) || tabListOf(side, sidebar).some((id) => sidebarTabs.has(id));

/** The chosen tab, else the one before it, the side's usual one, or the first that is there. */
export const activeTab = (
  side: Side,
  sidebar: SidebarState,
  shown: readonly Keyword[],
): Keyword | undefined =>
  [sidebar.tab, sidebar["last-tab"], side === "sidebar" ? (":nav" as const) : null, ...shown].find(
    (id): id is Keyword => shown.includes(id as Keyword),
  );
