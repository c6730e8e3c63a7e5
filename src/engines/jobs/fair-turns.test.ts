import { setImmediate as soon } from "node:timers/promises";
import { expect, test } from "vitest";
import { fairTurns } from "./fair-turns";

test("one account never has every place, and the next free one goes to whoever has waited longest", async () => {
  const turns = fairTurns(3, 2);
  const begun: string[] = [];
  const ends: (() => void)[] = [];
  const run = (account: string, name: string) =>
    turns.run(account, () => {
      begun.push(name);
      return new Promise<void>((resolve) => ends.push(resolve));
    });
  const all = ["e1", "e2", "e3", "e4", "a1", "b1", "a2"].map((name) => run(name[0]!, name));
  await soon();
  expect(begun).toEqual(["e1", "e2", "a1"]);
  for (let k = 0; k < all.length; k++) {
    ends[k]!();
    await soon();
  }
  expect(begun).toEqual(["e1", "e2", "a1", "e3", "b1", "a2", "e4"]);
  await Promise.all(all);
});
