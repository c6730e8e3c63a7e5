import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { streakOf } from "@features/desk/dashboard/streak";
import { type Dict, dict, isEmptyMap } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { JournalEntry } from "@model/journal/journal";
import type { DocumentOperation } from "@model/operations/types";
import "@service/accounts/records";
import { openStore } from "@service/storage/store";
import { signedUp, testService } from "@service/test-client";
import { afterAll, afterEach, expect, test, vi } from "vitest";
import { journalEntry, noteWriting } from "./journal";

const folder = mkdtempSync(join(tmpdir(), "journal-"));
const store = openStore(folder);
afterAll(() => {
  store.close();
  rmSync(folder, { recursive: true });
});
afterEach(() => vi.useRealTimers());

const typing: DocumentOperation = [":change-content", { "paragraph-id": "p", change: [{ p: 0, i: "a" }] }];
const NOON = Date.parse("2027-03-10T12:00Z");
let accounts = 0;

function writer(offset = 0) {
  const id = `account-${++accounts}`;
  const settings = { schedule: { "tz-offset": offset } };
  const fields = { email: id, "inserted-at": new Date(), "set-up?": true, "has-password?": true, info: {} };
  store.put(":accounts", id, { ...fields, id, settings });
  return {
    sends(at: number, operation = typing) {
      vi.setSystemTime(at);
      noteWriting(store, id, [operation]);
    },
    sees(at = NOON) {
      vi.setSystemTime(at);
      const byDate = (journalEntry(store, id)[1] as { "by-date": Dict<string, JournalEntry> })["by-date"];
      return isEmptyMap(byDate) ? undefined : streakOf(byDate);
    },
  };
}

const signs = { idle: ".", missed: "x", active: "o" };
const lastDays = (count: number) => Array.from({ length: count }, (_, index) => count - index);

test.each([
  ["the last three days and today", [3, 2, 1, 0], `${".".repeat(27)}(ooo) 3`],
  ["two days long ago", [20, 15], `${".".repeat(10)}oxxxxo${".".repeat(14)}() 0`],
  ["forty days", lastDays(40), `(${"o".repeat(30)}) 40`],
])("the calendar of somebody who wrote on %s", (_, daysAgo, expected) => {
  const { sends, sees } = writer();
  for (const days of daysAgo) sends(NOON - days * 86_400_000);
  const { earlierDays, streakDays, length } = sees()!;
  const [earlier, run] = [earlierDays, streakDays].map((days) =>
    days.map(({ state }) => signs[state]).join(""),
  );
  expect(`${earlier}(${run}) ${length}`).toBe(expected);
});

test("a day ends at the writer's own midnight", () => {
  const { sends, sees } = writer(-9 * 60);
  sends(Date.parse("2027-03-08T23:30+09:00"));
  sends(Date.parse("2027-03-09T00:30+09:00"));
  expect(sees(Date.parse("2027-03-10T00:10+09:00"))?.length).toBe(2);
});

const line = newParagraph(":action", { content: { t: "Words" } });

test.each<[string, DocumentOperation]>([
  ["formatting", [":change-content", { "paragraph-id": "p", change: [{ p: 0, l: 1, m: { b: true } }] }]],
  ["another element", [":set-fields", { "paragraph-id": "p", to: dict([[":kind", ":scene"]]) }]],
  ["an empty paragraph", [":insert-paragraphs-after", { paragraphs: [newParagraph(":action")] }]],
  ["a template's text", [":insert-paragraphs-after", { paragraphs: [line], "imported?": true }]],
])("%s is no writing", (_, operation) => {
  const { sends, sees } = writer();
  sends(NOON - 86_400_000, operation);
  expect(sees()).toBeUndefined();
});

test("a day that was written without a line joins the days around it, up to a month later", async () => {
  const service = await testService();
  const ada = await signedUp(service, "Ada");
  const note = (daysAgo: number) => {
    const date = new Date(Date.now() - daysAgo * 86_400_000).toISOString().slice(0, 10);
    return ada.mutate(":journal/note-day", { date });
  };
  for (const daysAgo of [40, 31, -1, 1, 3, 2, 2]) await note(daysAgo);
  const { "by-date": byDate } = await ada.ask([":desk/journal-entries"]);
  const { length, activeCount } = streakOf(byDate as Dict<string, JournalEntry>);
  expect([length, activeCount]).toEqual([3, 3]);
  await service.close();
});
