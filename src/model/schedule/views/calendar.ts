// A board by its dates.
import type { HoldsDocument } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { datesOf, isInRanges, shootingDates, weekdayOf } from "../dates";
import type { ResourceUse } from "../derivation/result";
import { boardDayIds, boardSettings } from "../document";
import type { IsoDate, Resource } from "../types";

/** A date without a day is off. */
export type CalendarEntry = {
  readonly date: IsoDate;
  readonly day?: { readonly id: ParagraphId; readonly number: number };
};

/** Every date from the board's first day to its last. */
export function boardCalendarDates(
  state: HoldsDocument,
  boardId: ParagraphId | undefined,
): readonly CalendarEntry[] {
  const ids = boardDayIds(state, boardId);
  const dates = shootingDates(boardSettings(state, boardId), ids.length);
  const days = new Map(dates.map((date, index) => [date, { id: ids[index]!, number: index + 1 }]));
  const [from, to] = [dates[0], dates.at(-1)];
  return from && to ? datesOf({ from, to }).map((date) => ({ date, day: days.get(date) })) : [];
}

/** From Monday to Sunday; the first and the last may be shorter. */
export function inWeeks(entries: readonly CalendarEntry[]): readonly (readonly CalendarEntry[])[] {
  const weeks: CalendarEntry[][] = [];
  for (const entry of entries) {
    if (weeks.length === 0 || weekdayOf(entry.date) === 1) weeks.push([]);
    weeks.at(-1)!.push(entry);
  }
  return weeks;
}

/** What fits on a printed page: two weeks each. */
export function inSegments(entries: readonly CalendarEntry[]): readonly (readonly CalendarEntry[])[] {
  const weeks = inWeeks(entries);
  return weeks.flatMap((week, k) => (k % 2 === 0 ? [[...week, ...(weeks[k + 1] ?? [])]] : []));
}

/** Start, work, finish; held. */
type DayMark = "SW" | "W" | "WF" | "SWF" | "H" | "";

export function dayMark(
  resource: Resource,
  { "day-ids": worked }: ResourceUse,
  { date, day }: CalendarEntry,
): DayMark {
  if (!day || !worked.includes(day.id)) return resource["held-days"]?.has(date) ? "H" : "";
  return `${worked[0] === day.id ? "S" : ""}W${worked.at(-1) === day.id ? "F" : ""}`;
}

export const isAvailableOn = ({ "available-dates": windows }: Resource, date: IsoDate): boolean =>
  !windows?.length || isInRanges(windows, date);
