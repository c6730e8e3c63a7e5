import { expect, test } from "vitest";
import { fairQueue } from "./fair-queue";

test("who has used least comes first, and equals take turns", () => {
  const queue = fairQueue<string>();
  for (const name of ["e1", "e2", "a1", "b1", "a2", "b2", "c1"]) queue.add(name[0]!, name);
  const used = new Map([["e", 5]]);
  const taken = Array.from({ length: 8 }, () =>
    queue.next(
      (id) => id !== "c",
      (id) => used.get(id) ?? 0,
    ),
  );
  expect(taken).toEqual(["a1", "b1", "a2", "b2", "e1", "e2", undefined, undefined]);
});
