// What is dragged travels in the state; the drag's own data only names its kind. So a drag from another window does nothing.

import { type AppEvent, event, handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { type App, useApp, useQuery } from "@client/core/views/view";
import { keepDrag } from "@client/ui/lists/drags";
import { equal } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import type { Ids } from "@model/outline/outline";
import { type DragEvent, useEffect } from "react";

/** Cards, a column by its key, an item or heading of the contents, a beat's marker, a story element. */
type DragKind = ":beats" | ":act" | ":nav-item" | ":heading" | ":marker" | ":element";

type OutlineDrag = { readonly kind: DragKind; readonly ids: Ids; readonly "sequence?"?: boolean };

/** Where it would land: after a card or row, at the head or the end of a column, after a column, in the inbox. */
type DropPlace = {
  readonly at: ":card" | ":title" | ":list" | ":column" | ":row" | ":inbox";
  /** None is the inbox, or the place before the first column. */
  readonly id: ParagraphId | null;
};

declare module "./state" {
  interface OutlineState {
    readonly drag?: OutlineDrag | null;
    readonly "drop-place"?: DropPlace | null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":outline/end-drag": null;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":outline/drag": () => OutlineDrag | null | undefined;
    ":outline/drop-place": () => DropPlace | null | undefined;
    ":outline/dragged?": (kind: DragKind, id: ParagraphId) => boolean;
    ":outline/drop-place?": (at: DropPlace["at"], id: ParagraphId | null) => boolean;
  }
}

const dragPath = [":edit", ":outline", ":drag"];
const placePath = [":edit", ":outline", ":drop-place"];

pathQueries({ ":outline/drag": dragPath, ":outline/drop-place": placePath });

query(":outline/dragged?", (kind, id) => ({
  inputs: [question(":outline/drag")],
  derive: (drag: OutlineDrag | null | undefined) => drag?.kind === kind && drag.ids.includes(id),
}));

query(":outline/drop-place?", (at, id) => ({
  inputs: [question(":outline/drop-place")],
  derive: (place: DropPlace | null | undefined) => place?.at === at && place.id === id,
}));

export function dragOf(state: State, kind: DragKind): OutlineDrag | undefined {
  const drag = state.edit?.outline?.drag;
  return drag?.kind === kind ? drag : undefined;
}

export const startDrag = (drag: OutlineDrag | null) => ({
  "apply-ops": [
    { p: dragPath, set: drag },
    { p: placePath, set: null },
  ],
});

/** An event, so that the drag also ends when its drop is refused. */
export const endDrag = { "dispatch-first": [event(":outline/end-drag")] } as const;

handle(":outline/end-drag", ({ state }) => (state.edit?.outline?.drag ? startDrag(null) : undefined));

/** Marks the place while something of this kind is dragged; what is dragged is no place for itself. */
export function dragOver(state: State, kind: DragKind, wanted: DropPlace | null) {
  const drag = dragOf(state, kind);
  if (!drag) return undefined;
  const place = wanted?.id && drag.ids.includes(wanted.id) && wanted.at !== ":list" ? null : wanted;
  if (equal(place, state.edit?.outline?.["drop-place"] ?? null)) return undefined;
  return { "apply-ops": [{ p: placePath, set: place }] };
}

export const KIND_TYPE = "kst-kind";

export const isOutlineDrag = (drag: DragEvent): boolean => drag.dataTransfer.types.includes(KIND_TYPE);

/** Makes an element take drops of one kind. Of zones inside each other the innermost counts. */
export const dropZone = (dispatch: App["dispatch"], kind: string, enter: AppEvent, drop: AppEvent) => ({
  onDragEnter(drag: DragEvent) {
    if (!isOutlineDrag(drag) || drag.isDefaultPrevented()) return;
    drag.preventDefault();
    dispatch(enter);
  },
  onDragOver(drag: DragEvent) {
    if (isOutlineDrag(drag)) drag.preventDefault();
  },
  onDrop(drag: DragEvent) {
    if (drag.dataTransfer.getData(KIND_TYPE) !== kind) return;
    keepDrag(drag);
    dispatch(drop);
  },
});

/** The pointer carries copies of these elements; the elements themselves are about to fade. */
export function carry(drag: DragEvent, elements: readonly Element[]): void {
  const [first] = elements;
  if (!first) return;
  const box = first.getBoundingClientRect();
  const holder = document.createElement("div");
  holder.id = "board-drag-component";
  holder.style.width = `${box.width}px`;
  holder.append(...elements.slice(0, 8).map((element) => element.cloneNode(true)));
  document.body.append(holder);
  drag.dataTransfer.setDragImage(holder, drag.clientX - box.left, Math.min(drag.clientY - box.top, 24));
  setTimeout(() => holder.remove());
}

/** A source that was scrolled away or deleted meanwhile tells of no end, but the pointer moves freely again. */
export function DragWatcher() {
  const { dispatch } = useApp();
  const isDragging = Boolean(useQuery(":outline/drag"));
  useEffect(() => {
    if (!isDragging) return undefined;
    const stop = new AbortController();
    const end = () => dispatch(event(":outline/end-drag"));
    const options = { capture: true, signal: stop.signal };
    window.addEventListener("dragend", end, options);
    window.addEventListener("mousemove", ({ buttons }) => buttons === 0 && end(), options);
    return () => stop.abort();
  }, [dispatch, isDragging]);
  return null;
}
