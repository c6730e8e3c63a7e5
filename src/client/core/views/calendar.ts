// What counts in days and weeks, for calendars and date fields. No text waits for it, nor for the package behind it.
import {
  CalendarDate,
  type CalendarDateTime,
  type DateDuration,
  getDayOfWeek,
  getLocalTimeZone,
  today,
} from "@internationalized/date";
import { locale, weekdayAbbreviations } from "./time-text";

/** The moment at which clocks here show this time. */
export const temporalToJsDate = (value: CalendarDateTime | null | undefined): Date | undefined =>
  value?.toDate(getLocalTimeZone());

export const temporalSubtract = <Value extends CalendarDate | CalendarDateTime>(
  value: Value,
  duration: DateDuration,
): Value => value.subtract(duration) as Value;

/** The place of a day in the weeks of a calendar. */
export const columnOfDay = (day: CalendarDate): number => getDayOfWeek(day, locale());

/** The weekdays in the order of such a week; 1 is Monday. */
export function calendarDays(): readonly number[] {
  const monday = columnOfDay(new CalendarDate(2024, 1, 1));
  return Array.from({ length: 7 }, (_, column) => ((column - monday + 7) % 7) + 1);
}

export function calendarWeekdays(): readonly string[] {
  const names = weekdayAbbreviations();
  return calendarDays().map((day) => names[day - 1]!);
}

export const todayPlainDate = (): CalendarDate => today(getLocalTimeZone());
