// On which days an account has written.

import { CalendarDate } from "@internationalized/date";
import { type Dict, dict, getIn, type Path } from "@model/data";
import { changesText } from "@model/journal/changes-text";
import { type JournalEntry, journalDays } from "@model/journal/journal";
import type { DocumentOperation } from "@model/operations/types";
import { forgetWith } from "@service/accounts/forgetting";
import { serveAction, serveQuery } from "@service/requests/registry";
import { fieldsOf, requiredText } from "@service/requests/request-checks";
import { recordKind, type Store } from "@service/storage/store";

/** It is there for active days only. */
type WritingDay = {
  readonly "account-id": string;
  /** As "2027-01-31". */
  readonly date: string;
  /** Kept, so that nobody has to count back through years. */
  readonly streak: number;
};

/** It is there once the account has written at all. */
type Journal = { readonly "account-id": string };

declare module "@service/storage/store" {
  interface Records {
    ":writing-days": WritingDay;
    ":journals": Journal;
  }
}

for (const kind of [":writing-days", ":journals"] as const) {
  recordKind(kind, ["account-id"]);
  forgetWith(":accounts", kind, "account-id");
}

const LONGEST_OFFSET = 24 * 60;

/** UTC minus the account's local time, in minutes. */
export function offsetOf(store: Store, accountId: string): number {
  const offset = getIn(store.get(":accounts", accountId)?.settings, [":schedule", ":tz-offset"]);
  return typeof offset === "number" && Math.abs(offset) <= LONGEST_OFFSET ? offset : 0;
}

/** The account's own day. */
export function todayOf(store: Store, accountId: string): CalendarDate {
  const local = new Date(Date.now() - offsetOf(store, accountId) * 60_000);
  return new CalendarDate(local.getUTCFullYear(), local.getUTCMonth() + 1, local.getUTCDate());
}

const MORNING_HOUR = 7;

/** Whether the account's night is over, after which mails about the day before go out. */
export const isMorning = (store: Store, accountId: string): boolean =>
  new Date(Date.now() - offsetOf(store, accountId) * 60_000).getUTCHours() >= MORNING_HOUR;

const dayId = (accountId: string, day: CalendarDate): string => `${accountId} ${day.toString()}`;

const streakBefore = (store: Store, accountId: string, day: CalendarDate): number =>
  store.get(":writing-days", dayId(accountId, day.subtract({ days: 1 })))?.streak ?? 0;

function noteDay(store: Store, accountId: string, written: CalendarDate): void {
  if (store.get(":writing-days", dayId(accountId, written))) return;
  const owner = { "account-id": accountId };
  store.put(":journals", accountId, owner);
  let streak = streakBefore(store, accountId, written);
  let day = written;
  // The days after one that was written without a line may be there already.
  do {
    streak += 1;
    store.put(":writing-days", dayId(accountId, day), { ...owner, date: day.toString(), streak });
    day = day.add({ days: 1 });
  } while (store.get(":writing-days", dayId(accountId, day)));
}

/** Call it with what a writer's own window has sent. Only the first words of a day write to the disk. */
export function noteWriting(store: Store, accountId: string, operations: readonly DocumentOperation[]): void {
  if (operations.some(changesText)) noteDay(store, accountId, todayOf(store, accountId));
}

serveAction(":journal/note-day", ({ store, account }, params) => {
  const date = requiredText(fieldsOf(params), "date", 10);
  const today = todayOf(store, account.id);
  const day = [...journalDays(today), today].find((each) => each.toString() === date);
  if (!day) return {};
  store.transaction(() => noteDay(store, account.id, day));
  return { updates: dict([journalEntry(store, account.id)]) };
});

function entriesOf(store: Store, accountId: string): Dict<string, JournalEntry> {
  if (!store.get(":journals", accountId)) return dict();
  const days = journalDays(todayOf(store, accountId));
  let streak = streakBefore(store, accountId, days[0]!);
  return dict(
    days.map((date) => {
      const isActive = store.get(":writing-days", dayId(accountId, date)) !== undefined;
      streak = isActive ? streak + 1 : 0;
      const { year, month, day } = date;
      return [date.toString(), { "for-date": { year, month, day }, streak, day: { "active?": isActive } }];
    }),
  );
}

export const journalEntry = (store: Store, accountId: string): readonly [Path, unknown] => [
  [":desk/journal-entries"],
  { "by-date": entriesOf(store, accountId) },
];

serveQuery(":desk/journal-entries", ({ store, account }) => dict([journalEntry(store, account.id)]));
