import { todayPlainDate } from "@client/core/views/calendar";
import { monthDayText, shortDayText } from "@client/core/views/time-text";
import { useApp } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import type { PlainDate } from "@model/document/dates";

/** Within half a year of today nobody wonders which year is meant. */
function isNear({ year, month }: PlainDate): boolean {
  const today = todayPlainDate();
  return Math.abs(12 * (year - today.year) + month - today.month) < 6;
}

type Props = { readonly deadline: PlainDate; readonly active?: boolean };

export function DeadlineChip({ deadline, active }: Props) {
  const { text } = useApp();
  return (
    <span
      className={classes("deadline-chip", active && "is-active")}
      title={text("labelled", "%1: %2", [text("status/due-date", "Due date"), shortDayText(deadline)])}
    >
      <Icon icon=":phosphor/clock" size={14} noColor />
      {isNear(deadline) ? monthDayText(deadline) : shortDayText(deadline)}
    </span>
  );
}
