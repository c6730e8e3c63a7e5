/*
 * Checks the number helpers at their edges: halves on both sides of zero, NaN, infinity and
 * missing input.
 */
import { expect, test } from "vitest";
import { clampOrNil, maxOfPresent, parseNumber, safeRound } from "./numbers";

// `toBe` tells -0 from 0, so the row for -0.2 needs the `+ 0` at the end of `safeRound`.
test.each([
  [2.5, 3],
  [-2.5, -2],
  [-0.2, 0],
  [Number.NaN, 0],
  [Number.POSITIVE_INFINITY, Number.MAX_SAFE_INTEGER],
])("%d is rounded to %d", (value, rounded) => expect(safeRound(value)).toBe(rounded));

test("what is missing", () => {
  expect([maxOfPresent(null, undefined), maxOfPresent(null, -1)]).toEqual([undefined, 0]);
  expect([clampOrNil(0, null, 5), clampOrNil(0, 9, 5)]).toEqual([undefined, 5]);
  expect(["2.5 cm", "cm", null].map(parseNumber)).toEqual([2.5, undefined, undefined]);
});
