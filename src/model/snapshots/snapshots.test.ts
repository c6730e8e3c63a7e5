import { expect, test } from "vitest";
import { revisionRange, type Snapshot } from "./snapshots";

const all = [undefined, "pink", undefined, "blue", "white", undefined].map(
  (color, index) => ({ id: String(index), "revision-color": color }) as Snapshot,
);

test.each([
  ["1", "1 2 3"],
  ["3", "3 4"],
  ["4", "4 5"],
  ["none", ""],
])("the revision of snapshot %s reaches back to the one that it began from", (id, range) => {
  expect(
    revisionRange(all, id)
      .map((each) => each.id)
      .join(" "),
  ).toBe(range);
});
