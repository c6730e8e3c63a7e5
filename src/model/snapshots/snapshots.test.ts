import { expect, test } from "vitest";
import { foldAutosaves, previousSnapshot, revisionRange, type Snapshot } from "./snapshots";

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

test.each([
  ["of one name", ["Saved draft", "Saved draft", "First"], "Saved draft, Saved draft"],
  ["with autosaves before them", ["Second", "", "", "First", "", "Start"], "Second +2, First +1"],
  ["below unnamed ones", ["", "", "First", "Start"], " +1, First"],
])("named snapshots %s are all listed", (_, names, shown) => {
  const snapshots = names.map((description, index) => ({ id: String(index), description }) as Snapshot);
  const rows = foldAutosaves(snapshots).map(
    ({ description, autosaves }) => description + (autosaves.length > 0 ? ` +${autosaves.length}` : ""),
  );
  expect(rows.join(", ")).toBe(shown);
});

test.each([
  ["d", "c b=Two a=One", "b"],
  ["d", "c b a", "c"],
  ["d=One", "c b a", "a"],
  ["a", "", undefined],
])("what %s is compared with, after %j", (newest, older, expected) => {
  const [id = ""] = newest.split("=");
  const list = [newest, ...older.split(" ").filter(Boolean)].map((each) => {
    const [name, description] = each.split("=");
    return { id: name, description } as Snapshot;
  });
  expect(previousSnapshot(list, id)?.id).toBe(expected);
});
