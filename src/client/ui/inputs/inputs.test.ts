import { clockText } from "@model/document/dates";
import { expect, test } from "vitest";
import { convertInput } from "./inputs";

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
