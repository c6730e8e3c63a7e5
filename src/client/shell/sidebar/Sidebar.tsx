import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { keepCaret } from "@client/core/window/leaving";
import { IconButton } from "@client/ui/buttons/IconButton";
import { CountBubble } from "@client/ui/displays/small-views";
import { usePresence } from "@client/ui/instance";
import { useKeptPlace, usePlaceName } from "@client/ui/kept-places";
import { classes } from "@client/ui/styles/colors";
import { type Keyword, nameOf } from "@model/data";
import {
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  useEffect,
  useRef,
  type WheelEvent,
} from "react";
import { isFloating, type Side, type SidebarState } from "../layout/layout-state";
import { activeTab, hasPanels, sidebarModes, sidebarTabs, type TabFace } from "./panels";
import { usePointerLeave } from "./use-pointer-leave";
import "./sidebar.css";

type OfSide = { readonly side: Side };
type ShownTab = TabFace & { readonly id: Keyword };

/** Whether a side has a sidebar, and whether that floats over the page. */
export function useSidebar(side: Side) {
  const sidebar = useQuery(side === "sidebar" ? ":sidebar-left" : ":sidebar-right");
  const isNarrow = useQuery(":window/narrow?");
  const isFocusMode = useQuery(":focus-mode?");
  const isImporting = useQuery(":pending-import?");
  if (!sidebar || isNarrow || !hasPanels(sidebar)) return undefined;
  return { sidebar, isFloating: Boolean(isFloating(sidebar) || isFocusMode || isImporting) };
}

/** Of all registered tabs, those that don't hide at the moment. */
function useFaces(): ReadonlyMap<Keyword, TabFace> {
  const { text } = useApp();
  // biome-ignore lint/correctness/useHookAtTopLevel: all tabs are registered before the first drawing
  const faces = [...sidebarTabs].map(([id, tab]) => [id, tab.useFace(text)] as const);
  return new Map(faces.filter(([, face]) => !face.isHidden));
}

const tabElementId = (id: Keyword) => `sidebar-tab-${nameOf(id)}-btn`;

type TabBarProps = OfSide & { readonly tabs: readonly ShownTab[]; readonly active: Keyword | undefined };

function TabBar({ side, tabs, active }: TabBarProps) {
  const { dispatch, text } = useApp();
  const bar = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const tab = active && bar.current?.querySelector<HTMLElement>(`#${tabElementId(active)}`);
    // To the middle, so that its neighbours come into reach.
    if (tab)
      bar.current?.scrollTo({ left: tab.offsetLeft + (tab.offsetWidth - bar.current.clientWidth) / 2 });
  }, [active]);
  // The shown tab closes the right sidebar, also when it shows only because none was chosen yet.
  const choose = (tab: Keyword) =>
    dispatch(
      side === "sidebar-right" && tab === active
        ? event(":sidebar-right/close")
        : event(`:${side}/set-tab`, { tab }),
    );
  const scrollSideways = ({ currentTarget, deltaY }: WheelEvent) => currentTarget.scrollBy({ left: deltaY });
  const moveFocus = ({ key, target }: KeyboardEvent) => {
    const tab = target as HTMLElement;
    const next =
      key === "ArrowRight" ? tab.nextElementSibling : key === "ArrowLeft" && tab.previousElementSibling;
    if (next instanceof HTMLElement) next.focus();
  };
  return (
    <div
      ref={bar}
      id="sidebar-bar"
      role="tablist"
      aria-label={
        side === "sidebar"
          ? text("sidebar/left-tabs", "Left sidebar tabs")
          : text("sidebar/right-tabs", "Right sidebar tabs")
      }
      className="sidebar-tabs"
      onKeyDown={moveFocus}
      onWheel={scrollSideways}
      onMouseDown={keepCaret}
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
          onClick={() => isDisabled || choose(id)}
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
  const isImporting = useQuery(":pending-import?");
  const isBoard = useQuery(":ui/toggled?", ":outline/board?");
  const isFaded = (isImporting || (isFocusMode && !isBoard)) && !isHovered;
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
  const turn = ({ nativeEvent }: MouseEvent) => {
    dispatch(event(`:${side}/toggle-pin`));
    // A mouse still rests on it, and keeps open what floats from now on.
    const isFinger = "pointerType" in nativeEvent && nativeEvent.pointerType === "touch";
    if (isFinger && !isFloating) dispatch(event(`:${side}/close`));
  };
  return (
    <div className={classes("sidebar-pin", isFaded && "is-faded")} onPointerEnter={reach}>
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
        onClick={mode?.close({ "close?": true }) ?? turn}
      />
    </div>
  );
}

function Panel({ side, sidebar, isFloating }: SideProps) {
  const { dispatch, text } = useApp();
  const faces = useFaces();
  const tabs = (sidebar.tabs ?? []).flatMap((id) => {
    const face = faces.get(id);
    return face ? [{ ...face, id }] : [];
  });
  const mode = sidebarModes.get(sidebar.mode);
  const active = activeTab(side, sidebar, [...faces.keys()]);
  // The empty bar keeps the content below the pin.
  const hasTabs = useQuery(":review-or-pre?") !== ":reviews-pre";
  const isVisible = !isFloating || Boolean(sidebar["open?"]);
  // The content fades with its panel, and costs nothing once that is away.
  const { isPresent } = usePresence(isVisible, 300);
  const Content = mode?.view ?? (active && sidebarTabs.get(active)?.view);
  const place = useKeptPlace(usePlaceName(`${side} ${active}`));
  return (
    <div className={classes("sidebar-panel", !isVisible && "is-hidden")} inert={!isVisible}>
      {mode && <h2 className="sidebar-title truncate">{mode.title(text)}</h2>}
      {!mode &&
        (hasTabs ? <TabBar side={side} tabs={tabs} active={active} /> : <div className="sidebar-tabs" />)}
      {isPresent && Content && (
        // biome-ignore lint/a11y/useKeyWithClickEvents: Escape does what a click on the empty ground does
        <div
          key={mode ? sidebar.mode : active}
          // A mode begins with what it is entered for.
          ref={mode ? undefined : place}
          id={`${side}-panel`}
          role="tabpanel"
          aria-labelledby={!mode && active ? tabElementId(active) : undefined}
          aria-label={mode?.title(text)}
          className="sidebar-content"
          onClick={(click) => click.target === click.currentTarget && dispatch(event(":ui/escape"))}
        >
          <Content />
        </div>
      )}
    </div>
  );
}

function ResizeHandle() {
  const { dispatch } = useApp();
  return (
    <div
      className="sidebar-handle"
      onPointerDown={(press) => {
        press.preventDefault();
        press.currentTarget.setPointerCapture(press.pointerId);
        dispatch(event(":sidebar-right/resize-start", { x: press.clientX }));
      }}
      onPointerMove={({ buttons, clientX: x }) =>
        buttons > 0 && dispatch(event(":sidebar-right/resize", { x }))
      }
      onLostPointerCapture={() => dispatch(event(":sidebar-right/resize-end"))}
    />
  );
}

const keepFromFrame = (press: MouseEvent) => press.stopPropagation();

/** Pinned it stands beside the page; floating it comes out while the pointer is on its pin or on itself. */
export function Sidebar({ side }: OfSide) {
  const { dispatch, text } = useApp();
  const shown = useSidebar(side);
  const pointer = usePointerLeave(() => {
    dispatch(event(":ui/toggle-off", { flag: `:${side}/show-pin?` }));
    // Whoever writes in it has only pushed the mouse aside, or looks at another window.
    if (!document.activeElement?.matches(`#${side} :read-write`)) dispatch(event(`:${side}/close`));
  });
  if (!shown) return null;
  const isResizable = side === "sidebar-right" && shown.sidebar.width !== undefined;
  return (
    <aside
      id={side}
      aria-label={
        side === "sidebar" ? text("sidebar/left", "Left sidebar") : text("sidebar/right", "Right sidebar")
      }
      className={classes(
        "sidebar",
        side === "sidebar" ? "is-left" : "is-right",
        shown.isFloating && "is-floating",
        shown.sidebar.resizing && "is-resizing",
      )}
      // Safe: the types of React don't know the variables of style sheets.
      style={isResizable ? ({ "--sidebar": `${shown.sidebar.width}px` } as CSSProperties) : undefined}
      {...pointer}
      onMouseDown={keepFromFrame}
    >
      <PinButton side={side} {...shown} />
      <Panel side={side} {...shown} />
      {isResizable && !shown.isFloating && <ResizeHandle />}
    </aside>
  );
}
