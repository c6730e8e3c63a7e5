import type { AppEvent } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import type { App } from "@client/core/views/view";
import { getIn, type Keyword } from "@model/data";
import type { ComponentType } from "react";
import { isSnapshotTopic } from "../frame-queries";
import type { Side, SidebarMode, SidebarState } from "../layout/layout-state";

const scheduleTabs = {
  sidebar: [":schedule-all", ":schedule-boards", ":schedule-sheets", ":schedule-resources"],
  "sidebar-right": [":schedule-inspector"],
} as const;

/** In the order of their bar. */
function usualTabs(state: State, side: Side): readonly (Keyword | false)[] {
  const holds = (...path: readonly Keyword[]) => Boolean(getIn(state, [":edit", ...path]));
  const isDocument = state["env-info"]?.app === "plumetta";
  if (holds(":schedule?")) return scheduleTabs[side];
  // A review holds nothing but what is reviewed.
  if (state.topic?.[0] === ":reviews-pre") return side === "sidebar" ? [":nav"] : [];
  if (state.topic?.[0] === ":reviews") return side === "sidebar" ? [":nav", ":comments", ":reviews"] : [];
  if (side === "sidebar") return [":drafts", ":nav", ":comments", ":notes", ":reviews"];
  return [
    !isDocument && ":story-elements",
    !holds(":bible?") && ":stash",
    ":status",
    (isDocument || holds(":draft", ":info", ":kest-month?")) && ":skills",
    ":suggestions",
    isSnapshotTopic(state.topic) && ":changes",
    ":tasks",
    Boolean(state["current-account"]?.["admin?"]) && ":dev",
  ];
}

export type TabFace = {
  readonly label: string;
  readonly isHidden?: boolean;
  readonly isDisabled?: boolean;
  readonly badgeCount?: number;
};

type SidebarTab = {
  /** A hook, so it may ask queries. */
  readonly useFace: (text: App["text"]) => TabFace;
  readonly view: ComponentType;
};

type ModePanel = {
  /** Stands in place of the tabs, beside the button that ends the mode. */
  readonly title: (text: App["text"]) => string;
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

/** The tabs that a side has for what is open, as far as their features are part of this build. */
export const tabsOf = (state: State, side: Side, sidebar: SidebarState): readonly Keyword[] =>
  (sidebar["tab-list"] ?? usualTabs(state, side)).filter(
    (id): id is Keyword => id !== false && sidebarTabs.has(id),
  );

export const hasPanels = (sidebar: SidebarState): boolean =>
  sidebarModes.has(sidebar.mode) || Boolean(sidebar.tabs?.length);

/** Panels that an event can ask for though they have no tab on that side. */
const withoutTab: readonly Keyword[] = [":view-settings", ":dev"];

/** The chosen tab, else the one before it, the side's usual one, or the first that is there. */
export function activeTab(
  side: Side,
  sidebar: SidebarState,
  usable: readonly Keyword[],
): Keyword | undefined {
  const { tab, "last-tab": last, tabs = [] } = sidebar;
  return [tab, last, side === "sidebar" ? (":nav" as const) : null, ...tabs].find(
    (id): id is Keyword =>
      id != null && usable.includes(id) && (tabs.includes(id) || withoutTab.includes(id)),
  );
}
