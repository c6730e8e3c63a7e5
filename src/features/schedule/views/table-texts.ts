import type { Text } from "@client/core/views/translation";
import type { DayHeading } from "@model/schedule/lookups";
import { availabilityStatuses } from "@model/schedule/tables";

/** The header of a table's column in the writer's language. */
export const columnHeader = (text: Text, header: string): string =>
  header && text(`schedule.column/${header}`, header);

export const availabilityChoices = (text: Text) =>
  availabilityStatuses.map((each) => ({
    ...each,
    label: text(`schedule.availability/${each.status.slice(1)}`, each.label),
  }));

export const dayOfText = (text: Text, day: DayHeading): string =>
  text("schedule/day-of", "Day %1 of %2", [day["day-number"], day["total-days"]]);
