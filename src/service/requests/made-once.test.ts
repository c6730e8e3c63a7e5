/*
 * Checks that a failed promise is forgotten and a fulfilled one kept: `make` runs twice for three
 * uses of one key.
 */
import { expect, test } from "vitest";
import { madeOnce } from "./made-once";

test("what was made is kept, and what failed is tried again", async () => {
  const once = madeOnce<number>();
  let tries = 0;
  const make = async () => {
    if (++tries === 1) throw new Error("Too many files are open");
    return tries;
  };
  await expect(once("a", make)).rejects.toThrow("Too many");
  expect([await once("a", make), await once("a", make)]).toEqual([2, 2]);
});
