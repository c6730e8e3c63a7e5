import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { expect, test } from "vitest";
import "./element-events";

test.each([
  ["the first to the last", {}, ["a", "b", "c", undefined, "a"]],
  ["the last to the first", { "prev?": true }, ["c", "b", "a", undefined, "c"]],
  ["one that is named, then off again", { number: 1 }, ["b", undefined, "b"]],
  ["one that doesn't exist", { number: 5 }, [undefined]],
])("the filter goes through the storylines: %s", (_, how, expected) => {
  const document = { outline: { plots: ["a", "b", "c"] } };
  const window = testSystem({ state: { document, edit: {} } as unknown as State });
  const shown = expected.map(() => {
    window.dispatch(event(":outline/filter-plot", how));
    return window.state.edit?.cards?.["filter-id"] ?? undefined;
  });
  expect(shown).toEqual(expected);
});
