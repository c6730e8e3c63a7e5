import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import type { MouseEvent } from "react";
import type { ContextMenuState } from "./context-menu";
import { Menu } from "./Menu";
import type { MenuItems } from "./menu-item";
import { OverlayLayer } from "./OverlayLayer";
import { Popover } from "./Popover";

/** A menu at a place of the window; low down it opens upwards. */
export const menuAt = (x: number, y: number, items: MenuItems | null | undefined): ContextMenuState => ({
  position: [x, y],
  items,
  "above?": 0.65 * window.innerHeight < y,
});

/** For an element's right click: opens these entries at the pointer. `extra` is laid over what the menu is told. */
export function useContextMenu(
  items: MenuItems | null | undefined,
  extra?: Partial<ContextMenuState>,
): (click: MouseEvent) => void {
  const { dispatch } = useApp();
  return (click) => {
    click.stopPropagation();
    click.preventDefault();
    dispatch(event(":ui/context-menu", { ...menuAt(click.clientX, click.clientY, items), ...extra }));
  };
}

/** The open context menu. It belongs into the page once, and serves the dialogs too. */
export function ContextMenu() {
  const menu = useQuery(":ui/context-menu");
  if (!menu) return null;
  const close = event(":ui/context-menu", null);
  const edge = menu["above?"] ? "bottom left" : "top left";
  return (
    <OverlayLayer isTopmost>
      <Popover
        open=":context-menu?"
        anchor={null}
        anchorCorner={edge}
        popoverCorner={edge}
        contextMenuCoords={menu.position}
        shadowEvent={close}
        preventOverflow
      >
        <Menu items={menu.items ?? []} shadowEvent={close} parentFlag=":context-menu?" />
      </Popover>
    </OverlayLayer>
  );
}
