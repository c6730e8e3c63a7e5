import type { KeyboardEvent, PointerEvent } from "react";
import { event } from "../../core/events";
import { useApp, useQuery } from "../../core/view";
import { type Keyword, nameOf } from "../../data";
import { classes } from "../../ui/colors";
import { IconButton } from "../../ui/IconButton";
import { CountBubble } from "../../ui/small-views";
import type { Side, SidebarState } from "../layout-state";
import { activeTab, hasPanels, sidebarModes, sidebarTabs, type TabFace, tabListOf } from "./panels";
import "./sidebar.css";

type OfSide = { readonly side: Side };
type ShownTab = TabFace & { readonly id: Keyword };

/** Whether a side has a sidebar, and whether that floats over the page. */
export function useSidebar(side: Side) {
  const sidebar = useQuery(side === "sidebar" ? ":sidebar-left" : ":sidebar-right");
  const isNarrow = useQuery(":window/narrow?");
  const isFocusMode = useQuery(":focus-mode?");
  const isImporting = useQuery(":pending-import?");
  if (!sidebar || isNarrow || !hasPanels(side, sidebar)) return undefined;
  return { sidebar, isFloating: Boolean(sidebar["unpinned?"] || isFocusMode || isImporting) };
}

function useShownTabs(side: Side, sidebar: SidebarState): readonly ShownTab[] {
  const { text } = useApp();
  const list = tabListOf(side, sidebar, useQuery(":drafts/schedule?"));
  // biome-ignore lint/correctness/useHookAtTopLevel: all tabs are registered before the first drawing
  const faces = new Map([...sidebarTabs].map(([id, tab]) => [id, tab.useFace(text)]));
  return list.flatMap((id) => {
    const face = faces.get(id);
    return face && !face.isHidden ? [{ ...face, id }] : [];
  });
}

const tabElementId = (id: Keyword) => `sidebar-tab-${nameOf(id)}-btn`;

type TabBarProps = OfSide & { readonly tabs: readonly ShownTab[]; readonly active: Keyword | undefined };

function TabBar({ side, tabs, active }: TabBarProps) {
  const { dispatch } = useApp();
  const moveFocus = ({ key, target }: KeyboardEvent) => {
    const tab = target as HTMLElement;
    const next =
      key === "ArrowRight" ? tab.nextElementSibling : key === "ArrowLeft" && tab.previousElementSibling;
    if (next instanceof HTMLElement) next.focus();
  };
  return (
    <div
      id="sidebar-bar"
      role="tablist"
      aria-label={side === "sidebar" ? "Left sidebar tabs" : "Right sidebar tabs"}
      className="sidebar-tabs"
      onKeyDown={moveFocus}
    >
      {tabs.map(({ id, label, isDisabled, badgeCount }) => (
        <button
          key={id}
          id={tabElementId(id)}
          type="button"
          role="tab"
          tabIndex={id === active ? 0 : -1}
          aria-controls={`${side}-panel`}
          aria-selected={id === active}
          aria-disabled={isDisabled}
          onClick={() => isDisabled || dispatch(event(`:${side}/set-tab`, { tab: id }))}
        >
          {label}
          {badgeCount ? <CountBubble count={badgeCount} /> : null}
        </button>
      ))}
    </div>
  );
}

type SideProps = OfSide & { readonly sidebar: SidebarState; readonly isFloating: boolean };

function PinButton({ side, sidebar, isFloating }: SideProps) {
  const { dispatch, text } = useApp();
  const flag = `:${side}/show-pin?` as const;
  const isHovered = useQuery(":ui/toggled?", flag);
  const isFocusMode = useQuery(":focus-mode?");
  const mode = sidebarModes.get(sidebar.mode);
  const isRight = side === "sidebar-right";
  const isAway = isFloating && !sidebar["open?"];
  const label = mode
    ? text("exit", "Exit")
    : isFloating
      ? text("sidebar/pin", "Pin Sidebar")
      : text("sidebar/unpin", "Unpin sidebar");
  const reach = ({ pointerType }: PointerEvent) => {
    if (mode) return;
    dispatch(event(":ui/toggle-on", { flag }));
    if (pointerType !== "touch") dispatch(event(`:${side}/open`));
  };
  return (
    <div className={classes("sidebar-pin", isFocusMode && !isHovered && "is-faded")} onPointerEnter={reach}>
      <IconButton
        id={`${side}-btn`}
        icon={
          mode ? ":ui/close" : isAway ? ":sidebar/sidebar" : isFloating ? ":sidebar/pin" : ":sidebar/pin-fill"
        }
        size={16}
        small
        keepFocus
        mirror={isRight === isAway}
        tooltip={{ label, placement: isRight ? ":left" : ":right", offset: [0, 3] }}
        onClick={mode?.close({ "close?": true }) ?? event(`:${side}/toggle-pin`)}
      />
    </div>
  );
}

function Panel({ side, sidebar, isFloating }: SideProps) {
  const { dispatch } = useApp();
  const tabs = useShownTabs(side, sidebar);
  const mode = sidebarModes.get(sidebar.mode);
  const active = activeTab(
    side,
    sidebar,
    tabs.map(({ id }) => id),
  );
  const isVisible = !isFloating || Boolean(sidebar["open?"]);
  const Content = mode?.view ?? (active && sidebarTabs.get(active)?.view);
  return (
    <div className={classes("sidebar-panel", !isVisible && "is-hidden")} inert={!isVisible}>
      {!mode && <TabBar side={side} tabs={tabs} active={active} />}
      {isVisible && Content && (
        // biome-ignore lint/a11y/useKeyWithClickEvents: Escape does what a click on the empty ground does
        <div
          id={`${side}-panel`}
          role="tabpanel"
          aria-labelledby={!mode && active ? tabElementId(active) : undefined}
          className="sidebar-content"
          onMouseDown={(press) => press.stopPropagation()}
          onClick={(click) => click.target === click.currentTarget && dispatch(event(":ui/escape"))}
        >
          <Content />
        </div>
      )}
    </div>
  );
}

/** Pinned it stands beside the page; floating it comes out while the pointer is on its pin or on itself. */
export function Sidebar({ side }: OfSide) {
  const { dispatch } = useApp();
  const shown = useSidebar(side);
  const fontClass = useQuery(":layout/font-class");
  if (!shown) return null;
  const leave = ({ pointerType }: PointerEvent) => {
    // A finger leaves with every tap.
    if (pointerType === "touch") return;
    if (shown.isFloating) dispatch(event(`:${side}/close`));
    dispatch(event(":ui/toggle-off", { flag: `:${side}/show-pin?` }));
  };
  return (
    <aside
      id={side}
      aria-label={side === "sidebar" ? "Left sidebar" : "Right sidebar"}
      className={classes(
        "sidebar",
        fontClass,
        side === "sidebar" ? "is-left" : "is-right",
        shown.isFloating && "is-floating",
      )}
      onPointerLeave={leave}
    >
      <PinButton side={side} {...shown} />
      <Panel side={side} {...shown} />
    </aside>
  );
}
