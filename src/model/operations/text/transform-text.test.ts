import type { RichText } from "@model/document/rich-text";
import { expect, test } from "vitest";
import { randomOf } from "../random";
import { newSource, randomChange } from "../simulation/random-edits";
import type { TextChange, TextEdit } from "../types";
import { applyTextChange } from "./text-change";
import { splitTextChangeAt, type TransformOptions, transformTextOps } from "./transform-text";

function bothWays(
  value: RichText,
  base: TextChange,
  change: TextChange,
  options?: TransformOptions,
): readonly [RichText, RichText] {
  const [baseAfter, changeAfter] = transformTextOps(base, change, options);
  return [
    applyTextChange(value, [...base, ...changeAfter]),
    applyTextChange(value, [...change, ...baseAfter]),
  ];
}

test.each<[string, TextEdit, TextEdit, string]>([
  ["the later insert stands first at one place", { p: 2, i: "R" }, { p: 2, i: "L" }, "abLRcdefgh"],
  ["what is typed inside a deletion stays", { p: 2, d: "cdef" }, { p: 4, i: "X" }, "abXgh"],
  ["a deletion leaves what was typed inside", { p: 4, i: "X" }, { p: 2, d: "cdef" }, "abXgh"],
  ["an insert at the start of a deletion stays", { p: 2, d: "cdef" }, { p: 2, i: "X" }, "abXgh"],
  ["an insert at the end of a deletion stays", { p: 6, i: "X" }, { p: 2, d: "cdef" }, "abXgh"],
  ["deletions overlap", { p: 2, d: "cdef" }, { p: 4, d: "efgh" }, "ab"],
])("%s", (_, base, edit, t) => {
  expect(bothWays({ t: "abcdefgh" }, [base], [edit])).toEqual([{ t }, { t }]);
});

test("deletions that disagree about their text show that the documents differ", () => {
  expect(() => transformTextOps([{ p: 3, d: "de" }], [{ p: 3, d: "xx" }])).toThrow("wrong subdelete (A)");
});

test("the later mark change wins its keys where both mark, also a removal", () => {
  const [plain] = bothWays({ t: "a" }, [{ p: 0, l: 1, m: { b: true } }], [{ p: 0, l: 1, m: { b: null } }]);
  expect(plain).toEqual({ t: "a" });
});

test("a cut through a change moves with the text before it", () => {
  const change = [
    { p: 0, i: "xy" },
    { p: 4, d: "cd" },
  ];
  expect(splitTextChangeAt(change, 3)).toMatchObject({
    before: [
      { p: 0, i: "xy" },
      { p: 4, d: "c" },
    ],
    after: [{ p: 0, d: "d" }],
  });
});

test("random changes end in the same text and marks, whichever comes first", { timeout: 120_000 }, () => {
  for (let seed = 0; seed < 3000; seed++) {
    const [random, source] = [randomOf(seed), newSource()];
    const changeOf = (value: RichText): TextChange => {
      const first = randomChange(random, value, source);
      return [...first, ...randomChange(random, applyTextChange(value, first), source)];
    };
    const plain = { t: source.newLetters(6) };
    const value = applyTextChange(plain, changeOf(plain));
    const [first, second] = [changeOf(value), changeOf(value)];
    for (const options of [{}, { "undoes?": true }]) {
      const [one, other] = bothWays(value, first, second, options);
      expect(one, `seed ${seed}`).toEqual(other);
    }
  }
});
