import { minutesBehindPoint } from "@model/document/dates";
import { LINES_PER_PAGE, linesOfPageCount, pageCountOfLines } from "@model/document/screenplay/page-eighths";
import { scriptWords, wordKey, wordKeys } from "@model/document/script-words";
import type { ComplexityFactor, ComplexityScore, Day, ScheduleSettings, Sheet, Strip } from "./types";

export const DEFAULT_MINUTES_PER_PAGE = 120;
export const DEFAULT_DAY_START = 480;
export const DEFAULT_TRAVEL_MINUTES = 60;
/** No duration, count or length that anybody types is larger. */
export const LARGEST_VALUE = 100_000;

/** When the day begins, in minutes. */
export const dayStart = (settings: ScheduleSettings, day: Day): number =>
  day.start ?? settings["day-start"] ?? DEFAULT_DAY_START;

type Shot = [sheet: Sheet | undefined, strip?: Strip];

export const stripSetupMinutes = (...[sheet, strip]: Shot): number =>
  strip?.["setup-time"] ?? sheet?.["setup-time"] ?? 0;

export const stripShotCount = (...[sheet, strip]: Shot): number =>
  strip?.shots ?? sheet?.shots ?? sheet?.["shot-list"]?.length ?? 0;

export const stripLineCount = (...[sheet, strip]: Shot): number =>
  strip?.["page-lines"] ?? sheet?.["page-lines"] ?? sheet?.["scene-line-count"] ?? 0;

/** The duration that was typed for the strip or its sheet. */
export const typedShootDuration = (...[sheet, strip]: Shot): number | undefined =>
  strip?.["shoot-duration"] ?? sheet?.["shoot-duration"] ?? undefined;

/** The sheet's score with a typed length in place of the scene's own. */
export function complexityWithPages(...[sheet, strip]: Shot): ComplexityScore {
  const score = sheet?.["complexity-score"] ?? {};
  const lines = strip?.["page-lines"] ?? sheet?.["page-lines"] ?? undefined;
  return lines === undefined ? score : { ...score, pages: lines > 0 ? pageCountOfLines(lines) : null };
}

export const complexityFactors: readonly ComplexityFactor[] = [
  "ext",
  "night",
  "cast",
  "extra",
  "fx",
  "stunt",
];

export const minutesPerPage = (settings: ScheduleSettings): number =>
  settings["base-minutes-per-page"] ?? DEFAULT_MINUTES_PER_PAGE;

/** To the nearest quarter of an hour. The settings are those in force on the board. */
export function estimatedMinutes(settings: ScheduleSettings, score: ComplexityScore): number {
  const difficulty = complexityFactors.reduce((sum, factor) => sum + (score[factor] ?? 0), 1);
  return Math.round(((score.pages ?? 0) * minutesPerPage(settings) * difficulty) / 15) * 15;
}

/** What is typed for the strip or its sheet, else the estimate: a scene always takes some time. */
export const stripShootDuration = (settings: ScheduleSettings, ...shot: Shot): number =>
  typedShootDuration(...shot) || estimatedMinutes(settings, complexityWithPages(...shot));

/**
 * A planned strip has its estimate stored. That follows what it was made from; what somebody typed is its sheet's as
 * well, or another time, and stays.
 */
export function withEstimate(
  strip: Strip,
  before: readonly [ScheduleSettings, Sheet | undefined],
  now: readonly [ScheduleSettings, Sheet | undefined],
  changes: Partial<Strip> = {},
): Strip {
  const { "shoot-duration": stored, ...open } = strip;
  const changed = { ...strip, ...changes };
  if (!stored || stored !== stripShootDuration(...before, open)) return changed;
  return { ...changed, "shoot-duration": stripShootDuration(...now, { ...open, ...changes }) };
}

const inRange = (value: number): number | undefined =>
  value >= 0 && value <= LARGEST_VALUE ? value : undefined;

/** The French write "7h30" and "7 h". */
const withColon = (typed: string): string =>
  typed.trim().replace(/^(\d+)\s*h\s*(\d*)/i, (_, hours, minutes) => `${hours}:${minutes || "00"}`);

/** Minutes from "1:30", "1.5" or "130", "3" for hours, or "90" for minutes; nothing for anything else. */
export function parseDuration(value: unknown): number | undefined {
  if (typeof value === "number") return inRange(Math.round(value));
  const text = typeof value === "string" ? withColon(value) : "";
  if (/^\d$/.test(text)) return Number(text) * 60;
  const [, hours, behindPoint] = /^(\d*)[.,](\d\d?)$/.exec(text) ?? [];
  if (behindPoint) return inRange(Number(hours) * 60 + minutesBehindPoint(behindPoint));
  const match = /^(?:(\d*):(?=\d\d?$)|(\d\d?)(?=[0-5]\d$))?(\d\d?)$/.exec(text);
  return match ? inRange(Number(match[1] ?? match[2] ?? 0) * 60 + Number(match[3])) : undefined;
}

const DAY_MINUTES = 24 * 60;

/** A time of day, or a length within one, in minutes: "7", "7:30" and "0730" are hours, also "7:30 PM". Nothing from 24:00 on. */
export function parseClock(value: unknown): number | undefined {
  const match =
    typeof value === "string"
      ? /^(\d\d?)(?:[:.]?([0-5]\d))?(?:\s*([ap])\.?m\.?)?$/i.exec(withColon(value))
      : null;
  const [hours, half] = [Number(match?.[1]), match?.[3]?.toLowerCase()];
  if (half && (hours < 1 || hours > 12)) return undefined;
  const minutes = match
    ? (half ? (hours % 12) + (half === "p" ? 12 : 0) : hours) * 60 + Number(match[2] ?? 0)
    : value;
  return typeof minutes === "number" && minutes >= 0 && minutes < DAY_MINUTES
    ? Math.round(minutes)
    : undefined;
}

/** A number that isn't negative; nothing for anything else. "1,000" may be a thousand or one. */
export function parseCount(value: unknown): number | undefined {
  if (typeof value === "number") return inRange(value);
  return typeof value === "string" && /^\d+(\.\d+|,\d\d?)?$/.test(value.trim())
    ? inRange(Number(value.replace(",", ".")))
    : undefined;
}

export type PageCount =
  | { readonly status: ":clear" | ":invalid" }
  | { readonly status: ":ok"; readonly "page-count": number; readonly "line-count": number };

/** Reads "2", "1.5", "3/8" and "1 1/4". */
export function parsePageCount(value: unknown): PageCount {
  const text = String(value ?? "").trim();
  const fraction = /^(?:(\d+)\s+)?(\d+)\/(\d+)$/.exec(text);
  const pages = fraction
    ? Number(fraction[1] ?? 0) + Number(fraction[2]) / Number(fraction[3])
    : parseCount(text.replace(",", ".") || "0");
  if (pages === undefined || inRange(pages * LINES_PER_PAGE) === undefined) return { status: ":invalid" };
  if (pages === 0) return { status: ":clear" };
  return { status: ":ok", "page-count": pages, "line-count": linesOfPageCount(pages) };
}

export type TimeOfDayClass = ":night" | ":morning" | ":evening" | ":sunrise" | ":sunset" | ":day";

// Safe: the table has exactly these keys.
const timeClasses = Object.keys(scriptWords.en.classes) as readonly (keyof typeof scriptWords.en.classes)[];

/** English ones also stand within a word, as in "MIDNIGHT". Others don't: "AUBERGE" is no dawn, nor is "ALBA'S ROOM". */
const timeWords = Object.values(scriptWords).flatMap((row) =>
  timeClasses.map((name) => {
    const words = `(?:${row.classes[name]})`;
    return [
      new RegExp(row === scriptWords.en ? words : `(?<!\\p{L})${words}(?![\\p{L}'’])`, "u"),
      name,
    ] as const;
  }),
);

export function timeOfDayClass(text: string | null | undefined): TimeOfDayClass | undefined {
  if (!text) return undefined;
  const key = wordKey(text);
  return timeWords.find(([words]) => words.test(key))?.[1] ?? ":day";
}

const [days, nights] = [0, 1].map((index) =>
  wordKeys(
    Object.values(scriptWords)
      .map((row) => row.times.split("|")[index])
      .join("|"),
  ),
);

/** Day before night; what is neither stands between them. */
export function dayRank(text: string | undefined): number {
  const key = wordKey(text ?? "");
  return days!.has(key) ? 0 : nights!.has(key) ? 2 : 1;
}
