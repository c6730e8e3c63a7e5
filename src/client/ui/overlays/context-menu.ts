import { event, handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import { isEmptyMap } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import type { MenuItems } from "./menu-item";

/** The menu at the pointer, as a right click opens it. */
export type ContextMenuState = {
  readonly position: readonly [x: number, y: number];
  readonly items?: MenuItems | null | undefined;
  /** Opens upwards, since the pointer is low in the window. */
  readonly "above?"?: boolean;
  readonly "paragraph-id"?: ParagraphId;
};

declare module "@client/core/loop/events" {
  interface Events {
    /** Opens a menu in place of the one that is open; closes it without one. */
    ":ui/context-menu": ContextMenuState | null;
  }
}

handle(":ui/context-menu", (_, menu) => {
  const isOpen = menu !== null && menu !== undefined && !isEmptyMap(menu);
  const flag = ":context-menu?";
  return {
    "apply-ops": [setAt([":edit", ":ui", ":context-menu"], menu ?? null)],
    dispatch: isOpen
      ? [event(":ui/toggle-on", { flag }), event(":selection/end")]
      : [event(":ui/toggle-off", { flag })],
  };
});
