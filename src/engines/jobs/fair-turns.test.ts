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

test("those who are slow leave a place for others, who get one more while there is none", async () => {
  const slow = new Set<string>();
  const isSlow = (id: string) => slow.has(id);
  const turns = fairTurns(3, 2, (id) => Number(isSlow(id)), isSlow);
  const begun: string[] = [];
  const ends = new Map<string, () => void>();
  const run = (...names: readonly string[]) =>
    names.map((name) =>
      turns.run(name[0]!, () => {
        begun.push(name);
        return new Promise<void>((resolve) => ends.set(name, resolve));
      }),
    );
  const next = async () => {
    await soon();
    return begun.splice(0);
  };
  const all = run("e1", "e2", "e3", "f1", "f2", "f3", "a1");
  expect(await next()).toEqual(["e1", "e2", "f1"]);
  slow.add("e").add("f");
  turns.goOn();
  expect(await next()).toEqual(["a1"]);
  all.push(...run("b1"));
  for (const [ended, begins] of [
    ["a1", ["b1"]],
    ["e1", []],
    ["e2", ["e3"]],
    ["f1", ["f2"]],
    ["b1", []],
  ] as const) {
    ends.get(ended)!();
    expect(await next()).toEqual(begins);
  }
  all.push(...run("a2"));
  expect(await next()).toEqual(["a2"]);
  slow.clear();
  turns.goOn();
  for (let k = 0; k < all.length; k++) {
    for (const end of ends.values()) end();
    await soon();
  }
  await Promise.all(all);
});
