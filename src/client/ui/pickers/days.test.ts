import { CalendarDate } from "@internationalized/date";
import { expect, test } from "vitest";
import { type DaySelection, dayOfMoment, selectionAfter } from "./days";

const day = (number: number) => new CalendarDate(2031, 3, number);

test.each([
  ["single", [4, 9], day(9)],
  ["single", [4, 4], null],
  ["multiple", [4, 9, 4], [day(9)]],
  ["range", [9, 4], { from: day(4), to: day(9) }],
  ["range", [4, 9, 6], { from: day(6) }],
] as const)("%s: picking %j", (mode, picks, selected) => {
  expect(picks.reduce<DaySelection>((before, pick) => selectionAfter(mode, before, day(pick)), null)).toEqual(
    selected,
  );
});

test.each([
  [480, 4],
  [0, 5],
  [-780, 5],
])("a moment's day is that of the zone %d minutes behind", (minutes, number) => {
  expect(dayOfMoment(new Date("2031-03-05T02:00:00Z"), minutes)).toEqual(day(number));
});
