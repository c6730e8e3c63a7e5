import { expect, test } from "vitest";
import { isOffsetOnFirstLine, isOffsetOnLastLine } from "./caret-lines";

test("the first and the last line, with the spaces at their ends", () => {
  const lines = ["a".repeat(39) + " ", "b".repeat(39) + " ", "c".repeat(20)];
  const paragraph = { lines, content: { t: lines.join("") } };
  expect([40, 41].map((offset) => isOffsetOnFirstLine(paragraph, offset))).toEqual([true, false]);
  expect([80, 79].map((offset) => isOffsetOnLastLine(paragraph, offset))).toEqual([true, false]);
  expect(isOffsetOnLastLine({ lines: ["one"] }, 0)).toBe(true);
});
