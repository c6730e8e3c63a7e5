import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { equal, type Keyword } from "@model/data";
import type { CSSProperties, DragEvent, MouseEvent, ReactNode } from "react";
import type { Setting } from "../interface-state";
import { menuPlace } from "../overlays/ContextMenu";
import { orderEntries } from "../overlays/move-entries";
import { useOpen } from "../overlays/open-flag";
import { classes } from "../styles/colors";
import { staysInside, useDraggable } from "./drags";

type ListId = Keyword | string | readonly unknown[];

/** An item of a list, or with null the place before its first item. */
export type Slot<Id> = { readonly "item-id": Id | null; readonly "list-id": ListId };

/** The interface value that names the dragged item, as a slot, until after its drop. */
export const dragInfoKey = (listId: ListId): Setting => [":ui.orderable-list/drag-info", listId];

type DragHandlers<Id> = {
  readonly listId: ListId;
  /** The event that moves the dragged item behind the target; null is the front. */
  readonly onDrop: (target: Id | null, dragged: Id) => AppEvent;
  readonly onDragStart?: ((drag: DragEvent<HTMLElement>) => void) | undefined;
  readonly onDragEnd?: ((drag: DragEvent<HTMLElement>) => void) | undefined;
  /** Nothing can be dragged. */
  readonly isFixed?: boolean | undefined;
};

type WrapperOptions = {
  readonly className?: string | undefined;
  readonly style?: CSSProperties | undefined;
  /** The element's id is that of the item. */
  readonly wrapperId?: boolean | undefined;
};

type OrderableListProps<Id> = DragHandlers<Id> & {
  readonly items: readonly Id[];
  /** Also called for the place before the first item. */
  readonly listItem: (slot: Slot<Id>) => ReactNode;
  /** Shows where the item would land; a line unless given. */
  readonly dropIndicator?: (slot: Slot<Id>) => ReactNode;
  readonly draggableWrapperOpts?: WrapperOptions;
  readonly style?: CSSProperties;
  readonly className?: string;
  readonly listElementId?: string;
};

const line = () => <div className="drop-line" />;

/** Items that are dragged into another order. The order itself is the caller's. */
export function OrderableList<Id extends string>(props: OrderableListProps<Id>) {
  const {
    draggableWrapperOpts: wrapper,
    dropIndicator = line,
    listId,
    onDragEnd,
    onDragStart,
    onDrop,
    isFixed,
  } = props;
  const slot = (itemId: Id | null, options: WrapperOptions | undefined) => {
    const place = { "item-id": itemId, "list-id": listId };
    return (
      <OrderableItem
        key={itemId}
        {...options}
        {...{ itemId, listId, onDrop, onDragStart, onDragEnd, isFixed }}
        order={props.items}
        indicator={dropIndicator(place)}
      >
        {props.listItem(place)}
      </OrderableItem>
    );
  };
  return (
    <div id={props.listElementId} className={props.className ?? "flex-col"} style={props.style}>
      {slot(null, { className: wrapper?.className })}
      {props.items.map((id) => slot(id, wrapper))}
    </div>
  );
}

type ItemProps<Id> = DragHandlers<Id> &
  WrapperOptions & {
    readonly itemId: Id | null;
    /** For a menu that does the same without dragging, if the item has none of its own. */
    readonly order?: readonly Id[] | undefined;
    readonly indicator: ReactNode;
    readonly children: ReactNode;
  };

export function OrderableItem<Id extends string>(props: ItemProps<Id>) {
  const { itemId, listId, order } = props;
  const { dispatch, text } = useApp();
  const setting = dragInfoKey(listId);
  const flag = [":ui.orderable-list/drag-over", listId, itemId];
  // Safe: only the items of this list write there.
  const info = useQuery(":ui/setting-value", setting) as Slot<Id> | null | undefined;
  const dragged = info && equal(info["list-id"], listId) ? info["item-id"] : null;
  const isOver = useOpen(flag);
  const reach = (drag: DragEvent) => {
    if (dragged === null) return;
    drag.preventDefault();
    drag.dataTransfer.dropEffect = "move";
    if (!isOver) dispatch(event(":ui/toggle-on", { flag }));
  };
  const offerMenu = (click: MouseEvent) => {
    const isInField = (click.target as Element).closest("input, textarea, [contenteditable]");
    if (!order || itemId === null || props.isFixed || isInField || click.isDefaultPrevented()) return;
    click.preventDefault();
    const items = orderEntries(text, itemId, order, (after) => props.onDrop(after, itemId));
    dispatch(event(":ui/context-menu", { ...menuPlace(click), items }));
  };
  const leave = () => isOver && dispatch(event(":ui/toggle-off", { flag }));
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the item inside is what one sees and reaches
    <div
      id={props.wrapperId && itemId !== null ? itemId : undefined}
      {...useDraggable(itemId !== null && !props.isFixed)}
      className={classes(
        "orderable-item",
        dragged !== null && (itemId === null ? "is-open-head" : itemId === dragged && "is-dragged"),
        props.className,
      )}
      style={props.style}
      onDragStart={(drag) => {
        // Selected text in a field of the item can be dragged too.
        if (drag.target !== drag.currentTarget) return;
        drag.dataTransfer.effectAllowed = "move";
        props.onDragStart?.(drag);
        dispatch(event(":ui/set-value", { setting, value: { "list-id": listId, "item-id": itemId } }));
      }}
      onContextMenu={offerMenu}
      onDragEnter={reach}
      onDragOver={reach}
      onDragLeave={(drag) => staysInside(drag) || leave()}
      onDrop={(drop) => {
        if (dragged === null) return;
        drop.preventDefault();
        leave();
        dispatch(props.onDrop(itemId, dragged));
        // An item that has left the page under the pointer never hears that its drag is over.
        dispatch(event(":ui/set-value", { setting, value: null }));
      }}
      onDragEnd={(drag) => {
        props.onDragEnd?.(drag);
        dispatch(event(":ui/set-value", { setting, value: null }));
      }}
    >
      {props.children}
      {dragged !== null && isOver && props.indicator}
    </div>
  );
}
