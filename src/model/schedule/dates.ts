// Days are counted on the calendar, never in milliseconds: a day in spring may have 23 hours.
import { type CalendarDate, fromAbsolute, getLocalTimeZone, parseDate } from "@internationalized/date";
import type { PlainDate } from "@model/document/dates";
import type { DateRange, IsoDate, ScheduleSettings } from "./types";

export function isIsoDate(value: unknown): value is IsoDate {
  if (typeof value !== "string" || !/^\d{4}-\d\d-\d\d$/.test(value)) return false;
  try {
    return parseDate(value).toString() === value;
  } catch {
    return false;
  }
}

/** For controls and for `formatDateShort` and its kind. */
export const calendarDateOf = (date: IsoDate): CalendarDate => parseDate(date);

const padded = (value: number, digits: number) => String(value).padStart(digits, "0");

const isoOf = ({ year, month, day }: PlainDate): IsoDate =>
  `${padded(year, 4)}-${padded(month, 2)}-${padded(day, 2)}`;

/** The day that it is on this device at that moment. */
export const dateAt = (milliseconds: number): IsoDate =>
  isoOf(fromAbsolute(milliseconds, getLocalTimeZone()));

/** A date from its text, a control's value or a moment; nothing when there is no such day. */
export function toIsoDate(value: IsoDate | PlainDate | Date | null | undefined): IsoDate | undefined {
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? undefined : dateAt(value.getTime());
  const text = typeof value === "object" && value !== null ? isoOf(value) : value;
  return isIsoDate(text) ? text : undefined;
}

export const addDays = (date: IsoDate, days: number): IsoDate => parseDate(date).add({ days }).toString();

const daysBetween = (from: IsoDate, to: IsoDate): number => parseDate(to).compare(parseDate(from));

const A_MONDAY = parseDate("2024-01-01");
const weekdayOfDay = (day: CalendarDate): number => (((day.compare(A_MONDAY) % 7) + 7) % 7) + 1;

/** 1 is Monday, 7 Sunday. */
export const weekdayOf = (date: IsoDate): number => weekdayOfDay(parseDate(date));

export const isDayOff = (settings: ScheduleSettings, date: IsoDate): boolean =>
  settings["day-offs"]?.has(date) ?? false;

export const isWeekdayOff = (settings: ScheduleSettings, date: IsoDate): boolean =>
  !settings["working-days"]?.has(weekdayOf(date));

export const isOffDate = (settings: ScheduleSettings, date: IsoDate): boolean =>
  isWeekdayOff(settings, date) || isDayOff(settings, date);

const LAST_DATE = "9999-12-31";

/** The first dates on which is shot; none without a starting date or a working weekday. */
export function shootingDates(settings: ScheduleSettings, count: number): readonly IsoDate[] {
  const { "shooting-date": first, "working-days": weekdays } = settings;
  if (!isIsoDate(first) || ![1, 2, 3, 4, 5, 6, 7].some((weekday) => weekdays?.has(weekday))) return [];
  const dates: IsoDate[] = [];
  for (let day = parseDate(first); dates.length < count; day = day.add({ days: 1 })) {
    const date = isoOf(day);
    if (weekdays?.has(weekdayOfDay(day)) && !isDayOff(settings, date)) dates.push(date);
    if (date === LAST_DATE) break;
  }
  return dates;
}

/** Every date of a range. One may span centuries: to test a date, use `isInRanges`. */
export const datesOf = ({ from, to }: DateRange): readonly IsoDate[] =>
  Array.from({ length: Math.max(0, daysBetween(from, to) + 1) }, (_, days) => addDays(from, days));

export const isInRanges = (ranges: readonly DateRange[], date: IsoDate | undefined): boolean =>
  date !== undefined && ranges.some(({ from, to }) => from <= date && date <= to);

/** In order, with those that overlap or touch made one. */
export function mergeDateRanges(ranges: readonly DateRange[]): readonly DateRange[] {
  const merged: DateRange[] = [];
  for (const range of ranges.toSorted((a, b) => a.from.localeCompare(b.from))) {
    const last = merged.at(-1);
    if (!last || range.from > addDays(last.to, 1)) merged.push(range);
    else if (range.to > last.to) merged[merged.length - 1] = { from: last.from, to: range.to };
  }
  return merged;
}

/** The ranges with `cut` taken out of `target`, which must hold all of it. */
export function subtractDateRange(
  ranges: readonly DateRange[],
  target: DateRange,
  cut: DateRange,
): readonly DateRange[] {
  if (cut.from < target.from || cut.to > target.to) return ranges;
  return [
    ...ranges.filter(({ from, to }) => from !== target.from || to !== target.to),
    ...(cut.from > target.from ? [{ from: target.from, to: addDays(cut.from, -1) }] : []),
    ...(cut.to < target.to ? [{ from: addDays(cut.to, 1), to: target.to }] : []),
  ];
}

/** The dates that both have. */
export const commonRanges = (a: readonly DateRange[], b: readonly DateRange[]): readonly DateRange[] =>
  a.flatMap((one) =>
    b.flatMap((other) => {
      const from = [one.from, other.from].sort()[1]!;
      const to = [one.to, other.to].sort()[0]!;
      return from <= to ? [{ from, to }] : [];
    }),
  );

/** Counted from 0. */
export const nthShootingDate = (settings: ScheduleSettings, n: number): IsoDate | undefined =>
  shootingDates(settings, n + 1)[n];
