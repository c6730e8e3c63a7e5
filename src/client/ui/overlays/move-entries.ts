import type { AppEvent } from "@client/core/loop/events";
import type { App } from "@client/core/views/view";
import type { MenuItem } from "./menu-item";

/** For whatever can be dragged to another place of its list. Without an event there is no further place that way. */
export const moveEntries = (
  text: App["text"],
  up: AppEvent | undefined,
  down: AppEvent | undefined,
): readonly MenuItem[] => [
  { label: text("move-up", "Move up"), icon: ":arrow/up", "disabled?": !up, "on-click": up },
  { label: text("move-down", "Move down"), icon: ":arrow/down", "disabled?": !down, "on-click": down },
];
