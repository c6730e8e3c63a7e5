import type { Text } from "@client/core/views/translation";
import { type CalendarDate, parseDate } from "@internationalized/date";
import { type Dict, keys, lookup } from "@model/data";
import { JOURNAL_DAYS, type JournalEntry, journalDays } from "@model/journal/journal";

export type CalendarDay = {
  readonly date: CalendarDate;
  /** A missed day lies between two active ones. */
  readonly state: "idle" | "missed" | "active";
};

export type Streak = {
  readonly activeCount: number;
  /** Of the run that lasted until yesterday. */
  readonly length: number;
  readonly earlierDays: readonly CalendarDay[];
  readonly streakDays: readonly CalendarDay[];
};

export const streakText = (text: Text, length: number): string =>
  length === 1
    ? text("streak/one-in-a-row", "1 day in a row")
    : text("streak/in-a-row", "%1 days in a row", [length]);

/** Of the days that the service has sent. After midnight they are yesterday's until it sends the next ones. */
export function streakOf(byDate: Dict<string, JournalEntry>): Streak {
  const newest = parseDate([...keys(byDate)].sort().at(-1)!);
  const dates = journalDays(newest.add({ days: 1 }));
  const entries = dates.map((date) => lookup(byDate, date.toString()));
  const active = entries.map((entry) => Boolean(entry?.day["active?"]));
  const [first, last] = [active.indexOf(true), active.lastIndexOf(true)];
  const days = dates.map((date, index): CalendarDay => {
    if (active[index]) return { date, state: "active" };
    return { date, state: first < index && index < last ? "missed" : "idle" };
  });
  const length = entries.at(-1)?.streak ?? 0;
  const split = Math.max(0, JOURNAL_DAYS - length);
  return {
    activeCount: active.filter(Boolean).length,
    length,
    earlierDays: days.slice(0, split),
    streakDays: days.slice(split),
  };
}
