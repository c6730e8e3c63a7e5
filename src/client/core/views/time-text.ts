import { type CalendarDate, getLocalTimeZone, today } from "@internationalized/date";
import { type PlainDate, relativeTimeUnits } from "@model/document/dates";
import { zeroPad } from "./numbers";

/** "Jan 05, 2024" */
export const dayText = (time: Date): string =>
  time.toLocaleDateString("en-US", { month: "short", day: "2-digit", year: "numeric" });
/** "Jan 5, 2024" */
export const dateText = (time: Date): string => time.toLocaleDateString("en-US", { dateStyle: "medium" });
/** "Jan 5, 2024, 3:04 PM" */
export const momentText = (time: Date): string =>
  time.toLocaleString("en-US", { dateStyle: "medium", timeStyle: "short" });

type Nothing = null | undefined;

const quotient = (value: number, by: number) => Math.trunc(value / by);

/** Minutes as hours and minutes: 90 gives 1:30. */
export const formatMinutesHm = (minutes: number): string =>
  `${quotient(minutes, 60)}:${zeroPad(minutes % 60, 2)}`;

/** A count of small units, seconds of a duration or minutes of a clock time, in groups of 60. */
export function formatDuration(value: number, options: { readonly "pad?"?: boolean } = {}): string {
  const part = (count: number) => zeroPad(count, options["pad?"] ? 2 : 1);
  const middle = quotient(value, 60);
  const high = middle > 59 ? `${part(quotient(middle, 60))}:` : "";
  return `${high}${part(middle % 60)}:${zeroPad(value % 60, 2)}`;
}

export const formatDateMd = ({ month, day }: PlainDate): string => `${zeroPad(month, 2)}/${day}`;

export const isSameDay = (a: PlainDate | Nothing, b: PlainDate | Nothing): boolean =>
  !!a && !!b && a.year === b.year && a.month === b.month && a.day === b.day;

export const todayPlainDate = (): CalendarDate => today(getLocalTimeZone());

const wholeSeconds = (from: Date, to: Date) => Math.trunc((to.getTime() - from.getTime()) / 1000);

function inLargestUnit(seconds: number): { readonly count: number; readonly name: string } {
  const unit = relativeTimeUnits.find(({ limit }) => limit === undefined || limit > seconds)!;
  const count = Math.floor(seconds / unit["in-second"]);
  return { count, name: unit.name + (count > 1 ? "s" : "") };
}

/** How long ago a moment was; nothing for one that isn't past. */
export function timeAgo(
  date: Date,
  reference: Date = new Date(),
  options: { readonly "just-now"?: number; readonly ext?: string } = {},
): string | undefined {
  if (date.getTime() >= Date.now()) return undefined;
  const seconds = wholeSeconds(date, reference);
  if (seconds < (options["just-now"] ?? 61)) return "just now";
  const { count, name } = inLargestUnit(seconds);
  return `${count} ${name}${options.ext ?? " ago"}`;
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
  if (seconds < (options["just-now"] ?? 61)) return options["just-now-caption"] ?? "just now";
  const { count, name } = inLargestUnit(seconds);
  return `${options["no-1"] && count === 1 ? "" : count} ${name}${options.ext ?? ""}`;
}
