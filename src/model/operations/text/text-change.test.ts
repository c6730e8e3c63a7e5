import { mergeMarkRanges, normaliseRichText, type RichText, splitRichText } from "@model/document/rich-text";
import { expect, test } from "vitest";
import { randomOf } from "../random";
import type { TextChange, TextEdit } from "../types";
import { applyTextChange, applyTextOp, deletionOf, exactMarkChange, invertTextChange } from "./text-change";

/** A text with marked ranges: `text("abc", "0-2 b")`. */
const text = (t: string, ...ranges: string[]): RichText =>
  normaliseRichText(
    t,
    ranges.map((range) => {
      const [, start, end, mark] = /^(\d+)-(\d+) (\w+)$/.exec(range)!;
      return { start: Number(start), end: Number(end), marks: { [mark!]: true } };
    }),
  );

test.each<[string, RichText, TextChange, RichText]>([
  [
    "an insert without marks parts a range",
    text("ab", "0-2 b"),
    [{ p: 1, i: "x" }],
    text("axb", "0-1 b", "2-3 b"),
  ],
  [
    "an insert with equal marks joins",
    text("ab", "0-2 b"),
    [{ p: 1, i: "x", m: { b: true } }],
    text("axb", "0-3 b"),
  ],
  [
    "taken away marks of an insert leave no trace",
    text("ab"),
    [{ p: 1, i: "x", m: { b: null } }],
    text("axb"),
  ],
  ["nothing inserted anywhere", text("ab"), [{ p: 99, i: "" }], text("ab")],
  [
    "a delete across ranges",
    text("abcdefgh", "0-4 b", "5-8 i"),
    [{ p: 2, d: "cdef" }],
    text("abgh", "0-2 b", "2-4 i"),
  ],
  ["the last mark goes with its character", text("abc", "1-2 b"), [{ p: 1, d: "b" }], text("ac")],
  ["positions count code units", text("😀a"), [{ p: 2, i: "x" }], text("😀xa")],
  [
    "marks over marks",
    text("abcd", "0-2 b"),
    [{ p: 1, l: 2, m: { b: null, i: true } }],
    text("abcd", "0-1 b", "1-3 i"),
  ],
  [
    "no marks clear all",
    text("abcd", "0-2 b", "2-4 i"),
    [{ p: 1, l: 2, m: {} }],
    text("abcd", "0-1 b", "3-4 i"),
  ],
])("%s", (_, before, change, after) => {
  expect(applyTextChange(before, change)).toEqual(after);
});

test("a change that doesn't fit its text fails and shows what stands there", () => {
  expect(() => applyTextChange(text("ab"), [{ p: 3, i: "x" }])).toThrow("Invalid insert");
  expect(() => applyTextChange(text("ab"), [{ p: 1, d: "bc" }])).toThrow(
    expect.objectContaining({ message: "Invalid delete", data: expect.objectContaining({ actual: "b" }) }),
  );
});

test("splitting keeps the marks of both sides", () => {
  expect(splitRichText(text("abc", "0-3 b"), 1)).toEqual([text("a", "0-1 b"), text("bc", "0-2 b")]);
  expect(splitRichText(text("abc", "0-3 b"), 0)).toEqual([{ t: "" }, text("abc", "0-3 b")]);
});

test("joining ranges by some of their marks", () => {
  const ranges = [
    { start: 0, end: 2, marks: { b: true, i: true } },
    { start: 2, end: 4, marks: { b: true } },
    { start: 4, end: 5, marks: { i: true } },
  ] as const;
  expect(mergeMarkRanges(ranges, { "keep-ms": ["b"] })).toEqual([{ start: 0, end: 4, marks: { b: true } }]);
  expect(mergeMarkRanges([])).toBeUndefined();
});

test("undoing a change restores the text with its marks", () => {
  const before = text("abcdef", "0-3 b", "2-5 i");
  const changes: TextChange[] = [
    deletionOf(before, 1, 5),
    exactMarkChange(before, { p: 1, l: 4, m: { u: true } }),
    [...deletionOf(before, 0), { p: 0, i: "new" }],
  ];
  for (const change of changes) {
    expect(applyTextChange(applyTextChange(before, change), invertTextChange(change))).toEqual(before);
  }
});

test("many edits of a long text do the same as one after the other", () => {
  for (let seed = 1; seed <= 10; seed++) {
    const { pick, below } = randomOf(seed);
    const marks = () => pick([undefined, { b: true }, { i: true }, { b: null }] as const);
    const before = applyTextChange({ t: "word ".repeat(3000) }, [{ p: 1000, l: 9000, m: { u: true } }]);
    let value = before;
    const change = Array.from({ length: 400 }, (): TextEdit => {
      const p = below(value.t.length + 1);
      const long = pick([3, 3, 3, 1500]);
      const m = marks();
      const edit = pick<TextEdit>([
        { p, i: "new".repeat(long), ...(m && { m }) },
        { p, d: value.t.slice(p, p + long) },
        { p, l: below(long), m: m ?? {} },
      ]);
      value = applyTextOp(value, edit);
      return edit;
    });
    expect([seed, applyTextChange(before, change)]).toEqual([seed, value]);
  }
});

test("a long text takes as many edits as somebody can type in a week", () => {
  const start = performance.now();
  const change = Array.from(
    { length: 40_000 },
    (_, k): TextEdit => (k % 2 ? { p: 5, d: "x" } : { p: 5, i: "x" }),
  );
  const value = { t: "word ".repeat(1_000_000) };
  expect(applyTextChange(value, change).t === value.t).toBe(true);
  // Edit by edit it takes minutes.
  expect(performance.now() - start).toBeLessThan(5000);
});
