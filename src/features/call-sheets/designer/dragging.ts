import {
  lineage,
  mayMove,
  nodeById,
  type Place,
  type SheetNode,
  type Sketch,
  type Tree,
  takes,
} from "@model/call-sheets/tree";
import type { DragEvent } from "react";

/** A tile of the palette, or a node of the page. */
type Dragged = { readonly sketch: Sketch } | { readonly nodeId: string };

export type Drop = {
  readonly place: Place;
  readonly line: { readonly left: number; readonly top: number; readonly width: number };
};

/** So near to a column's upper or lower edge a drop lands beside its layout. */
const EDGE_PIXELS = 5;

// The browser shows what a drag carries only at the drop, and the line has to know it before.
let dragged: Dragged | undefined;

export const draggedNow = (): Dragged | undefined => dragged;

export function beginDrag(drag: DragEvent, what: Dragged): void {
  dragged = what;
  drag.dataTransfer.setData("application/x-call-sheet-element", "");
  drag.dataTransfer.effectAllowed = "copyMove";
  drag.target.addEventListener("dragend", endDrag, { once: true });
}

export function endDrag(): void {
  dragged = undefined;
}

export const nodeIdAt = (target: EventTarget): string | undefined =>
  target instanceof Element ? target.closest<HTMLElement>("[data-node-id]")?.dataset["nodeId"] : undefined;

export const elementOf = (within: ParentNode, id: string): HTMLElement | null =>
  within.querySelector(`[data-node-id="${id}"]`);

function dropInto(page: Element, canvas: SheetNode, y: number): Drop | undefined {
  const box = elementOf(page, canvas.id)?.getBoundingClientRect();
  if (!box) return undefined;
  const boxes = canvas.nodes.map((id) => elementOf(page, id)?.getBoundingClientRect());
  const before = boxes.findIndex((each) => each && y < each.top + each.height / 2);
  const near = boxes[before] ?? boxes.findLast(Boolean);
  const { left, width } = near ?? box;
  return {
    place: { parent: canvas.id, index: before < 0 ? boxes.length : before },
    line: { left, width, top: near ? (before < 0 ? near.bottom : near.top) : box.top },
  };
}

function isAtEdge(page: Element, node: SheetNode, y: number): boolean {
  const box = node.type === "Column" ? elementOf(page, node.id)?.getBoundingClientRect() : undefined;
  return box !== undefined && (y < box.top + EDGE_PIXELS || y > box.bottom - EDGE_PIXELS);
}

/** In the innermost canvas under the pointer that takes such a type; nothing where the drop is refused. */
export function dropAt(
  { currentTarget: page, target, clientY: y }: DragEvent,
  tree: Tree,
  what: Dragged,
): Drop | undefined {
  const type = "sketch" in what ? what.sketch.type : nodeById(tree, what.nodeId)?.type;
  const canvas = lineage(tree, nodeIdAt(target)).find(
    (node) => type && takes(node.type, type) && !isAtEdge(page, node, y),
  );
  if (!canvas || ("nodeId" in what && !mayMove(tree, what.nodeId, canvas.id))) return undefined;
  return dropInto(page, canvas, y);
}
