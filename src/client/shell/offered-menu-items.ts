import type { AppEvent } from "@client/core/loop/events";
import { willBeHandled } from "@client/core/loop/late-code";
import type { IconId } from "@client/ui/icons/Icon";
import type { MenuItem } from "@client/ui/overlays/menu-item";
import type { KeyboardEvent, MouseEvent } from "react";

/** A menu's entry for an event that is handled, or may yet be: no entry moves when the late code comes. */
export const offered = (
  label: string,
  icon: IconId,
  click: AppEvent,
  more?: Partial<MenuItem>,
): MenuItem | undefined =>
  willBeHandled(click[0]) ? { label, icon, "on-click": click, ...more } : undefined;

export const newWindowIfShift = ({ shiftKey }: MouseEvent | KeyboardEvent) => ({ "new-window?": shiftKey });
