/*
 * Checks how progressOf rounds a fraction, starts again past the goal and treats negative or
 * undefined progress.
 */
import { expect, test } from "vitest";
import { progressOf } from "./Progress";

test.each([
  [0.999, 100, 100, false],
  [1.3, 130, 30, true],
  [2, 200, 0, true],
  [-0.2, -20, 0, false],
  [Number.NaN, 0, 0, false],
])("%d of the goal reads %d and draws %d", (fraction, percent, shown, isOver) => {
  expect(progressOf(fraction)).toEqual({ percent, shown, isOver });
});
