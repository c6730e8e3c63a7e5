import { dict } from "@model/data";
import { expect, test } from "vitest";
import { foldAutosaves, previousSnapshot, revisionOf, revisionRange, type Snapshot } from "./snapshots";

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
  ["the present draft", undefined, "Pink"],
  ["an autosave of it", "d", "Pink"],
  ["what is filed as Blue", "c", "Blue"],
  ["an autosave before that", "b", "Blue"],
  ["the very first text", "0", "White"],
])("the pages of %s name the revision that they belong to", (_, id, label) => {
  const order = ["White", "Blue", "Pink"];
  const revisions = dict(order.map((each) => [each, { id: each, label: each, color: each.toLowerCase() }]));
  const production = { "base-revision-id": "White", "revision-order": order.slice(1), revisions };
  const list = ["d", "c=Blue", "b", "a=White", "0"].map((each) => {
    const [name, filed] = each.split("=");
    return { id: name, "revision-color": filed?.toLowerCase(), info: { "revision-id": filed } } as Snapshot;
  });
  const shown = list.find((each) => each.id === id);
  expect(revisionOf(production, list, shown).label).toBe(label);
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
