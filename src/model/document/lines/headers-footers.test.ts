import { expect, test } from "vitest";
import { placeSections, sectionDimensions, templateParts } from "./headers-footers";

test.each([
  ["p. {{ pg }}", ["p. ", "<23.>"]],
  ["{{{ pg }}", ["{", "<23.>"]],
  ["a { b", ["a ", "{", " b"]],
  ["{{pg}}{{ script.title }}", ["{{pg}}", "<[[Title]]>"]],
  ["{{ p\ng }}", ["{{", " p\ng }}"]],
])("the pieces of %j", (template, expected) => {
  expect(
    templateParts(template).map((part) => (typeof part === "string" ? part : `<${part.placeholder}>`)),
  ).toEqual(expected);
});

test("the sides are equally wide while that fits", () => {
  expect(sectionDimensions(60, "Ann", "", "{{ pg }}")).toEqual([8, 0, 8]);
  expect(sectionDimensions(20, "Ann", "Draft", "{{ pg }}")).toEqual([3, 5, 8]);
});

test.each([
  ["the centre stays in the middle", ["Ann", "Draft", "12."], ["0 Ann", "7.5 Draft", "17 12."]],
  ["a long side pushes it away", ["The long night", "X", "2."], ["0 The long night", "15.5 X", "18 2."]],
  [
    "a longer one wraps beside the others",
    ["The very long night", "Draft", "2."],
    ["0 The very|long night", "12 Draft", "18 2."],
  ],
  ["wide letters have the room that they take", ["红色的天空", "", "2."], ["0 红色的天空", "10 ", "11 2."]],
])("sections of a line: %s", (_, [left = "", center = "", right = ""], expected) => {
  const placed = placeSections(20, left, center, right);
  expect(placed.map(({ at, lines }) => `${at} ${lines.join("|")}`)).toEqual(expected);
});
