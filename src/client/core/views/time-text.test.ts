/*
 * Checks how clock times, durations, dates and distances in time are worded, in documents and on
 * the screen. The screen functions share one language setting held by their module, so a test that
 * switches it puts English back when it finishes; otherwise later tests would get French.
 * Distances are measured against a clock that stands still.
 */
import { formatDateMdy, formatDateShort, formatMinutes12h } from "@model/document/dates";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import {
  formatDateMd,
  formatDuration,
  longDayText,
  minutesClockText,
  monthDayText,
  monthText,
  numericDayText,
  relativeTime,
  scalePeriod,
  shortDayText,
  tellTimesIn,
  timeAgo,
  weekdayAbbreviations,
  wholeYearsBetween,
} from "./time-text";

test.each([
  [0, "12:00 AM"],
  [720, "12:00 PM"],
  [779, "12:59 PM"],
  [780, "1:00 PM"],
  [1530, "1:30 AM"], // a night shoot that began the day before
])("%i minutes after midnight are %s", (minutes, text) => expect(formatMinutes12h(minutes)).toBe(text));

test.each([
  ["en", /^1:30\sAM$/],
  ["fr", /^0?1:30$/],
])("the same on the screen (%s)", (language, expected) => {
  tellTimesIn(language);
  onTestFinished(() => tellTimesIn("en"));
  // 1530 minutes are 25:30, which the Date constructor carries over to 1:30 on the next day. The
  // English pattern takes any white space before AM, as locale data may put a narrow no-break
  // space there.
  expect(minutesClockText(1530)).toMatch(expected);
});

test.each([
  [59, "0:59", "00:59"],
  [65, "1:05", "01:05"],
  [3599, "59:59", "59:59"],
  [3600, "1:00:00", "01:00:00"],
  [3725, "1:02:05", "01:02:05"],
])("a duration of %i is %s, padded %s", (value, plain, padded) => {
  expect(formatDuration(value)).toBe(plain);
  // Padding touches only the first group; later groups have two digits either way. 3599 gives 59
  // whole minutes and stays at two groups, 3600 gives 60 and opens a third.
  expect(formatDuration(value, { "pad?": true })).toBe(padded);
});

const date = { year: 2024, month: 1, day: 5 };

test("dates in documents", () => {
  expect([formatDateMdy, formatDateShort].map((format) => format(date))).toEqual([
    "01/05/2024",
    "Jan 05, 2024",
  ]);
});

test.each([
  [
    "en",
    ["01/5", "01/05/2024", "Jan 5", "Jan 05, 2024", "January 5, 2024", "January 2024"],
    "Mo Tu We Th Fr Sa Su",
  ],
  [
    "fr",
    ["05/01", "05/01/2024", "5 janv.", "05 janv. 2024", "5 janvier 2024", "Janvier 2024"],
    "Lu Ma Me Je Ve Sa Di",
  ],
])("dates on the screen (%s)", (language, expected, weekdays) => {
  tellTimesIn(language);
  onTestFinished(() => tellTimesIn("en"));
  const formats = [formatDateMd, numericDayText, monthDayText, shortDayText, longDayText, monthText];
  // English follows the region of the machine's locale, so these results need one that writes the
  // month first, such as the US.
  expect(formats.map((format) => format(date))).toEqual(expected);
  expect(weekdayAbbreviations().join(" ")).toBe(weekdays);
});

test.each([
  ["2020-02-29", "2021-02-28", 1],
  ["2020-02-29", "2021-02-27", 0],
  ["2020-03-01", "2021-02-28", 0],
  ["2019-02-28", "2020-02-29", 1],
  ["2000-06-15", "2024-06-15", 24],
])("from %s to %s are %i years", (start, end, years) => {
  // Without a zone the text is read as local time, which the local month and day getters then
  // match.
  const day = (text: string) => new Date(`${text}T12:00`);
  expect(wholeYearsBetween({ start: day(start), end: day(end) })).toBe(years);
});

test("a period scales what it has", () => {
  // A null is no number and passes through unscaled.
  expect(scalePeriod({ days: 2, hours: null }, 3)).toEqual({ days: 6, hours: null });
});

const now = new Date("2026-05-01T12:00:00Z").getTime();
const ago = (seconds: number) => new Date(now - seconds * 1000);
const DAY = 86_400;

// Registered at file level, so the clock is also fixed for the tests above.
beforeEach(() => void vi.useFakeTimers({ now }));
afterEach(() => void vi.useRealTimers());

// Counts are rounded down: 20 days are 2.86 weeks and give 2. 60 seconds still fall under the
// default threshold of 61.
test.each([
  [-5, undefined],
  [60, "just now"],
  [61, "1 minute ago"],
  [7200, "2 hours ago"],
  [13 * DAY, "13 days ago"],
  [20 * DAY, "2 weeks ago"],
  [400 * DAY, "1 year ago"],
])("%i seconds ago is %s", (seconds, text) => expect(timeAgo(ago(seconds))).toBe(text));

test("distances count in both directions", () => {
  expect(relativeTime(ago(-3 * 3600))).toBe("3 hours");
  // Dropping the 1 leaves the space that followed it.
  expect(relativeTime(ago(60 * 60), { "no-1": true })).toBe(" hour");
  expect(relativeTime(ago(5), { "just-now-caption": "now" })).toBe("now");
});
