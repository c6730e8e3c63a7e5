import type { Keyword } from "@model/data";
import { retextKeepMarksOps, textDiffOps } from "@model/diff/text-diff";
import type { RichText } from "@model/document/rich-text";
import { applyTextChange, replacementOf } from "@model/operations/text/text-change";
import { transformTextOps } from "@model/operations/text/transform-text";
import type { TextChange } from "@model/operations/types";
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
  ["jose", "José JOSÉ", {}, [0, 5]],
  ["josé", "Jose José", {}, [5]],
  ["احمد", "أحمد احمد", {}, [0, 5]],
  ["ilkay", "İlkay İLKAY", {}, [0, 6]],
  ["İLK", "ilk", {}, [0]],
  ["ışık", "IŞIK", {}, [0]],
  ["viet", "Việt", { "match-case?": true }, undefined],
  ["Viet", "Việt", whole, [0]],
  ["cat", "cat catalog bobcat cat.", whole, [0, 19]],
  ["кот", "кот котик", whole, [0]],
  ["caf", "café", whole, undefined],
  ["INT.", "INT. PRINT.", whole, [0]],
  ["a.*", "axb a.*", {}, [4]],
  ["\\(-", "a\\(-", {}, [1]],
  ["", "cat", {}, undefined],
  ["cat", "cat", { "skip-elements": [":action"] }, undefined],
  ["\"don't", "“Don’t", {}, [0]],
  ["don't", "don’t don't Don't", { "match-case?": true }, [0, 6]],
  ["quoi ?", "Quoi\u00a0?", {}, [0]],
  ["jean-luc", "Jean\u2011Luc", {}, [0]],
])("%j in %j with %j", (term, t, options, offsets) => {
  expect(find({ t }, { ...options, term })).toEqual(offsets);
});

test("a dual dialogue is left out like the names and lines that it holds", () => {
  const text = { t: "cat" };
  const dual = { kind: ":dual", character: text, content: text, "right-character": text } as const;
  const found = (skipped: Keyword) => termFinder({ term: "cat", "skip-elements": [skipped] })(dual);
  expect(found(":character")).toEqual({ content: [0] });
  expect(found(":dialogue")).toEqual({ character: [0], "right-character": [0] });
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
  expect([false, true].map((isMany) => inCaseOf(found, found, "dOG", isMany))).toEqual([one, many]);
});

test.each([
  ["Zoë", "ZOË", "MARY ANN", "Mary Ann"],
  ["Zoë", "ZOË", "DR. SMITH", "Dr. Smith"],
  ["Zoë", "ZOË", "ANNA DE LUCA", "Anna De Luca"],
  ["Mary Ann", "MARY ANN", "ELLA", "Ella"],
  ["O'Brien", "O'BRIEN", "MARY ANN", "Mary Ann"],
  ["MARY ANN", "MARY ANN", "ELLA", "ELLA"],
  ["MARY ANN", "MARY ANN", "Ella", "ELLA"],
  ["Mary Ann", "Mary Ann", "the cook", "the cook"],
])("%s, sought as %s, is replaced by %s as %s", (found, sought, typed, replaced) => {
  expect([false, true].map((isMany) => inCaseOf(found, sought, typed, isMany, "en"))).toEqual([
    replaced,
    replaced,
  ]);
});

test("a Turkish name has its own capitals in the place of one in capitals", () => {
  expect(inCaseOf("ALİ", "ali", "ışıl ipek", true, "tr")).toBe("IŞIL İPEK");
});

test.each([
  ["Zoë", "Mary Ann", "Mary Ann"],
  ["Zoë", "McKay", "McKay"],
  ["ZOË", "MARY", "Mary"],
  ["zoë", "mary", "Mary"],
  ["Police", "FBI", "FBI"],
  ["paris", "the Hague", "The Hague"],
])("who seeks %s and types %s gets %s for a word with one capital", (sought, typed, replaced) => {
  expect(inCaseOf(sought[0]!.toUpperCase() + sought.slice(1).toLowerCase(), sought, typed, true)).toBe(
    replaced,
  );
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

test("words that stay in a replacement keep their tag and their comment", () => {
  const marks = { "production-tagging": "gun", comment: "c" };
  const value: RichText = { t: "Take the gun.", ms: [{ start: 9, end: 12, marks }] };
  const replaced = applyTextChange(value, replacementChange(value, 5, 12, "her old gun"));
  expect(replaced).toEqual({ t: "Take her old gun.", ms: [{ start: 13, end: 16, marks }] });
});

const cat = { t: "a cat!" };
const dog = { t: "a dog!" };

test.each<[string, TextChange]>([
  ["found and replaced", replacementChange(cat, 2, 5, "dog")],
  ["put in its place by undoing or renaming", replacementOf(cat, dog)],
  ["taken from another version", textDiffOps(cat, dog)!],
  ["reworded", retextKeepMarksOps(cat, dog.t)],
])("what a co-writer types beside a word that is %s stays where it was", (_, replacing) => {
  const typed = [2, 5].map((p) => {
    const [, typing] = transformTextOps(replacing, [{ p, i: "x-" }]);
    return applyTextChange(cat, [...replacing, ...typing]).t;
  });
  expect(typed).toEqual(["a x-dog!", "a dogx-!"]);
});
