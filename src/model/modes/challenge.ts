// The month's writing challenge: words by day, streaks and achievements.
import { maxOfPresent } from "@model/data";

export type Day = {
  /** Written that day. */
  readonly words?: number;
  /** The script's count at the end of that day. */
  readonly "words-total"?: number;
  readonly "days-in-a-row"?: number;
};

/** One for each day of the month. */
export type Days = readonly Day[];

export type Achievement = {
  readonly id: string;
  readonly label: string;
  readonly tickets: string;
  /** Once it is reached. */
  readonly "ticket-code"?: string;
};

/** As the service tells it. */
export type Challenge = {
  readonly "script-id"?: string;
  /** "2026-11". */
  readonly month?: string;
  readonly days?: Days;
  readonly goal?: number;
  readonly "daily-goal"?: number;
  readonly achievements?: readonly Achievement[];
  readonly "sweepstakes-url"?: string;
  /** Takes the parameters "text", "hashtags" and "via". */
  readonly "share-url"?: string;
  readonly "share-via"?: string;
};

export const GOAL = 50_000;
const CHALLENGE_MONTH = 11;

export type ChallengeDate = {
  readonly month: string;
  /** From 0. */
  readonly index: number;
  readonly length: number;
  readonly isChallengeMonth: boolean;
};

/** The day of an account, whose offset is UTC minus its local time, in minutes. */
export function challengeDate(now: number, offset: unknown): ChallengeDate {
  const minutes = typeof offset === "number" && Math.abs(offset) <= 24 * 60 ? offset : 0;
  const local = new Date(now - minutes * 60_000);
  const month = local.getUTCMonth() + 1;
  return {
    month: local.toISOString().slice(0, 7),
    index: local.getUTCDate() - 1,
    length: new Date(Date.UTC(local.getUTCFullYear(), month, 0)).getUTCDate(),
    isChallengeMonth: month === CHALLENGE_MONTH,
  };
}

export const emptyDays = (length: number): Days => Array.from({ length }, () => ({}));
export const dailyGoal = (days: Days): number => Math.ceil(GOAL / days.length);

const dayFields = ["words", "words-total", "days-in-a-row"] as const;

/** Each field takes the larger number. */
export function mergeDays(ours: Days = [], theirs: Days = []): Days {
  return Array.from({ length: Math.max(ours.length, theirs.length) }, (_, index) =>
    Object.fromEntries(
      dayFields.flatMap((field) => {
        const most = maxOfPresent(ours[index]?.[field], theirs[index]?.[field]);
        return most === undefined ? [] : [[field, most]];
      }),
    ),
  );
}

/** The latest total that was counted on that day or before it. */
const totalAt = (days: Days, index: number): number =>
  days.slice(0, index + 1).findLast((day) => day["words-total"] !== undefined)?.["words-total"] ?? 0;

export function recordDay(days: Days, index: number, total: number): Days {
  const words = Math.max(0, total - totalAt(days, index - 1));
  const streak = (days[index - 1]?.["days-in-a-row"] ?? 0) + 1;
  const today = { words, "words-total": total, ...(words > 0 && { "days-in-a-row": streak }) };
  return days.map((day, each) => (each === index ? today : day));
}

export type Summary = {
  readonly days: Days;
  readonly "today-int": number;
  readonly words: number;
  readonly "words-total": number;
  readonly "days-in-a-row": number;
  readonly goal: number;
  readonly "daily-goal": number;
};

export const summaryOf = (days: Days, index: number): Summary => ({
  days,
  "today-int": index,
  words: days[index]?.words ?? 0,
  "words-total": totalAt(days, index),
  "days-in-a-row": days[index]?.["days-in-a-row"] ?? 0,
  goal: GOAL,
  "daily-goal": dailyGoal(days),
});

const reaches = (field: keyof Day, least: (days: Days) => number) => (days: Days) =>
  days.some((day) => (day[field] ?? 0) >= least(days));

const total = (words: number) => ({
  id: `words-${words}`,
  label: `${words.toLocaleString("en-US")} words`,
  isReached: reaches("words-total", () => words),
});

export const achievements = [
  { id: "daily-goal", label: "A day's goal reached", isReached: reaches("words", dailyGoal) },
  { id: "week", label: "7 days in a row", isReached: reaches("days-in-a-row", () => 7) },
  total(10_000),
  total(25_000),
  total(GOAL),
] as const;
