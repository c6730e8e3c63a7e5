/*
 * Checks which notes are visible, how many count as unseen and when an app is too old. The first
 * tests run on a small list with one note for each reason to be left out, so the expected numbers
 * can be counted by hand; a later one checks the order and times of the real entries.
 */
import type { State } from "@client/core/state/state";
import { expect, test } from "vitest";
import { releaseNotes } from "./entries";
import type { ReleaseNote } from "./release-note";
import { unseenReleaseNoteCount, visibleReleaseNotes } from "./release-notes";
import { needsUpdate } from "./WhatsNew";

/**
 * Day 0 is valid and means the day before day 1, earlier than every note below.
 */
const at = (day: number) => new Date(Date.UTC(2026, 0, day));
const note = (day: number, more: Partial<ReleaseNote> = {}): ReleaseNote => ({
  "released-on": at(day),
  ...more,
});

/**
 * Six notes, of which only the last two can ever count as unseen on `:mac`.
 */
const notes = [
  note(5, { "wip?": true }),
  note(4, { "exclude-platforms": [":mac"] }),
  note(4, { "not-featured?": true }),
  note(3, { "unpublished?": true }),
  note(2),
  note(1),
];

/**
 * Cast by way of `unknown`, so that a last look of a wrong type can be tried too.
 */
const account = (lastSeen: unknown, confirmed?: Date): State =>
  ({
    "env-info": { platform: ":mac" },
    "current-account": {
      id: "a",
      "confirmed-at": confirmed,
      settings: { "release-notes": { "last-seen": lastSeen } },
    },
  }) as unknown as State;

test("a note that is in work or not for this platform isn't shown", () => {
  expect(visibleReleaseNotes(account(null), notes)).toEqual(notes.slice(2));
  // With no platform known, `exclude-platforms` hides nothing; only the note in work is missing.
  expect(visibleReleaseNotes({}, notes)).toHaveLength(5);
});

// The comparison is strict: a look at the very time of note 2 gives 0, one millisecond earlier
// gives 1. The text "yesterday" is no Date, so the confirmation on day 0 counts and both notes are
// new.
test.each([
  ["the time of the last look doesn't count", at(2), undefined, 0],
  ["a moment before it does", new Date(+at(2) - 1), undefined, 1],
  ["the account's confirmation stands in for a last look", undefined, at(1), 1],
  ["what is no time is ignored", "yesterday", at(0), 2],
  ["without either nothing is new", undefined, undefined, 0],
])("%s", (_, lastSeen, confirmed, count) => {
  expect(unseenReleaseNoteCount(account(lastSeen, confirmed), notes)).toBe(count);
});

test("without an account there is no count", () => {
  expect(unseenReleaseNoteCount({}, notes)).toBeUndefined();
});

test("the entries stand in their order, and none is from the future", () => {
  const times = releaseNotes.map((each) => +each["released-on"]);
  expect(times).toEqual(times.toSorted((a, b) => b - a));
  expect(times[0]).toBeLessThan(Date.now());
});

// Parts compare as numbers, so 9 is less than 10; "2.9" equals "2.9.0", and "dev" is never too
// old.
test.each([
  ["2.9.0", "2.10.0", true],
  ["2.9.0", "2.9", false],
  ["2.9.0", undefined, false],
  ["dev", "3.0", false],
])("an app of version %s is too old for what needs %s: %s", (running, needed, isTooOld) => {
  expect(needsUpdate(true, running, needed)).toBe(isTooOld);
  expect(needsUpdate(false, running, needed)).toBe(false);
});
