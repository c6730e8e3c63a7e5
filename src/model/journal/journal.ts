import type { CalendarDate } from "@internationalized/date";
import type { PlainDate } from "@model/document/dates";

export const JOURNAL_DAYS = 30;

export type JournalEntry = {
  readonly "for-date": PlainDate;
  /** How many active days in a row end with this one; 0 on an idle day. */
  readonly streak: number;
  readonly day: { readonly "active?": boolean };
};

/** The days that the journal tells of, the oldest first. They end yesterday. */
export const journalDays = (today: CalendarDate): readonly CalendarDate[] =>
  Array.from({ length: JOURNAL_DAYS }, (_, index) => today.subtract({ days: JOURNAL_DAYS - index }));
