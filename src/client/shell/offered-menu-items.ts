import { type AppEvent, handlerOf } from "@client/core/loop/events";
import type { IconId } from "@client/ui/icons/Icon";
import type { MenuItem } from "@client/ui/overlays/menu-item";
import type { KeyboardEvent, MouseEvent } from "react";

/** A menu's entry for an event, if its feature is part of this build. */
export const offered = (
  label: string,
  icon: IconId,
  click: AppEvent,
  more?: Partial<MenuItem>,
): MenuItem | undefined => handlerOf(click[0]) && { label, icon, "on-click": click, ...more };

export const newWindowIfShift = ({ shiftKey }: MouseEvent | KeyboardEvent) => ({ "new-window?": shiftKey });
