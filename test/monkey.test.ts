/*
 * Plays 50 random steps for each of two pairs of flavour and mode, with fixed seeds, and passes if
 * play returns undefined.
 */
import { expect, test } from "vitest";
import { startProduct } from "./browser";
import { play } from "./monkey/session";
import { randomSteps } from "./monkey/steps";

// The long run is `npm run monkey`.
test.each([
  ["kestrane", "adding", 1],
  ["plumetta", "alone", 2],
] as const)("random steps in %s, %s, leave no fault", { timeout: 240_000 }, async (flavour, mode, seed) => {
  const steps = randomSteps(seed, mode, 50);
  expect(await play(await startProduct({ flavour }), { flavour, mode, size: 1, steps })).toBeUndefined();
});
