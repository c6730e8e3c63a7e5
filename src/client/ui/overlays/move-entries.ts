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

/** The same for an item of a plain list. `move` puts it behind another; null is the front. */
export function orderEntries<Id>(
  text: App["text"],
  id: Id,
  order: readonly Id[],
  move: (after: Id | null) => AppEvent,
): readonly MenuItem[] {
  const at = order.indexOf(id);
  return moveEntries(
    text,
    at > 0 ? move(order[at - 2] ?? null) : undefined,
    at < order.length - 1 ? move(order[at + 1]!) : undefined,
  );
}
