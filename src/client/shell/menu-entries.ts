import type { AppEvent } from "@client/core/loop/events";
import { opensElsewhere } from "@client/core/window/new-window";
import type { IconId } from "@client/ui/icons/Icon";
import type { MenuItem } from "@client/ui/overlays/menu-item";
import type { KeyboardEvent, MouseEvent } from "react";

export const menuEntry = (
  label: string,
  icon: IconId,
  click: AppEvent,
  more?: Partial<MenuItem>,
): MenuItem => ({ label, icon, "on-click": click, ...more });

export const newWindowIfHeld = (click: MouseEvent | KeyboardEvent) => ({
  "new-window?": opensElsewhere(click),
});
