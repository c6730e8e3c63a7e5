import type { RichText } from "@model/document/rich-text";
import { applyTextChange } from "@model/operations/text/text-change";
import { transformTextChanges } from "@model/operations/text/transform-text";
import { expect, test } from "vitest";
import { type TermOptions, termFinder } from "./matching";
import { inCaseOf, replacementChange } from "./replacing";

const find = (content: RichText, options: TermOptions) =>
  termFinder(options)({ kind: ":action", content })?.content;
const whole = { "whole-word?": true };

test.each<[string, string, Partial<TermOptions>, number[] | undefined]>([
  ["cat", "Cat cat CAT", {}, [0, 4, 8]],
  ["cat", "Cat cat CAT", { "match-case?": true }, [4]],
  ["aa", "aaaa", {}, [0, 2]],
  ["cat", "İİ cat", {}, [3]],
  ["cat", "cat catalog bobcat cat.", whole, [0, 19]],
  ["кот", "кот котик", whole, [0]],
  ["caf", "café", whole, undefined],
  ["INT.", "INT. PRINT.", whole, [0]],
  ["a.*", "axb a.*", {}, [4]],
  ["\\(-", "a\\(-", {}, [1]],
  ["", "cat", {}, undefined],
  ["cat", "cat", { "skip-elements": [":action"] }, undefined],
])("%j in %j with %j", (term, t, options, offsets) => {
  expect(find({ t }, { ...options, term })).toEqual(offsets);
});

test("the letter that holds a footnote's place is not found", () => {
  expect(find({ t: "a* b*", ms: [{ start: 1, end: 2, marks: { footnote: "f" } }] }, { term: "*" })).toEqual([
    4,
  ]);
});

test.each([
  ["Cat", "Dog", "Dog"],
  ["CAT", "DOG", "DOG"],
  ["cat", "dOG", "dOG"],
  ["A", "DOG", "Dog"],
  ["1984", "dOG", "dOG"],
  ["2 cats", "dOG", "dOG"],
])("dOG in the place of %s", (found, one, many) => {
  expect([inCaseOf(found, "dOG", false), inCaseOf(found, "dOG", true)]).toEqual([one, many]);
});

test("a replacement keeps the marks that cover all it replaces, but no change marks", () => {
  const value: RichText = {
    t: "a cat",
    ms: [
      { start: 0, end: 3, marks: { link: "x", b: true, ins: true } },
      { start: 3, end: 5, marks: { link: "x", ins: true } },
    ],
  };
  expect(applyTextChange(value, replacementChange(value, 2, 5, "$&")).ms?.at(-1)).toEqual({
    start: 2,
    end: 4,
    marks: { link: "x" },
  });
});

test.each([
  ["before", 2, "a x-dog!"],
  ["behind", 5, "a dogx-!"],
])("what a co-writer types %s the replaced word stays there", (_, p, t) => {
  const value = { t: "a cat!" };
  const replacing = replacementChange(value, 2, 5, "dog");
  const [, typing] = transformTextChanges(replacing, [{ p, i: "x-" }]);
  expect(applyTextChange(value, [...replacing, ...typing]).t).toBe(t);
});
