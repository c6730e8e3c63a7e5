import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { type Keyword, nameOf } from "@model/data";
import {
  type CSSProperties,
  type FocusEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { ShortcutHint } from "../displays/ShortcutKeys";
import type { KeyChord } from "../inputs/key-chord";
import { useInstanceId } from "../instance";
import { classes } from "../styles/colors";
import { OverlayLayer } from "./OverlayLayer";
import { positionBeside, type Side, sideWithRoom } from "./position";

export type TooltipOptions = {
  readonly label?: ReactNode;
  /** A chord, or the id of the command whose keys are shown. */
  readonly shortcut?: KeyChord | Keyword | undefined;
  readonly placement?: Side | undefined;
  /** Moves the bubble, in pixels to the right and down. */
  readonly offset?: readonly [x: number | null | undefined, y: number | null | undefined] | undefined;
  readonly noDelay?: boolean;
  readonly delayMs?: number;
  /** The text may take several lines, up to `maxWidth` pixels wide. */
  readonly wrap?: boolean;
  readonly maxWidth?: number;
  readonly bgClass?: string;
  /** Follows the theme around it; else the bubble is dark in both. */
  readonly dark?: boolean;
  /** The text is all that the child is there for. Else a press means the child, and the text goes. */
  readonly staysOnPress?: boolean;
};

type TooltipProps = TooltipOptions & { readonly children: ReactNode };

const answersPress =
  'button, a, input, label, [role="button"], [role="option"], [role^="menuitem"], [draggable="true"]';

const isByKey = (focus: FocusEvent) => focus.target.matches(":focus-visible");

/**
 * A bubble beside the child while the pointer rests on it or the keyboard brought the focus. Only one shows at a
 * time, and the next one comes at once when another was there a moment ago.
 */
export function Tooltip({ children, ...options }: TooltipProps) {
  const { dispatch } = useApp();
  const id = useInstanceId();
  const wrapper = useRef<HTMLSpanElement>(null);
  const state = useQuery(":ui/tooltip?", id);
  const { noDelay = false } = options;
  const isHeld = useRef(false);
  const soon = () => {
    isHeld.current = true;
    dispatch(event(":ui/tooltip-soon", { id, "no-delay?": noDelay, "delay-ms": options.delayMs }));
  };
  const leave = () => {
    if (isHeld.current) dispatch(event(":ui/tooltip-leave", { id }));
    isHeld.current = false;
  };
  const hide = () => dispatch(event(":ui/tooltip-leave", { id, "clicked?": true }));

  // Whoever goes away while it shows or waits would leave the mark that lets the next one show at once.
  useEffect(
    () => () => {
      if (isHeld.current) dispatch(event(":ui/tooltip-leave", { id }));
    },
    [dispatch, id],
  );

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the child is what one points at */}
      <span
        ref={wrapper}
        className="contents"
        onMouseEnter={soon}
        onMouseLeave={leave}
        // A finger has no other way to read about what does nothing by itself.
        onMouseDown={({ target }) => {
          if (!options.staysOnPress && target instanceof Element && target.closest(answersPress)) hide();
        }}
        onContextMenu={hide}
        onFocus={(focus) => isByKey(focus) && soon()}
        onBlur={leave}
      >
        {children}
      </span>
      {state?.["active?"] && !state["clicked?"] && Boolean(options.label || options.shortcut) && (
        <OverlayLayer>
          <PlacedBubble wrapper={wrapper} options={options} onReach={leave} />
        </OverlayLayer>
      )}
    </>
  );
}

type BubbleProps = {
  readonly wrapper: RefObject<HTMLElement | null>;
  readonly options: TooltipOptions;
  readonly onReach: () => void;
};

function PlacedBubble({ wrapper, options, onReach }: BubbleProps) {
  const bubble = useRef<HTMLDivElement>(null);
  const { placement: wanted = ":top", offset } = options;
  const [placement, setPlacement] = useState(wanted);
  useLayoutEffect(() => {
    const anchor = wrapper.current?.firstElementChild;
    if (!anchor || !bubble.current) return;
    setPlacement(sideWithRoom(wanted, anchor, bubble.current));
    positionBeside(placement, anchor, bubble.current, 0, offset);
  });
  return (
    <div
      ref={bubble}
      role="tooltip"
      className={classes("tooltip-box absolute top-0 left-0 z20000 fade-in", !options.dark && "dark-mode")}
    >
      <TooltipBody {...options} placement={placement} onReach={onReach} />
    </div>
  );
}

// The gap lies on the side that faces the element.
const gaps: Readonly<Record<Side, string>> = {
  ":top": "mb1",
  ":bottom": "mt1",
  ":left": "mr1",
  ":right": "ml1",
};

/** The bubble itself. It never holds the pointer: reaching it hides it. */
export function TooltipBody(props: TooltipOptions & { readonly onReach?: () => void }) {
  const { label, shortcut, placement = ":top", wrap, maxWidth = 256, bgClass = "bg-light-ui-off" } = props;
  const gap = gaps[placement];
  if (!gap) throw new Error(`No matching clause: ${placement}`);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only makes way for the pointer
    <div className={classes("br2", gap)} onMouseMove={props.onReach}>
      <div
        className={classes("tooltip ba b--ui-off br2 f8", bgClass)}
        // One line, unless it would leave the window.
        style={wrap ? { maxWidth } : { width: "max-content", maxWidth: "min(32rem, 100vw - 2rem)" }}
      >
        {label}
        {shortcut && <ShortcutHint shortcut={shortcut} />}
      </div>
    </div>
  );
}

/** A tooltip that keeps its own time and stands beside its child in the page; the browser places it. */
export function AnchoredTooltip({ children, ...options }: TooltipProps) {
  const { placement = ":top", offset, noDelay, dark } = options;
  const id = useInstanceId();
  const anchor = useRef<HTMLSpanElement>(null);
  const bubble = useRef<HTMLDivElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const show = () => {
    if (anchor.current?.isConnected) bubble.current?.showPopover({ source: anchor.current });
  };
  const enter = () => {
    clearTimeout(timer.current);
    if (noDelay) show();
    else timer.current = setTimeout(show, 500);
  };
  const leave = () => {
    clearTimeout(timer.current);
    if (bubble.current?.matches(":popover-open")) bubble.current.hidePopover();
  };
  const [x, y] = [offset?.[0] ?? 0, offset?.[1] ?? 0];
  const place = {
    positionArea: nameOf(placement),
    positionAnchor: `--${id}`,
    positionTryFallbacks: "flip-inline, flip-block, flip-block flip-inline, right, left",
    margin: "-7px",
    padding: "8px",
    ...(x || y ? { transform: `translate(${x}px, ${y}px)` } : {}),
  } as CSSProperties;
  return (
    <>
      <div
        ref={bubble}
        id={`${id}-tip`}
        popover="auto"
        role="tooltip"
        className="browser-popover pe-n"
        style={place}
      >
        <div className={classes(!dark && "dark-mode")}>
          <TooltipBody {...options} />
        </div>
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the child is what one points at */}
      <span
        ref={anchor}
        id={id}
        className="dib"
        style={{ anchorName: `--${id}` } as CSSProperties}
        onMouseEnter={enter}
        onMouseLeave={leave}
        onMouseDown={leave}
        onContextMenu={leave}
        onFocus={(focus) => isByKey(focus) && enter()}
        onBlur={leave}
      >
        {children}
      </span>
    </>
  );
}
