import { setOf } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { applyPathOperations } from "@model/operations/path-operations";
import { expect, test } from "vitest";
import { isMergeView, isOutboxEmpty, pathContains, recordCueHistory } from "./accessors";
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
