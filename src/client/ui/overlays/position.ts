import { type Box, windowInSight } from "@client/core/window/sight";

/** A point of a box: the vertical word comes first. */
export type Corner = `${"top" | "bottom"} ${"left" | "center" | "right"}`;
export type Point = readonly [x: number, y: number];

const areas: Readonly<Record<string, string>> = {
  "top left, top left": "span-bottom span-right",
  "top left, top right": "left span-bottom",
  "top left, bottom left": "top span-right",
  "top left, bottom right": "top left",
  "top center, bottom center": "top span-all",
  "top right, top left": "right span-bottom",
  "top right, top right": "span-bottom span-left",
  "top right, bottom left": "top right",
  "top right, bottom right": "top span-left",
  "bottom left, top left": "bottom span-right",
  "bottom left, top right": "bottom left",
  "bottom left, bottom left": "span-top span-right",
  "bottom left, bottom right": "left span-top",
  "bottom center, top left": "bottom span-all",
  "bottom center, top center": "bottom span-all",
  "bottom center, top right": "bottom span-all",
  "bottom right, top left": "bottom right",
  "bottom right, top right": "bottom span-left",
  "bottom right, bottom left": "right span-top",
  "bottom right, bottom right": "span-top span-left",
};

/** The position area that puts the popover's corner on the anchor's. */
export const popoverPositionArea = (anchor: Corner, popover: Corner): string =>
  areas[`${anchor}, ${popover}`] ?? "bottom right";

/** Parts panel and anchor by a pixel, so that the hairline of one doesn't lie on the other. */
const nudges: Readonly<Record<string, Point>> = {
  "bottom right, top right": [0, 1],
  "bottom right, bottom left": [1, 0],
  "top right, top left": [1, 0],
  "top right, bottom left": [0, -1],
  "top left, top right": [-1, 0],
  "top left, bottom right": [0, -1],
  "bottom left, top right": [0, 1],
  "top right, bottom right": [0, -1],
  "bottom left, bottom right": [-1, 0],
  "bottom left, top left": [0, 1],
  "bottom right, top left": [0, 1],
  "top left, bottom left": [0, -1],
};

export const nudgeOf = (anchor: Corner, popover: Corner): Point => nudges[`${anchor}, ${popover}`] ?? [0, 0];

export type FlipOptions = {
  /** Turns away from the edges of the window. */
  readonly autoFlip?: boolean | undefined;
  /** For a list under its field: it goes above only when it doesn't fit below and there is more room. */
  readonly fitAbove?: boolean | undefined;
  /** The panel stands beside its anchor, as a submenu does: it keeps to the same edge when it turns. */
  readonly sideAttached?: boolean | undefined;
  readonly flipHorizontalAttach?: boolean | undefined;
  readonly preventOverflow?: boolean | undefined;
};

/** Between a panel and the edge of the window. */
export const EDGE = 4;

type Zones = Readonly<Record<"top" | "bottom" | "left" | "right", boolean>>;

/** Which edges of what is in sight the anchor is near, for a panel of this height. */
function zonesOf(anchor: Box | undefined, sight: Box, options: FlipOptions, panelHeight: number): Zones {
  if (!anchor) return { top: false, bottom: false, left: false, right: false };
  const { autoFlip: flips = false, fitAbove = false } = options;
  const [above, below] = [anchor.top - sight.top, sight.bottom - anchor.bottom];
  const x = (anchor.right - sight.left) / (sight.right - sight.left);
  const y = (anchor.bottom - sight.top) / (sight.bottom - sight.top);
  const lacksRoom = below - EDGE < panelHeight && below < above;
  return {
    top: flips && y <= 0.33,
    bottom: (flips && y >= 0.65) || ((flips || fitAbove) && lacksRoom),
    right: flips && x >= 0.85,
    left: flips && x <= 0.15,
  };
}

const turn = (
  corner: Corner,
  turns: readonly (readonly [when: boolean, from: string, to: string])[],
): Corner =>
  // Safe: a word only ever gives way to another word of its kind.
  turns.reduce<string>((text, [when, from, to]) => (when ? text.replace(from, to) : text), corner) as Corner;

type Placement = {
  readonly anchorCorner: Corner;
  readonly popoverCorner: Corner;
  /** How high the panel may be; undefined when the anchor is nowhere. */
  readonly room: number | undefined;
};

/** Where a panel goes near the edges of what is in sight. The steps follow each other and see what the last one left. */
export function placePopover(
  anchorCorner: Corner,
  popoverCorner: Corner,
  anchor: Box | undefined,
  sight: Box,
  options: FlipOptions,
  panelHeight = 0,
): Placement {
  const near = zonesOf(anchor, sight, options, panelHeight);
  const isBeside = Boolean(options.sideAttached);
  const turnsSides = Boolean(options.flipHorizontalAttach);
  const held = turn(anchorCorner, [
    [near.bottom && !isBeside, "bottom", "top"],
    [near.bottom && isBeside, "top", "bottom"],
    [near.top && !isBeside, "top", "bottom"],
    [near.top && isBeside, "bottom", "top"],
    [near.right && turnsSides, "left", "right"],
    [near.right && turnsSides, "right", "left"],
  ]);
  const popover = turn(popoverCorner, [
    [near.bottom, "top", "bottom"],
    [near.top, "bottom", "top"],
    [near.right, "left", "right"],
    [near.left, "right", "left"],
  ]);
  const edge = anchor?.[held.startsWith("top") ? "top" : "bottom"];
  const room =
    edge === undefined
      ? undefined
      : (popover.startsWith("bottom") ? edge - sight.top : sight.bottom - edge) - EDGE;
  return { anchorCorner: held, popoverCorner: popover, room };
}

const across = (corner: Corner) => (corner.endsWith("right") ? 1 : corner.endsWith("center") ? 0.5 : 0);
const down = (corner: Corner) => (corner.startsWith("bottom") ? 1 : 0);

/** A place without a size, such as the pointer's. */
export const boxAt = (x: number, y: number): Box => ({ left: x, top: y, right: x, bottom: y });

/** The part of an element that one can see: inside the window and every box around it that clips. */
function visibleBox(element: Element): Box {
  const window = element.ownerDocument.defaultView!;
  let { left, top, right, bottom } = element.getBoundingClientRect();
  const clip = (box: Box) => {
    left = Math.min(Math.max(left, box.left), box.right);
    top = Math.min(Math.max(top, box.top), box.bottom);
    right = Math.max(Math.min(right, box.right), left);
    bottom = Math.max(Math.min(bottom, box.bottom), top);
  };
  for (let around = element.parentElement; around; around = around.parentElement) {
    const { overflow, display } = window.getComputedStyle(around);
    if (
      /auto|hidden|scroll|clip/.test(overflow) &&
      display !== "contents" &&
      around !== element.ownerDocument.body
    ) {
      clip(around.getBoundingClientRect());
    }
  }
  clip(windowInSight(window));
  return { left, top, right, bottom };
}

/** Where the page coordinates of an absolutely placed element begin, in window coordinates. */
function originOf(element: HTMLElement): Point {
  const window = element.ownerDocument.defaultView!;
  const parent = element.offsetParent;
  const isRoot = !parent || parent === element.ownerDocument.body;
  if (isRoot && (!parent || window.getComputedStyle(parent).position === "static")) {
    return [-window.scrollX, -window.scrollY];
  }
  const { left, top } = parent.getBoundingClientRect();
  return [
    left + parent.clientLeft - (isRoot ? 0 : parent.scrollLeft),
    top + parent.clientTop - (isRoot ? 0 : parent.scrollTop),
  ];
}

/** Puts a corner of the floating element on a corner of the anchor, moved away from it by the offset. */
export function positionAtAnchor(
  anchorCorner: Corner,
  floatingCorner: Corner,
  anchor: Element | Box | null | undefined,
  floating: HTMLElement | null | undefined,
  [dx, dy]: Point = [0, 0],
  options: { readonly keepInWindow?: boolean } = {},
): void {
  if (!anchor || !floating) return;
  const box = anchor instanceof Element ? visibleBox(anchor) : anchor;
  const { offsetWidth: width, offsetHeight: height } = floating;
  let x = box.left + (box.right - box.left) * across(anchorCorner);
  let y = box.top + (box.bottom - box.top) * down(anchorCorner);
  x += anchorCorner.endsWith("right") ? -dx : dx;
  y += anchorCorner.startsWith("bottom") ? -dy : dy;
  x -= width * across(floatingCorner);
  y -= height * down(floatingCorner);
  if (options.keepInWindow) {
    const sight = windowInSight(floating.ownerDocument.defaultView!);
    x = Math.max(sight.left + EDGE, Math.min(x, sight.right - width - EDGE));
    y = Math.max(sight.top + EDGE, Math.min(y, sight.bottom - height - EDGE));
  }
  const [left, top] = originOf(floating);
  floating.style.left = `${x - left}px`;
  floating.style.top = `${y - top}px`;
}

export type Side = ":top" | ":bottom" | ":left" | ":right";

const besides: Readonly<Record<Side, readonly [anchor: Corner, bubble: Corner]>> = {
  ":left": ["top left", "top right"],
  ":right": ["top right", "top left"],
  ":top": ["top center", "bottom center"],
  ":bottom": ["bottom center", "top center"],
};

const opposites: Readonly<Record<Side, Side>> = {
  ":top": ":bottom",
  ":bottom": ":top",
  ":left": ":right",
  ":right": ":left",
};

/** The wanted side, or the opposite one where the window's edge would push the bubble onto its anchor. */
export function sideWithRoom(side: Side, anchor: Element, bubble: HTMLElement): Side {
  const { left, top, right, bottom } = visibleBox(anchor);
  const sight = windowInSight(window);
  const spare: Record<Side, number> = {
    ":top": top - sight.top - bubble.offsetHeight,
    ":bottom": sight.bottom - bottom - bubble.offsetHeight,
    ":left": left - bubble.offsetWidth,
    ":right": sight.right - right - bubble.offsetWidth,
  };
  return spare[side] < EDGE && spare[opposites[side]] > spare[side] ? opposites[side] : side;
}

/** Puts a bubble beside its anchor, the middles in line and `gap` pixels between them. */
export function positionBeside(
  side: Side,
  anchor: Element,
  bubble: HTMLElement,
  gap: number,
  [right, below]: readonly [number | null | undefined, number | null | undefined] = [0, 0],
): void {
  const corners = besides[side];
  if (!corners) throw new Error(`No matching clause: ${side}`);
  const [x, y] = [right ?? 0, below ?? 0];
  const box = visibleBox(anchor);
  const middle = Math.floor((box.bottom - box.top) / 2) - Math.floor(bubble.offsetHeight / 2) + y;
  // The offset counts away from the anchor's corner.
  const offset: Record<Side, Point> = {
    ":left": [x - gap, middle],
    ":right": [-(gap + x), middle],
    ":top": [x, y - gap],
    ":bottom": [x, -(gap + y)],
  };
  positionAtAnchor(corners[0], corners[1], anchor, bubble, offset[side], { keepInWindow: true });
}
