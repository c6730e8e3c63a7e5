import { CalendarDate } from "@internationalized/date";
import type { PlainDate } from "@model/document/dates";

/** Both ends belong to it; the second is missing while it is being picked. */
type DayRange = { readonly from: PlainDate; readonly to?: PlainDate | undefined };

/** Says of some days that they are meant. */
export type DayMatcher =
  | PlainDate
  | DayRange
  | { readonly before?: PlainDate; readonly after?: PlainDate }
  | ((day: CalendarDate) => boolean)
  | readonly DayMatcher[];

export type DayMode = "single" | "multiple" | "range";
export type DaySelection = PlainDate | DayRange | readonly PlainDate[] | null | undefined;

export const calendarDate = ({ year, month, day }: PlainDate): CalendarDate =>
  new CalendarDate(year, month, day);

const compare = (a: PlainDate, b: PlainDate) => a.year - b.year || a.month - b.month || a.day - b.day;

const isList = (matcher: DayMatcher): matcher is readonly DayMatcher[] => Array.isArray(matcher);

export function matchesDay(matcher: DayMatcher | null | undefined, day: CalendarDate): boolean {
  if (!matcher) return false;
  if (typeof matcher === "function") return matcher(day);
  if (isList(matcher)) return matcher.some((each) => matchesDay(each, day));
  if ("year" in matcher) return compare(matcher, day) === 0;
  if ("from" in matcher)
    return compare(matcher.from, day) <= 0 && compare(day, matcher.to ?? matcher.from) <= 0;
  const { before, after } = matcher;
  return Boolean((before && compare(day, before) < 0) || (after && compare(day, after) > 0));
}

/** What is selected after a day was picked. Picking a selected day takes it back. */
export function selectionAfter(mode: DayMode, selected: DaySelection, day: CalendarDate): DaySelection {
  if (mode === "single") return matchesDay(selected, day) ? null : day;
  if (mode === "multiple") {
    const days: readonly PlainDate[] = Array.isArray(selected) ? selected : [];
    return matchesDay(days, day) ? days.filter((each) => compare(each, day) !== 0) : [...days, day];
  }
  if (!selected || !("from" in selected) || selected.to) return { from: day };
  return compare(day, selected.from) < 0
    ? { from: day, to: selected.from }
    : { from: selected.from, to: day };
}

export const firstDayOf = (selected: DaySelection): PlainDate | undefined =>
  !selected ? undefined : "year" in selected ? selected : "from" in selected ? selected.from : selected[0];

/** The day on which a moment falls, `minutesBehind` UTC; on this device without them. */
export function dayOfMoment(moment: Date, minutesBehind = moment.getTimezoneOffset()): CalendarDate {
  const shifted = new Date(moment.getTime() - minutesBehind * 60_000);
  return new CalendarDate(shifted.getUTCFullYear(), shifted.getUTCMonth() + 1, shifted.getUTCDate());
}
