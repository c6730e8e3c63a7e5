import { clockText } from "@model/document/dates";
import { expect, test } from "vitest";
import { convertInput } from "./inputs";
import { selectionAfter } from "./use-shown-text";

test.each([
  ["time", "08:30", 510],
  ["time", "8:05", 485],
  ["time", "", undefined],
  ["time", "half past", undefined],
  ["number", "0", 0],
  ["number", "2,5", 2.5],
  ["number", "", undefined],
  ["number", "x", undefined],
  ["text", " kept ", " kept "],
  ["text", "", ""],
])("a field of type %s that holds %j stands for %j", (type, text, value) => {
  expect(convertInput(type, text)).toBe(value);
});

test.each([
  [0, "00:00"],
  [75, "01:15"],
  [1439, "23:59"],
])("%i minutes are written %s", (minutes, text) => {
  expect(clockText(minutes)).toBe(text);
});

// "^" is the caret, two of them a selection.
test.each([
  ["behind it", "A ^house.", "A ^house. Rain."],
  ["before it", "A ^house.", "Now: a ^house."],
  ["on both sides of it", "A ho^use.", "Now: A ho^use. Rain."],
  ["on both sides of a selection", "A ^house^.", "Now: A ^house^. Rain."],
  ["another name in a field that is selected whole", "^Done^", "^Shot twice^"],
])("a caret stays at its letters when a co-writer writes %s", (_, marked, wanted) => {
  const selected = (text: string) => {
    const start = text.indexOf("^");
    return [start, Math.max(start, text.replace("^", "").indexOf("^"))] as const;
  };
  const [before, after] = [marked, wanted].map((text) => text.replaceAll("^", ""));
  expect(selectionAfter(before!, after!, selected(marked))).toEqual(selected(wanted));
});
