import type { KeyboardEvent, MouseEvent } from "react";
import { type AppEvent, handlerOf } from "../core/events";
import type { IconId } from "../ui/Icon";
import type { MenuItem } from "../ui/menu-item";

/** A menu's entry for an event, if its feature is part of this build. */
export const offered = (
  label: string,
  icon: IconId,
  click: AppEvent,
  more?: Partial<MenuItem>,
): MenuItem | undefined => handlerOf(click[0]) && { label, icon, "on-click": click, ...more };

export const newWindowIfShift = ({ shiftKey }: MouseEvent | KeyboardEvent) => ({ "new-window?": shiftKey });
