import { expect, test } from "vitest";
import { steppedIndex } from "./tracking";

test.each([
  ["from before the first", undefined, 0, 1],
  ["from the first", 0, 1, 2],
  ["from the last", 2, 0, 1],
  ["from where the second was taken back", 0.5, 1, 0],
  ["from where the first was taken back", -0.5, 0, 2],
])("next and previous change %s of three", (_, index, next, previous) => {
  expect([steppedIndex(index, 3, false), steppedIndex(index, 3, true)]).toEqual([next, previous]);
});
