import { mainOrder, paragraphById } from "@model/document/paragraph";
import { expect, test } from "vitest";
import { pendingChange } from "./cards";
import { linkedParagraph } from "./outline";
import { decisionOps, type OutlineChange, suggestionOps } from "./suggestions";
import { after, boardOf, id, outline, scriptOf } from "./test-outline";

const start = outline("One: A B");
const now = new Date(0);

function suggested(...changes: readonly OutlineChange[]) {
  const { ops, "beat-ids": ids } = suggestionOps(start, changes, { actName: "New" })!;
  return { state: after(start, ops), ids };
}

const addX = { change: "add", id: "x", "prev-id": "A", text: "X" } as const;
const addY = { change: "add", id: "y", "prev-id": "x", text: "Y" } as const;
const removeB = { change: "remove", id: "B" } as const;

test("suggestions stand in the outline, marked, and may follow one another", () => {
  const { state, ids } = suggested(addX, addY, removeB);
  expect(boardOf(state)).toBe("One: A X Y B");
  expect(ids.map((each) => pendingChange(paragraphById(state, each)))).toEqual([":add", ":add", ":remove"]);
});

test("an answer that names an unknown beat is not applied at all", () => {
  expect(suggestionOps(start, [removeB, addY], { actName: "New" })).toBeUndefined();
});

test("accepting keeps what was added, and takes what was to go from the board but no words from the script, once", () => {
  const { state, ids } = suggested(addX, removeB);
  const accepted = after(state, decisionOps(state, ids, true, now));
  expect(boardOf(accepted)).toBe("One: A X");
  expect(scriptOf(accepted)).toBe(scriptOf(state));
  expect(decisionOps(accepted, ids, false, now)).toEqual([]);
});

test("rejecting gives back the outline and the script as they were", () => {
  const { state, ids } = suggested(addX, addY, removeB);
  const rejected = after(state, decisionOps(state, ids, false, now));
  expect([boardOf(rejected), scriptOf(rejected)]).toEqual([boardOf(start), scriptOf(start)]);
  expect(pendingChange(paragraphById(rejected, id("B")))).toBeFalsy();
});

test("rejecting keeps the words that were written under a suggestion", () => {
  const { state, ids } = suggested(addX);
  const line = { id: id("mine"), kind: ":action", content: { t: "Mine" } } as const;
  const place = { "after-paragraph-id": linkedParagraph(state, ids[0])!.id, paragraphs: [line] };
  const written = after(state, [[":insert-paragraphs-after", { path: mainOrder, ...place }]]);
  expect(scriptOf(after(written, decisionOps(written, ids, false, now)))).toBe("A1 A2 Mine B1 B2");
});
