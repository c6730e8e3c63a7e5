import type { Text } from "@client/core/views/translation";
import type { DayHeading } from "@model/schedule/lookups";
import type { AvailabilityStatus } from "@model/schedule/types";

/** The header of a table's column in the writer's language. */
export const columnHeader = (text: Text, header: string): string =>
  header && text(`schedule.column/${header}`, header);

export const availabilityText = (text: Text, status: AvailabilityStatus, label: string): string =>
  text(`schedule.availability/${status.slice(1)}`, label);

export const dayOfText = (text: Text, day: DayHeading): string =>
  text("schedule/day-of", "Day %1 of %2", [day["day-number"], day["total-days"]]);
