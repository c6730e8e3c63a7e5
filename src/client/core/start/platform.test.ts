import { expect, test } from "vitest";
import { steadyClock } from "./platform";

const HOUR = 3600;

test("time goes on while the device's clock is set back and forth, and the device's sleep counts", () => {
  let [wall, passed] = [0, 0];
  const now = steadyClock({ Date: { now: () => wall }, performance: { now: () => passed } } as never);
  const told = [
    [10, 10],
    [10 - HOUR, 10],
    [10 + HOUR, 10],
    [HOUR, 1],
  ].map(([step = 0, awake = 0]) => {
    wall += step;
    passed += awake;
    return now();
  });
  expect(told).toEqual([10, 20, 30, 30 + HOUR]);
});
