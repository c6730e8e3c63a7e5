import { type KeyboardEvent, type PointerEvent, useRef } from "react";

type Resizing = {
  readonly axis: "x" | "y";
  readonly size: number;
  readonly least: number;
  readonly most: number;
  /** Told the size while the pointer moves, and nothing at the end. */
  readonly onLive: (size: number | undefined) => void;
  readonly onEnd: (size: number) => void;
};

const KEY_STEP = 16;

/** The properties of a handle at the right or upper edge of what it resizes. */
export function useResize({ axis, size, least, most, onLive, onEnd }: Resizing) {
  const start = useRef<{ readonly at: number; readonly size: number }>(undefined);
  const bounded = (wanted: number) => Math.round(Math.min(most, Math.max(least, wanted)));
  const placeOf = (pointer: PointerEvent) => (axis === "x" ? pointer.clientX : -pointer.clientY);
  const sizeAt = (pointer: PointerEvent) =>
    start.current && bounded(start.current.size + placeOf(pointer) - start.current.at);
  const [shrink, grow] = axis === "x" ? ["ArrowLeft", "ArrowRight"] : ["ArrowDown", "ArrowUp"];
  return {
    role: "separator",
    "aria-orientation": axis === "x" ? "vertical" : "horizontal",
    "aria-valuenow": size,
    onPointerDown: (press: PointerEvent) => {
      press.preventDefault();
      press.currentTarget.setPointerCapture(press.pointerId);
      start.current = { at: placeOf(press), size };
    },
    onPointerMove: (move: PointerEvent) => start.current && onLive(sizeAt(move)),
    onPointerUp: (release: PointerEvent) => {
      const last = sizeAt(release);
      if (last !== undefined) onEnd(last);
    },
    onLostPointerCapture: () => {
      start.current = undefined;
      onLive(undefined);
    },
    onKeyDown: (key: KeyboardEvent) => {
      if (key.key === shrink || key.key === grow)
        onEnd(bounded(size + (key.key === grow ? KEY_STEP : -KEY_STEP)));
    },
  } as const;
}
