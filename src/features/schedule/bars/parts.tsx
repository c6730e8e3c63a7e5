import { momentText, shortDayText } from "@client/core/views/time-text";
import { MenuButton, type MenuButtonProps } from "@client/ui/overlays/MenuButton";
import type { MenuItem } from "@client/ui/overlays/menu-item";
import { calendarDateOf, dateAt } from "@model/schedule/dates";
import type { Entry } from "@model/schedule/types";

/** The description of a script's version, else the day on which it was published. */
export function entryLabel(entry: Entry | undefined): string {
  const moment = entry?.["pushed-at"];
  return entry?.description?.trim() || (moment ? shortDayText(calendarDateOf(dateAt(moment.getTime()))) : "");
}

/** Newest first. */
export const entryChoices = (
  entries: readonly Entry[],
  choose: (entry: Entry) => MenuItem["on-click"],
): readonly MenuItem[] =>
  entries.toReversed().map((entry) => ({
    key: entry.id,
    label: entryLabel(entry),
    description: entry["pushed-at"] && momentText(entry["pushed-at"]),
    "on-click": choose(entry),
  }));

/** A button that names what is chosen and offers the others. */
export const ChoiceMenu = (props: MenuButtonProps) => (
  <MenuButton
    icon=":caret/down"
    size={12}
    className="schedule-choice"
    anchorCorner="bottom left"
    menuCorner="top left"
    maxWidth={320}
    preventOverflow
    {...props}
  />
);
