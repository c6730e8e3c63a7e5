import { expect, test } from "vitest";
import { sectionDimensions, templateParts } from "./headers-footers";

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
