import { expect, test } from "vitest";
import { linesOfPageCount, pageCountOfLines, pageEighthsLabel } from "./page-eighths";

test.each([
  [0, {}, undefined],
  [7, {}, " ⅛"],
  [8, { "ascii?": true }, " 1/4"],
  [48, {}, "1"],
  [54, {}, "1"],
  [108, { "postfix?": true }, "2 pages"],
  [20, { "page-start": 10 }, "10 ⅜"],
  [20, { "postfix?": true }, " ⅜ of a page"],
  [24, { "postfix?": true }, " ½ a page"],
  [50, { "postfix?": true }, "1 page"],
  [124, { "postfix?": true }, "2 ⅜ pages"],
])("%i lines with %j read %j", (lines, options, label) => {
  expect(pageEighthsLabel(lines, options)).toBe(label);
});

test("a typed length reads as it was typed", () => {
  for (let eighths = 1; eighths <= 24; eighths++)
    expect(pageCountOfLines(linesOfPageCount(eighths / 8))).toBe(eighths / 8);
});
