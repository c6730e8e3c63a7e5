/*
 * Checks the list helpers on small inputs: neighbours and ranges in an order, placing by number,
 * and adding without repeats.
 */
import { expect, test } from "vitest";
import { conjDistinct, itemAfter, itemBefore, orderRange, placeByPosition } from "./lists";

const order = ["a", "b", "c", "d"];

test("neighbours in an order", () => {
  // An item that isn't in the order has the last one before it, but nothing after it.
  expect(["a", "c", "x"].map((item) => itemBefore(item, order))).toEqual([undefined, "b", "d"]);
  expect(["d", "b", "x"].map((item) => itemAfter(item, order))).toEqual([undefined, "c", undefined]);
});

test.each([
  ["b", "d", ["b", "c", "d"]],
  ["d", "b", ["b", "c", "d"]],
  ["b", "b", ["b"]],
  ["b", "x", undefined],
])("from %s to %s", (a, b, range) => expect(orderRange(order, a, b)).toEqual(range));

// In the first case 1 goes first, then 3 lets 3 - 1 - 1 = 1 waiting item in before it, so x
// precedes it and y is left for the end.
test.each([
  ["fills the places between", [3, 1], ["x", "y"], [1, "x", 3, "y"]],
  ["closes gaps that nothing fills", [5, 3], [], [3, 5]],
  ["keeps double numbers together", [1, 1], ["x"], [1, 1, "x"]],
  ["leaves out the number 0", [0, 1], [], [1]],
])("placing episodes %s", (_, placed, others, expected) => {
  // Each placed item is its own number here, so `Number` reads its position.
  expect(placeByPosition<number | string>(Number, placed, others)).toEqual(expected);
});

test("an equal item isn't added again", () => {
  expect(conjDistinct([{ a: 1 }], { a: 1 })).toEqual([{ a: 1 }]);
  expect(conjDistinct(null, "a")).toEqual(["a"]);
});
