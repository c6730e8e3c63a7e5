/*
 * Checks how dictionaries and plain records stand in for each other: keys compared by value, equal
 * hashes for both forms, and changes along paths. The path functions are held to two rules: a
 * change without effect returns the very same object, and many changes in one call end as they
 * would one by one.
 */
import { randomOf } from "@model/operations/random";
import { expect, test } from "vitest";
import {
  changeAll,
  dict,
  entries,
  equal,
  getIn,
  hashValue,
  lookup,
  type PathSegment,
  print,
  put,
  remove,
  removeIn,
  setIn,
  setOf,
  updateIn,
} from ".";

test("vectors, sets and maps are keys by value", () => {
  const map = dict<readonly unknown[], string>([[[":document", "p1"], "a"]]);
  // The key is a new array with equal contents, so a lookup by identity would miss it.
  expect(lookup(map, [":document", "p1"])).toBe("a");
  expect(lookup(put(map, [":document", "p1"], "b"), [":document", "p1"])).toBe("b");
  expect(setOf([[1, 2]]).has([1, 2])).toBe(true);
});

test("a dictionary of keywords equals the record that it is decoded to", () => {
  const map = dict([[":scene", 1] as const, [":action", 2] as const]);
  // The names stand without colons and in another order, and a field that is undefined counts as
  // absent.
  const record = { action: 2, scene: 1, missing: undefined };
  expect(equal(map, record) && equal(record, map)).toBe(true);
  expect(hashValue(map)).toBe(hashValue(record));
  expect(lookup(record as never as typeof map, ":scene")).toBe(1);
});

test("paths make what is missing in the form that their segments ask for", () => {
  const state = setIn({}, [":document", ":paragraphs", "p1", ":kind"], ":scene");
  expect(getIn(state, [":document", ":paragraphs", "p1"])).toEqual({ kind: ":scene" });
  // The path goes on below a text, which gives undefined instead of throwing.
  expect(getIn(state, [":document", ":paragraphs", "p1", ":kind", ":deeper"])).toBeUndefined();
  const removed = removeIn(state, [":document", ":paragraphs", "p1", ":kind"]);
  // Removing the last key leaves an empty record in place; the levels above it aren't cleared
  // away.
  expect(getIn(removed, [":document", ":paragraphs", "p1"])).toEqual({});
});

test("a change that changes nothing returns the same value", () => {
  const state = setIn({}, [":document", ":paragraphs", "p1", ":kind"], ":scene");
  // `toBe` asks for the same object, not an equal one, so that callers can tell by identity that
  // nothing changed.
  expect(setIn(state, [":document", ":paragraphs", "p1", ":kind"], ":scene")).toBe(state);
  expect(updateIn(state, [":document", ":title"], (title) => title)).toBe(state);
  expect(removeIn(state, [":document", ":paragraphs", "p2", ":kind"])).toBe(state);
});

test("many changes at once give what they give one after the other", () => {
  const { pick, below } = randomOf(7);
  for (let round = 0; round < 500; round++) {
    const changes = Array.from({ length: 12 }, () => {
      // Paths of different lengths from few segments often overlap, so one change may replace or
      // remove what another has set. "Aa" and "BB" collide in a text hash that multiplies by 31:
      // 65 * 31 + 97 and 66 * 31 + 66 are both 2112.
      const path = Array.from({ length: 1 + below(3) }, () =>
        pick<PathSegment>([":a", ":b", "Aa", "BB", ["d"], 0]),
      );
      return [path, pick<unknown>([1, null, { a: { b: 2 } }, dict([["Aa", 3]])])] as const;
    });
    const start = { a: { b: 2 }, b: dict([["Aa", { a: 1 }]]) };
    // Null stands for a removal here, so this reference never sets null as a value.
    const one = ([path, value]: (typeof changes)[number], state: unknown) =>
      value === null ? removeIn(state, path) : setIn(state, path, value);
    let expected: unknown = start;
    for (const change of changes) expected = one(change, expected);
    expect(print(changeAll(start, changes)), print(changes)).toBe(print(expected));
  }
});

test("a record takes a key that is no keyword by becoming a dictionary", () => {
  // "p1" has no colon, so it can't be a field of the record, and `put` returns a dictionary
  // instead.
  const map = put({} as never as ReturnType<typeof dict<string, number>>, "p1", 1);
  expect([...entries(put(map, ":all", 2))]).toEqual(
    expect.arrayContaining([
      ["p1", 1],
      [":all", 2],
    ]),
  );
  // The `put` above returned a new map, so "p1" is still the only key of this one.
  expect([...entries(remove(map, "p1"))]).toEqual([]);
});
