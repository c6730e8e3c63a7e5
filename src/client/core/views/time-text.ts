import { type PlainDate, relativeTimeUnits } from "@model/document/dates";
import { capitalised } from "@model/document/text-patterns";
import { zeroPad } from "./numbers";

/** In which dates and spans of time are told. */
let language = "en";

export const tellTimesIn = (next: string): void => {
  language = next;
};

/** How dates are written in English, and when a week begins, goes by where the writer is. */
const browsers = new Intl.Locale(new Intl.DateTimeFormat().resolvedOptions().locale);
const inEnglish = `en-${browsers.maximize().region ?? "US"}`;

/** For whatever else the browser tells by itself. */
export const locale = (): string => (language === "en" ? inEnglish : language);

/** "Jan 05, 2024" */
export const dayText = (time: Date): string =>
  time.toLocaleDateString(locale(), { month: "short", day: "2-digit", year: "numeric" });
/** "Jan 5, 2024" */
export const dateText = (time: Date): string => time.toLocaleDateString(locale(), { dateStyle: "medium" });
/** "3:04 PM" */
export const clockText = (time: Date): string =>
  time.toLocaleTimeString(locale(), { hour: "numeric", minute: "2-digit" });
/** The same for minutes after midnight; a night shoot may count on past the end of its day. */
export const minutesClockText = (minutes: number): string => clockText(new Date(1970, 0, 1, 0, minutes));
/** "Jan 5, 2024, 3:04 PM" */
export const momentText = (time: Date): string =>
  time.toLocaleString(locale(), { dateStyle: "medium", timeStyle: "short" });

type Nothing = null | undefined;

export const dateToMillis = (date: Date | Nothing): number | undefined => date?.getTime();
const periodFields = ["millis", "seconds", "minutes", "hours", "days", "weeks", "months", "years"] as const;
export type Period = { readonly [Field in (typeof periodFields)[number]]?: number | null };

export function scalePeriod<P extends Period>(period: P, factor: number): P {
  const scaled: { -readonly [Field in keyof Period]: Period[Field] } = { ...period };
  for (const field of periodFields) {
    const value = period[field];
    if (typeof value === "number") scaled[field] = value * factor;
  }
  return scaled as P; // the same fields with the same kinds of values
}

/** Full years; who starts on 29 February completes a year on the 28th. */
export function wholeYearsBetween({ start, end }: { readonly start: Date; readonly end: Date }): number {
  const dayOfYear = (date: Date) => (date.getMonth() + 1) * 100 + date.getDate();
  const [from, to] = [dayOfYear(start), dayOfYear(end)];
  const isComplete = from <= to || (from === 229 && to === 228);
  return end.getFullYear() - start.getFullYear() - (isComplete ? 0 : 1);
}

const quotient = (value: number, by: number) => Math.trunc(value / by);

/** Minutes as hours and minutes: 90 gives 1:30. */
export const formatMinutesHm = (minutes: number): string =>
  `${quotient(minutes, 60)}:${zeroPad(minutes % 60, 2)}`;

/** A count of small units, seconds of a duration or minutes of a clock time, in groups of 60. */
export function formatDuration(value: number, options: { readonly "pad?"?: boolean } = {}): string {
  const first = (count: number) => zeroPad(count, options["pad?"] ? 2 : 1);
  const [middle, last] = [quotient(value, 60), zeroPad(value % 60, 2)];
  if (middle < 60) return `${first(middle)}:${last}`;
  return `${first(quotient(middle, 60))}:${zeroPad(middle % 60, 2)}:${last}`;
}

function dayIn(format: Intl.DateTimeFormatOptions) {
  let known: { readonly language: string; readonly format: Intl.DateTimeFormat } | undefined;
  return ({ year, month, day }: PlainDate): string => {
    if (known?.language !== language) known = { language, format: new Intl.DateTimeFormat(locale(), format) };
    // At noon, where no time zone makes another day of it.
    return known.format.format(new Date(year, month - 1, day, 12));
  };
}

/** "01/5" */
export const formatDateMd = dayIn({ month: "2-digit", day: "numeric" });
/** "01/05/2024" */
export const numericDayText = dayIn({ month: "2-digit", day: "2-digit", year: "numeric" });
/** "Jan 5" */
export const monthDayText = dayIn({ month: "short", day: "numeric" });
/** "Jan 05, 2024" */
export const shortDayText = dayIn({ month: "short", day: "2-digit", year: "numeric" });
/** "January 5, 2024" */
export const longDayText = dayIn({ dateStyle: "long" });
/** "Friday, January 5, 2024" */
export const fullDayText = dayIn({ dateStyle: "full" });

const monthIn = dayIn({ month: "long", year: "numeric" });
/** "January 2024" */
export const monthText = ({ year, month }: Omit<PlainDate, "day">): string =>
  capitalised(monthIn({ year, month, day: 1 }));

const weekdayIn = dayIn({ weekday: "short" });
/** "Mo" to "Su" */
export const weekdayAbbreviations = (): readonly string[] =>
  Array.from({ length: 7 }, (_, index) =>
    // A month that begins on a Monday.
    capitalised(weekdayIn({ year: 2024, month: 1, day: 1 + index })).slice(0, 2),
  );

export const isSameDay = (a: PlainDate | Nothing, b: PlainDate | Nothing): boolean =>
  !!a && !!b && a.year === b.year && a.month === b.month && a.day === b.day;

/** The day that a calendar here shows at that moment. */
export const dayOf = (moment: Date): PlainDate => ({
  year: moment.getFullYear(),
  month: moment.getMonth() + 1,
  day: moment.getDate(),
});

const wholeSeconds = (from: Date, to: Date) => Math.trunc((to.getTime() - from.getTime()) / 1000);

function inLargestUnit(seconds: number) {
  const unit = relativeTimeUnits.find(({ limit }) => limit === undefined || limit > seconds)!;
  const count = Math.floor(seconds / unit["in-second"]);
  return { count, unit: unit.name, name: unit.name + (count > 1 ? "s" : "") };
}

const justNow = (): string =>
  language === "en"
    ? "just now"
    : new Intl.RelativeTimeFormat(language, { numeric: "auto" }).format(0, "second");

/** How long ago a moment was; nothing for one that isn't past. */
export function timeAgo(
  date: Date,
  reference: Date = new Date(),
  options: { readonly "just-now"?: number; readonly ext?: string } = {},
): string | undefined {
  if (date.getTime() >= Date.now()) return undefined;
  const seconds = wholeSeconds(date, reference);
  if (seconds < (options["just-now"] ?? 61)) return justNow();
  const { count, unit, name } = inLargestUnit(seconds);
  return language === "en"
    ? `${count} ${name}${options.ext ?? " ago"}`
    : new Intl.RelativeTimeFormat(language).format(-count, unit);
}

/** The distance between a moment and now, whichever comes first. */
export function relativeTime(
  date: Date,
  options: {
    readonly "just-now"?: number;
    readonly "just-now-caption"?: string;
    /** "minute" in place of "1 minute"; the space before it stays. */
    readonly "no-1"?: boolean;
    readonly ext?: string;
  } = {},
): string {
  const seconds = Math.abs(wholeSeconds(date, new Date()));
  if (seconds < (options["just-now"] ?? 61)) return options["just-now-caption"] ?? justNow();
  const { count, unit, name } = inLargestUnit(seconds);
  if (language !== "en") return count.toLocaleString(language, { style: "unit", unit, unitDisplay: "long" });
  return `${options["no-1"] && count === 1 ? "" : count} ${name}${options.ext ?? ""}`;
}
