import type { DragEvent } from "react";

/** Nothing that is dragged or dropped here reaches the page below, and the browser opens no file. */
export function keepDrag(drag: DragEvent): void {
  drag.preventDefault();
  drag.stopPropagation();
}

/** The browser tells of leaving also when the pointer only goes on to a child. */
export const staysInside = (leave: DragEvent): boolean =>
  leave.relatedTarget instanceof Node && leave.currentTarget.contains(leave.relatedTarget);
