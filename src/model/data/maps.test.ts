import { expect, test } from "vitest";
import {
  dict,
  entries,
  equal,
  getIn,
  hashValue,
  lookup,
  put,
  remove,
  removeIn,
  setIn,
  setOf,
  updateIn,
} from ".";

test("vectors, sets and maps are keys by value", () => {
  const map = dict<readonly unknown[], string>([[[":document", "p1"], "a"]]);
  expect(lookup(map, [":document", "p1"])).toBe("a");
  expect(lookup(put(map, [":document", "p1"], "b"), [":document", "p1"])).toBe("b");
  expect(setOf([[1, 2]]).has([1, 2])).toBe(true);
});

test("a dictionary of keywords equals the record that it is decoded to", () => {
  const map = dict([[":scene", 1] as const, [":action", 2] as const]);
  const record = { action: 2, scene: 1, missing: undefined };
  expect(equal(map, record) && equal(record, map)).toBe(true);
  expect(hashValue(map)).toBe(hashValue(record));
  expect(lookup(record as never as typeof map, ":scene")).toBe(1);
});

test("paths make what is missing in the form that their segments ask for", () => {
  const state = setIn({}, [":document", ":paragraphs", "p1", ":kind"], ":scene");
  expect(getIn(state, [":document", ":paragraphs", "p1"])).toEqual({ kind: ":scene" });
  expect(getIn(state, [":document", ":paragraphs", "p1", ":kind", ":deeper"])).toBeUndefined();
  const removed = removeIn(state, [":document", ":paragraphs", "p1", ":kind"]);
  expect(getIn(removed, [":document", ":paragraphs", "p1"])).toEqual({});
});

test("a change that changes nothing returns the same value", () => {
  const state = setIn({}, [":document", ":paragraphs", "p1", ":kind"], ":scene");
  expect(setIn(state, [":document", ":paragraphs", "p1", ":kind"], ":scene")).toBe(state);
  expect(updateIn(state, [":document", ":title"], (title) => title)).toBe(state);
  expect(removeIn(state, [":document", ":paragraphs", "p2", ":kind"])).toBe(state);
});

test("a record takes a key that is no keyword by becoming a dictionary", () => {
  const map = put({} as never as ReturnType<typeof dict<string, number>>, "p1", 1);
  expect([...entries(put(map, ":all", 2))]).toEqual(
    expect.arrayContaining([
      ["p1", 1],
      [":all", 2],
    ]),
  );
  expect([...entries(remove(map, "p1"))]).toEqual([]);
});
