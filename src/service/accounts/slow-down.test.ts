import { expect, test } from "vitest";
import { slowDown } from "./slow-down";

test("guesses get slower, also when they come at once or between right answers", async () => {
  const waits: number[] = [];
  const attempt = slowDown(async (ms) => waits.push(ms));
  const guess = (isRight: boolean, key = "a") => attempt(key, async () => isRight);
  await Promise.all([false, false, false, false, true, false, true, false, false].map((each) => guess(each)));
  await guess(false, "b");
  expect(waits).toEqual([500, 500, 1000]);
});
