import { expect, test } from "vitest";
import { slowDown, slowFailures } from "./slow-down";

test("guesses get slower, also when they come at once or between right answers", async () => {
  const waits: number[] = [];
  const attempt = slowDown(async (ms) => waits.push(ms));
  const guess = (isRight: boolean, key = "a") => attempt(key, async () => isRight);
  await Promise.all([false, false, false, false, true, false, true, false, false].map((each) => guess(each)));
  await guess(false, "b");
  expect(waits).toEqual([500, 500, 1000]);
});

test("in a network of many a right answer waits for nobody's wrong ones", async () => {
  const waits: number[] = [];
  const attempt = slowFailures((ms) => {
    if (ms > 0) waits.push(ms);
    return ms > 0 ? new Promise(() => {}) : Promise.resolve();
  }, 3);
  for (let k = 0; k < 3; k++) await attempt("school", async () => false);
  for (let k = 0; k < 60; k++) void attempt("school", async () => undefined);
  expect(await attempt("school", async () => true)).toBe(true);
  expect(waits.slice(0, 3)).toEqual([500, 1000, 2000]);
});

test("a sign-in waits for no more than the check of a guesser in the same network", async () => {
  const attempt = slowFailures(async () => {});
  const done: string[] = [];
  const check = (browser: string) =>
    attempt("school", async () => done.push(browser) < 0 || browser === "ada", browser).catch(() => {});
  for (const guessers of [Array(9).fill("eve"), ["e0", "e1", "e2", "e3", "e4", "e5", "e6", "e7", "e8"]]) {
    // Nobody can tell a guesser before the first wrong answer.
    await Promise.all(guessers.map(check));
    done.length = 0;
    await Promise.all([...guessers, "ada"].map(check));
    expect(done.indexOf("ada")).toBeLessThan(4);
  }
});
