import type { Text } from "@client/core/views/translation";
import type { AvailabilityStatus } from "@model/schedule/types";

/** The header of a table's column in the writer's language. */
export const columnHeader = (text: Text, header: string): string =>
  header && text(`schedule.column/${header}`, header);

export const availabilityText = (text: Text, status: AvailabilityStatus, label: string): string =>
  text(`schedule.availability/${status.slice(1)}`, label);
