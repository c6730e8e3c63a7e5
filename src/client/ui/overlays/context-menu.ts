import { event, handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import { isEmptyMap } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import type { MenuItems } from "./menu-item";
import { closesWithScreen } from "./with-screen";

/** The menu that a right click opens at the pointer, or a button below itself. */
export type ContextMenuState = {
  readonly position: readonly [x: number, y: number];
  /** Of the button that ends at the position; a menu that goes up leaves it free. */
  readonly "button-height"?: number;
  readonly items?: MenuItems | null | undefined;
  readonly "paragraph-id"?: ParagraphId;
};

declare module "@client/core/loop/events" {
  interface Events {
    /** Opens a menu in place of the one that is open; closes it without one. */
    ":ui/context-menu": ContextMenuState | null;
  }
}

const flag = closesWithScreen(":context-menu?");

handle(":ui/context-menu", (_, menu) => {
  const isOpen = menu !== null && menu !== undefined && !isEmptyMap(menu);
  return {
    "apply-ops": [setAt([":edit", ":ui", ":context-menu"], menu ?? null)],
    dispatch: isOpen
      ? [event(":ui/toggle-on", { flag }), event(":selection/end")]
      : [event(":ui/toggle-off", { flag })],
  };
});
