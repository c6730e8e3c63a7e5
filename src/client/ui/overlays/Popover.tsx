import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { type Box, followSight, windowInSight } from "@client/core/window/sight";
import {
  type CSSProperties,
  type MouseEvent,
  type ReactNode,
  type RefObject,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { type Action, useAction } from "../buttons/action";
import { usePresence } from "../instance";
import { classes } from "../styles/colors";
import { useEscape } from "./escape";
import { OverlayHost, OverlayLayer } from "./OverlayLayer";
import { type Flag, type OpenFlag, useClose, useOpen } from "./open-flag";
import { useTabInside } from "./panel-focus";
import {
  type Corner,
  EDGE,
  type FlipOptions,
  nudgeOf,
  type Point,
  placePopover,
  popoverPositionArea,
  positionAtAnchor,
} from "./position";

export type PopoverOptions = FlipOptions & {
  /** A place in the window to open at, instead of the anchor. */
  readonly contextMenuCoords?: Box | undefined;
  readonly offset?: Point | undefined;
  /** The panel is as wide as its anchor. */
  readonly matchWidth?: boolean | undefined;
  /** A click outside the panel closes it. */
  readonly shadow?: boolean | undefined;
  /** What a click outside does instead of closing the flag. */
  readonly shadowEvent?: Action<void> | undefined;
  /** What Escape does instead of that. */
  readonly escapeEvent?: Action<void> | undefined;
  readonly shadowClass?: string | undefined;
  /** The level of the shadow; the panel lies on the one above. */
  readonly zIndex?: number | undefined;
  readonly className?: string | undefined;
  readonly style?: CSSProperties | undefined;
  /** ":none" shows and hides the panel without a fade. */
  readonly transitionClass?: string | undefined;
  readonly renderDelay?: number | undefined;
  /** Turned on when the pointer reaches the panel, so that one opened by hovering stays open. */
  readonly flag?: Flag | undefined;
  /** The element whose name the style sheet knows as an anchor. */
  readonly anchorId?: string | undefined;
  readonly parentId?: string | undefined;
  readonly noAnchor?: boolean | undefined;
  readonly useLegacy?: boolean | undefined;
};

export type AnchorReference = RefObject<Element | null> | Element | null;

type PopoverProps = PopoverOptions & {
  readonly open: OpenFlag;
  readonly anchor: AnchorReference;
  readonly anchorCorner: Corner;
  readonly popoverCorner: Corner;
  readonly children: ReactNode;
};

const elementOf = (anchor: AnchorReference): Element | null =>
  anchor && "current" in anchor ? anchor.current : anchor;

const fallbacks = "flip-inline, flip-block, flip-block flip-inline, right, left";

/** Both are needed: a browser that has popovers but can't anchor them would put every one in the middle. */
const placesPopovers = (): boolean =>
  "showPopover" in HTMLElement.prototype && CSS.supports("position-area", "top left");

/** A panel beside its anchor, open as long as the flag holds. */
export function Popover(props: PopoverProps) {
  // These only the panel that is placed here can follow.
  const needsOwnRules =
    props.useLegacy ||
    props.autoFlip ||
    props.fitAbove ||
    props.preventOverflow ||
    props.sideAttached ||
    props.contextMenuCoords !== undefined ||
    props.offset !== undefined;
  // The browser would place it under the keyboard on the screen.
  const isFingerFirst = useQuery(":system/finger-first?");
  if (needsOwnRules) return <LegacyPopover {...props} />;
  // What the browser does by itself: a press beside it closes it, and it leaves its opener free.
  return isFingerFirst || !placesPopovers() ? (
    <LegacyPopover {...props} shadow fitAbove preventOverflow />
  ) : (
    <AnchoredPopover {...props} />
  );
}

type AroundProps = Omit<PopoverProps, "anchor"> & { readonly content: ReactNode };

/** The same beside what it holds. */
export function PopoverAround({ children, content, ...popover }: AroundProps) {
  const anchor = useRef<HTMLDivElement>(null);
  return (
    <>
      <div ref={anchor}>{children}</div>
      <Popover {...popover} anchor={anchor}>
        {content}
      </Popover>
    </>
  );
}

type ShadowProps = {
  readonly level: number;
  readonly className?: string | undefined;
  readonly onClose: () => void;
};

/** Lies under an open panel and takes the click that closes it. */
function ClickShadow({ level, className, onClose }: ShadowProps) {
  const close = (click: MouseEvent) => {
    click.stopPropagation();
    click.preventDefault();
    onClose();
  };
  /** A right click also opens the menu of what lies below. */
  const passOn = (click: MouseEvent<HTMLElement>) => {
    const { currentTarget: shadow, nativeEvent } = click;
    close(click);
    shadow.style.display = "none";
    const below = document.elementFromPoint(nativeEvent.clientX, nativeEvent.clientY);
    shadow.style.display = "";
    // Made from the first event, it tells whether a finger was held down.
    below?.dispatchEvent(new PointerEvent("contextmenu", nativeEvent));
  };
  return (
    // biome-ignore lint/a11y: the keyboard closes with Escape
    <div
      className={classes("click-shadow", className)}
      style={{ zIndex: level }}
      // The focus stays in the panel until it closes, and then returns to where it came from.
      onMouseDown={(event) => event.preventDefault()}
      onClick={close}
      onContextMenu={passOn}
    />
  );
}

/** The panel that places itself by its own rules for the edges of the window. */
function LegacyPopover(props: PopoverProps) {
  const { shadow, shadowEvent, zIndex = 30000, transitionClass = "fade-100" } = props;
  const run = useAction();
  const isOpen = useOpen(props.open);
  const closeFlag = useClose(props.open);
  const close = () => (shadowEvent ? run(shadowEvent, undefined) : closeFlag());
  const { isPresent, isLeaving } = usePresence(isOpen, transitionClass === ":none" ? 0 : 100);
  const catchesClicks = Boolean(shadow || shadowEvent);
  useEscape(isOpen && catchesClicks, () => (props.escapeEvent ? run(props.escapeEvent, undefined) : close()));
  if (!isPresent) return null;
  return (
    <OverlayLayer>
      {isOpen && catchesClicks && (
        <ClickShadow level={zIndex} className={props.shadowClass} onClose={close} />
      )}
      <PlacedPanel
        {...props}
        zIndex={zIndex}
        transitionClass={transitionClass}
        isLeaving={isLeaving}
        close={isOpen && catchesClicks ? close : undefined}
      />
    </OverlayLayer>
  );
}

type PanelProps = PopoverProps & {
  readonly zIndex: number;
  readonly isLeaving: boolean;
  readonly close: (() => void) | undefined;
};

function PlacedPanel(props: PanelProps) {
  const { anchor, flag, isLeaving, preventOverflow, renderDelay = 17, transitionClass } = props;
  const { dispatch } = useApp();
  const panel = useRef<HTMLDivElement>(null);
  const [isPlaced, setPlaced] = useState(false);
  const latest = useRef(props);
  latest.current = props;
  useTabInside(panel, props.close);

  useLayoutEffect(() => {
    const element = panel.current!;
    const place = () => placePanel(element, latest.current);
    place();
    const sizes = new ResizeObserver(place);
    sizes.observe(element);
    const stopFollowing = followSight(window, place);
    // What holds the anchor may still be sliding in.
    window.addEventListener("transitionend", place);
    let frame = 0;
    const timer = setTimeout(() => {
      place();
      frame = requestAnimationFrame(() => setPlaced(true));
    }, renderDelay);
    return () => {
      sizes.disconnect();
      stopFollowing();
      window.removeEventListener("transitionend", place);
      clearTimeout(timer);
      cancelAnimationFrame(frame);
    };
  }, [renderDelay]);

  // A panel that takes another anchor or point, as the next context menu does, moves there.
  const at = JSON.stringify(props.contextMenuCoords);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the place is read from the latest props
  useLayoutEffect(() => placePanel(panel.current!, latest.current), [at, anchor]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hovering only keeps open what hovering opened
    <div
      ref={panel}
      className={classes(
        "absolute top-0 left-0",
        transitionClass !== ":none" && transitionClass,
        preventOverflow && "popover-prevent-overflow",
        props.className,
      )}
      // While it fades, a second click must not choose again.
      inert={isLeaving}
      style={{ opacity: isPlaced && !isLeaving ? 1 : 0, zIndex: props.zIndex + 1, ...props.style }}
      onMouseEnter={flag && (() => dispatch(event(":ui/toggle-on", { flag })))}
    >
      <OverlayHost>{props.children}</OverlayHost>
    </div>
  );
}

function placePanel(panel: HTMLElement, props: PanelProps): void {
  const anchor = props.contextMenuCoords ?? elementOf(props.anchor);
  const box = anchor instanceof Element ? anchor.getBoundingClientRect() : (anchor ?? undefined);
  if (props.matchWidth && box) panel.style.width = `${box.right - box.left}px`;
  const sight = windowInSight(window);
  const { anchorCorner, popoverCorner, room } = placePopover(
    props.anchorCorner,
    props.popoverCorner,
    box,
    sight,
    props,
    // A list that went above stays there while a filter makes it shorter.
    panel.dataset["above"] === undefined ? heightOf(panel) : Infinity,
  );
  if (popoverCorner.startsWith("bottom")) panel.dataset["above"] = "";
  const most = (props.preventOverflow ? room : undefined) ?? sight.bottom - sight.top - 2 * EDGE;
  panel.style.maxHeight = `${Math.max(most, 0)}px`;
  const [dx, dy] = props.offset ?? [0, 0];
  // The pixel between panel and anchor counts from the window, the offset away from the anchor's corner.
  const [x, y] = nudgeOf(anchorCorner, popoverCorner);
  const offset = [
    dx + (anchorCorner.endsWith("right") ? -x : x),
    dy + (anchorCorner.startsWith("bottom") ? -y : y),
  ] as const;
  positionAtAnchor(anchorCorner, popoverCorner, anchor, panel, offset, { keepInWindow: true });
}

/** As high as it would be with enough room: some lists scroll in any case. */
function heightOf(panel: HTMLElement): number {
  const list = panel.firstElementChild;
  if (!list) return panel.offsetHeight;
  const most = Number.parseFloat(getComputedStyle(list).maxHeight) || Infinity;
  return Math.max(panel.offsetHeight, Math.min(list.scrollHeight, most));
}

/** Shows the panel in the browser's own popover layer, beside the anchor when that is in the page. */
function showOrHidePopover(
  isOpen: boolean,
  anchor: Element | null | undefined,
  popover: HTMLElement | null | undefined,
): void {
  if (!popover?.isConnected) return;
  if (!isOpen) popover.hidePopover();
  else if (anchor instanceof HTMLElement && anchor.isConnected) popover.showPopover({ source: anchor });
  else popover.showPopover();
}

/** The panel that the browser places. */
function AnchoredPopover(props: PopoverProps) {
  const isOpen = useOpen(props.open);
  const run = useAction();
  const closeFlag = useClose(props.open);
  const close = () => (props.shadowEvent ? run(props.shadowEvent, undefined) : closeFlag());
  useEscape(isOpen, () => (props.escapeEvent ? run(props.escapeEvent, undefined) : close()));
  if (!isOpen) return null;
  return (
    <OverlayLayer>
      <ClickShadow level={29999} className={props.shadowClass} onClose={close} />
      <BrowserPanel {...props} close={close} />
    </OverlayLayer>
  );
}

function BrowserPanel(props: PopoverProps & { readonly close: () => void }) {
  const { anchor, flag } = props;
  const { dispatch } = useApp();
  const panel = useRef<HTMLDivElement>(null);
  useTabInside(panel, props.close);
  useLayoutEffect(() => {
    const element = panel.current;
    showOrHidePopover(true, elementOf(anchor), element);
    return () => showOrHidePopover(false, null, element);
  }, [anchor]);
  const name = props.noAnchor ? undefined : (props.anchorId ?? props.parentId);
  // The types of React don't know the properties of anchored boxes yet.
  const place = {
    positionArea: popoverPositionArea(props.anchorCorner, props.popoverCorner),
    positionTryFallbacks: fallbacks,
    ...(name ? { positionAnchor: `--${name}` } : {}),
    ...(props.matchWidth ? { width: "anchor-size(width)" } : {}),
  } as CSSProperties;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hovering only keeps open what hovering opened
    <div
      ref={panel}
      popover="manual"
      className={classes("browser-popover", props.className)}
      style={{ ...place, ...props.style }}
      onMouseEnter={flag && (() => dispatch(event(":ui/toggle-on", { flag })))}
    >
      <OverlayHost>{props.children}</OverlayHost>
    </div>
  );
}

type OverlayProps = {
  readonly flag: OpenFlag;
  readonly zLevel?: number;
  readonly noShadow?: boolean;
  readonly shadowClass?: string;
  readonly children: ReactNode;
};

/** Content over the whole page that a click beside it closes. It places itself, from the window's corner. */
export function PopoverOverlay({ flag, zLevel = 10000, noShadow, shadowClass, children }: OverlayProps) {
  const isOpen = useOpen(flag);
  const close = useClose(flag);
  const { isPresent, isLeaving } = usePresence(isOpen, 100);
  useEscape(isOpen && !noShadow, close);
  if (!isPresent) return null;
  return (
    <OverlayLayer>
      {isOpen && !noShadow && <ClickShadow level={zLevel} className={shadowClass} onClose={close} />}
      <OverlayPanel level={zLevel + 1} isLeaving={isLeaving} close={isOpen && !noShadow ? close : undefined}>
        {children}
      </OverlayPanel>
    </OverlayLayer>
  );
}

type OverlayPanelProps = Pick<PanelProps, "children" | "close" | "isLeaving"> & { readonly level: number };

function OverlayPanel({ children, close, isLeaving, level }: OverlayPanelProps) {
  const panel = useRef<HTMLDivElement>(null);
  useTabInside(panel, close);
  return (
    <div
      ref={panel}
      inert={isLeaving}
      className="fade-100 fade-in fixed top-0 left-0"
      style={{ zIndex: level, opacity: isLeaving ? 0 : 1 }}
    >
      <OverlayHost>{children}</OverlayHost>
    </div>
  );
}
