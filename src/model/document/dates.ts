/** The units in which a span of time is told, each up to its limit in seconds. */
export const relativeTimeUnits = [
  { name: "second", limit: 60, "in-second": 1 },
  { name: "minute", limit: 3600, "in-second": 60 },
  { name: "hour", limit: 86_400, "in-second": 3600 },
  { name: "day", limit: 1_209_600, "in-second": 86_400 },
  { name: "week", limit: 2_629_743, "in-second": 604_800 },
  { name: "month", limit: 31_556_926, "in-second": 2_629_743 },
  { name: "year", limit: undefined, "in-second": 31_556_926 },
] as const;

/** A day of the calendar, without time or zone. */
export type PlainDate = { readonly year: number; readonly month: number; readonly day: number };

export const monthNames: readonly string[] =
  "January February March April May June July August September October November December".split(" ");
const monthShortNames: readonly string[] = monthNames.map((name) => name.slice(0, 3));

export const latestDate = (first: Date, ...others: readonly Date[]): Date =>
  others.reduce((latest, date) => (latest.getTime() > date.getTime() ? latest : date), first);

const padded = (value: number, digits: number): string => String(value).padStart(digits, "0");

export const formatDateMdy = ({ year, month, day }: PlainDate): string =>
  `${padded(month, 2)}/${padded(day, 2)}/${padded(year, 4)}`;
export const formatDateShort = ({ year, month, day }: PlainDate): string =>
  `${monthShortNames[month - 1]} ${padded(day, 2)}, ${padded(year, 4)}`;

/** Minutes after midnight; a night shoot may count on past the end of its day. */
export function formatMinutes12h(minutes: number): string {
  const hour = Math.trunc(minutes / 60) % 24;
  return `${hour % 12 || 12}:${padded(minutes % 60, 2)} ${hour < 12 ? "AM" : "PM"}`;
}

/** Minutes as hours and minutes: 75 is "01:15". */
export const clockText = (minutes: number): string =>
  `${padded(Math.floor(minutes / 60), 2)}:${padded(minutes % 60, 2)}`;

/** "1.5" and "1.75" hours have half an hour and three quarters behind the point, "1.30" has thirty minutes. */
export const minutesBehindPoint = (digits: string): number =>
  digits.length === 1 || Number(digits) > 59 ? Math.round(Number(`0.${digits}`) * 60) : Number(digits);
