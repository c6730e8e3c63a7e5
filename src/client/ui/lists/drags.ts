import { type DragEvent, type PointerEvent, useState } from "react";

/** Nothing that is dragged or dropped here reaches the page below, and the browser opens no file. */
export function keepDrag(drag: DragEvent): void {
  drag.preventDefault();
  drag.stopPropagation();
}

/** The browser tells of leaving also when the pointer only goes on to a child. */
export const staysInside = (leave: DragEvent): boolean =>
  leave.relatedTarget instanceof Node && leave.currentTarget.contains(leave.relatedTarget);

/**
 * For an element that can be dragged. In one the pointer selects no text, so each press decides anew: in a field it selects,
 * anywhere else it drags at once, also while somebody types in the field.
 */
export function useDraggable(mayDrag: boolean) {
  const [isInField, setIsInField] = useState(false);
  return {
    draggable: mayDrag && !isInField,
    // A finger that rests to drag presses no mouse button.
    onPointerDownCapture: ({ target }: PointerEvent) =>
      setIsInField((target as Element).closest("input, textarea, [contenteditable=true]") !== null),
  };
}
