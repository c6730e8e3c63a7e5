import { dictById, setOf } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { applyPathOperations } from "@model/operations/applying/path-operations";
import { expect, test } from "vitest";
import {
  isMergeView,
  isOutboxEmpty,
  nextSceneId,
  pathContains,
  previousSceneId,
  recordCueHistory,
  textSelectionRange,
} from "./accessors";
import type { State } from "./state";

const id = (text: string) => text as ParagraphId;
// Only the places that an accessor reads; the features' full types don't matter here.
const stateOf = (state: object) => state as unknown as State;

test("the outbox is empty without an envelope and without lists", () => {
  expect(isOutboxEmpty(stateOf({}))).toBe(true);
  expect(isOutboxEmpty(stateOf({ outbox: { "in-flight": null, buffer: [] } }))).toBe(true);
  expect(isOutboxEmpty(stateOf({ outbox: { buffer: [[]] } }))).toBe(false);
  expect(isOutboxEmpty(stateOf({ outbox: { "in-flight": { "envelope-id": "e" } } }))).toBe(false);
});

test("the merge view gives way to its preview", () => {
  const merging = { topic: [":merge", "d"] };
  expect(isMergeView(stateOf(merging))).toBe(true);
  expect(isMergeView(stateOf({ ...merging, edit: { merge: { preview: { "active?": true } } } }))).toBe(false);
});

test("scenes before and after one", () => {
  const paragraphs = ["s1:scene", "a1:action", "s2:scene"].map((text) => {
    const [name, kind] = text.split(":") as [string, string];
    return { id: id(name), kind: `:${kind}` };
  });
  const document = { paragraphs: dictById(paragraphs), "paragraph-order": paragraphs.map((each) => each.id) };
  const state = stateOf({ document });
  expect([previousSceneId(state, id("s2")), nextSceneId(state, id("s1"))]).toEqual(["s1", "s2"]);
  expect([previousSceneId(state, id("s1")), previousSceneId(state, id("a1"))]).toEqual([undefined, "s2"]);
});

test("a selection counts from its second character on, and when it stands", () => {
  const range = (tfm: object, selection = {}) =>
    textSelectionRange(stateOf({ edit: { tfm: { "paragraph-id": "p", ...tfm }, selection } }), id("p"));
  expect(range({ offset: 2, length: 3 })).toEqual({ "offset-start": 2, "offset-end": 5 });
  expect(range({ offset: 0, length: 3 })).toBeUndefined();
  expect(range({ offset: 2, length: 3 }, { "selecting?": true })).toBeUndefined();
});

test("two speakers alternate", () => {
  const cue = (state: State, name: string) =>
    applyPathOperations(state, recordCueHistory(state, { id: id(name) }) ?? []);
  const state = ["anna", "ben", "ben"].reduce(cue, stateOf({}));
  expect(state).toEqual({ edit: { analysis: { "recent-cues": { last: "ben", butlast: "anna" } } } });
});

test("a path's set or vector holds a value", () => {
  const state = stateOf({ a: setOf([["x", 1]]), b: [["x", 1]] });
  expect([[":a"], [":b"], [":c"]].map((path) => pathContains(state, ["x", 1], path))).toEqual([
    true,
    true,
    false,
  ]);
});
