import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import type { MouseEvent } from "react";
import type { ContextMenuState } from "./context-menu";
import { Menu } from "./Menu";
import type { MenuItems } from "./menu-item";
import { OverlayLayer } from "./OverlayLayer";
import { Popover } from "./Popover";

/** Where a menu opens: below the pressed button, else at the pointer. */
export function menuPlace(click: MouseEvent): Pick<ContextMenuState, "position" | "button-height"> {
  const { clientX, clientY, currentTarget, type } = click;
  if (type === "contextmenu" || !currentTarget.matches("button")) return { position: [clientX, clientY] };
  const { left, bottom, height } = currentTarget.getBoundingClientRect();
  return { position: [left, bottom], "button-height": height };
}

/** Chromium also asks for a menu when a finger taps on selected text, with no button and as if by a mouse. */
const isTap = ({ button }: globalThis.MouseEvent): boolean =>
  button === -1 && document.documentElement.hasAttribute("data-pointed");

/** A long touch in a field: cut, copy and paste are only in the system's own menu there. */
export const isForSystemMenu = ({ nativeEvent, target }: MouseEvent): boolean =>
  ((nativeEvent as Partial<PointerEvent>).pointerType === "touch" || isTap(nativeEvent)) &&
  (target as Element).closest("input, textarea, [contenteditable=true]") !== null;

/** For an element's right click: opens these entries at the pointer. `extra` is laid over what the menu is told. */
export function useContextMenu(
  items: MenuItems | null | undefined,
  extra?: Partial<ContextMenuState>,
): (click: MouseEvent) => void {
  const { dispatch } = useApp();
  return (click) => {
    click.stopPropagation();
    click.preventDefault();
    dispatch(event(":ui/context-menu", { ...menuPlace(click), items, ...extra }));
  };
}

/** The open context menu. It belongs into the page once, and serves the dialogs too. */
export function ContextMenu() {
  const menu = useQuery(":ui/context-menu");
  if (!menu) return null;
  const close = event(":ui/context-menu", null);
  const [x, y] = menu.position;
  return (
    <OverlayLayer isTopmost>
      <Popover
        // The next menu finds its own side.
        key={`${x} ${y}`}
        open=":context-menu?"
        anchor={null}
        anchorCorner="bottom left"
        popoverCorner="top left"
        contextMenuCoords={{ left: x, right: x, top: y - (menu["button-height"] ?? 0), bottom: y }}
        shadowEvent={close}
        fitAbove
        preventOverflow
      >
        <Menu items={menu.items ?? []} shadowEvent={close} parentFlag=":context-menu?" />
      </Popover>
    </OverlayLayer>
  );
}
