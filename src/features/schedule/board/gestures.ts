// What pointer and drag do on the rows of the board, the inbox and the calendar.
import { event } from "@client/core/loop/events";
import { type App, answerNow, useApp, useQuery } from "@client/core/views/view";
import { staysInside, useDraggable } from "@client/ui/lists/drags";
import { isForSystemMenu, menuPlace } from "@client/ui/overlays/ContextMenu";
import type { MenuItems } from "@client/ui/overlays/menu-item";
import { isKeyword } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { type DragEvent, type MouseEvent, useEffect } from "react";
import { useMayWrite } from "../views/use-item";
import type { Target } from "./drag-events";

const ROW_TYPE = "application/x-schedule-row";
export const GROUP_GHOST_ID = "group-hover-ghost";

const endDrag = event(":schedule/set-dragged-strip", { "strip-id": null });

export const hasMod = ({ metaKey, ctrlKey }: MouseEvent): boolean => metaKey || ctrlKey;

/** What happens in a menu that a row has opened reaches the row too. */
export const isInside = ({ currentTarget, target }: MouseEvent): boolean =>
  currentTarget.contains(target as Node);

export const isRowDrag = (drag: DragEvent): boolean => drag.dataTransfer.types.includes(ROW_TYPE);

/** Without a target the element takes no drop, and keeps it from those around it. */
export function dropProps({ dispatch }: App, target: Target | null) {
  const reach = (drag: DragEvent) => {
    if (!isRowDrag(drag)) return;
    drag.stopPropagation();
    if (target) drag.preventDefault();
    dispatch(event(":schedule/drag-over", { target }));
  };
  return {
    onDragEnter: reach,
    onDragOver: reach,
    onDrop: (drop: DragEvent) => {
      if (!isRowDrag(drop) || !target) return;
      drop.preventDefault();
      drop.stopPropagation();
      dispatch(event(":schedule/drop-strip", target));
    },
  };
}

/** For what holds rows: no line stays behind when the drag goes elsewhere. */
export const leaveProps = ({ dispatch }: App) => ({
  onDragLeave: (drag: DragEvent) =>
    staysInside(drag) || dispatch(event(":schedule/drag-over", { target: null })),
});

export function useRowDrag(id: ParagraphId, list: Target["list"], groupId?: ParagraphId | null) {
  const app = useApp();
  const hover = (hovered: ParagraphId | null) =>
    groupId ? () => app.dispatch(event(":schedule/hover-group", { "group-id": hovered })) : undefined;
  return {
    ...dropProps(app, { list, "to-id": id }),
    ...useDraggable(useMayWrite()),
    onMouseEnter: hover(groupId ?? null),
    onMouseLeave: hover(null),
    onDragStart: (drag: DragEvent) => {
      if (drag.target !== drag.currentTarget) return;
      const ghost = groupId && !hasMod(drag) && document.getElementById(GROUP_GHOST_ID);
      if (ghost) drag.dataTransfer.setDragImage(ghost, 20, 20);
      drag.dataTransfer.setData(ROW_TYPE, id);
      // With Ctrl held the browser asks for a copy, and would refuse the drop.
      drag.dataTransfer.effectAllowed = "copyMove";
      app.dispatch(event(":schedule/set-dragged-strip", { "strip-id": id, "solo?": hasMod(drag) }));
    },
    onDragEnd: () => app.dispatch(endDrag),
  };
}

/** A row that a co-writer has moved or deleted under the hand never hears that its drag is over. */
export function useDragEnd(): void {
  const { dispatch } = useApp();
  const id = useQuery(":schedule/dragged-id");
  const isGone = !useQuery(":schedule/item", id ?? "");
  useEffect(() => {
    if (!id) return;
    const end = () => dispatch(endDrag);
    if (isGone) return end();
    const endWhenReleased = ({ buttons }: PointerEvent) => buttons === 0 && end();
    window.addEventListener("pointermove", endWhenReleased);
    return () => window.removeEventListener("pointermove", endWhenReleased);
  }, [dispatch, id, isGone]);
}

/** A plain click selects the cell that it falls on. */
export const selectOnClick =
  (app: App, id: ParagraphId, mayExtend = true) =>
  (click: MouseEvent): void => {
    if (!isInside(click)) return;
    const row = { "row-id": id };
    const column = (click.target as Element).closest<HTMLElement>("[data-column]")?.dataset["column"];
    const isExtending = mayExtend && answerNow(app, ":schedule/inspected") !== undefined;
    if (mayExtend && click.shiftKey) app.dispatch(event(":schedule/select-range", row));
    else if (isExtending && hasMod(click)) app.dispatch(event(":schedule/add-to-selection", row));
    else
      app.dispatch(event(":schedule/select-row", { ...row, column: isKeyword(column) ? column : undefined }));
  };

/** The entries are made at the click. */
export const menuOnClick =
  ({ dispatch }: App, itemsOf: () => MenuItems) =>
  (click: MouseEvent): void => {
    const items = itemsOf();
    if (!items.some(Boolean) || isForSystemMenu(click)) return;
    click.preventDefault();
    click.stopPropagation();
    dispatch(event(":ui/context-menu", { ...menuPlace(click), items }));
  };
