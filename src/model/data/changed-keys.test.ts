/*
 * Edits maps of several sizes while noting by hand which keys are touched, then expects
 * `changedKeys` to report just those, whichever map comes first.
 */
import { expect, test } from "vitest";
import { changedKeys } from "./changed-keys";
import { dict, put, remove } from "./maps";

test("finds what was set, replaced and removed, at any size", () => {
  for (const count of [0, 1, 5, 9, 40, 3000]) {
    const before = dict<string, { i: number }>(
      Array.from({ length: count }, (_, i) => [`k${i}`, { i }] as const),
    );
    let after = put(before, "new", { i: -1 });
    const expected = ["new"];
    for (let i = 0; i < count; i += 7) {
      // With 9 entries, k0 gets a new object, which counts as changed although its number is the
      // same, and k7 is removed.
      after = i % 2 === 0 ? put(after, `k${i}`, { i }) : remove(after, `k${i}`);
      expected.push(`k${i}`);
    }
    expect(changedKeys(before, after).sort(), `${count} entries`).toEqual(expected.sort());
    expect(changedKeys(after, before).sort(), `${count} entries back`).toEqual(expected.sort());
    expect(changedKeys(after, after)).toEqual([]);
  }
});
