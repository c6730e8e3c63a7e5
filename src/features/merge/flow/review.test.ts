import { dictById } from "@model/data";
import type { Document, Paragraph } from "@model/document/paragraph";
import { expect, test } from "vitest";
import { reviewOf, unresolvedIn } from "./review";

const withNote = (t: string): Document => {
  const line: Paragraph = { id: "n", kind: ":general", content: { t } };
  const note: Paragraph = { id: "N", kind: ":document/note", title: { t: "Note" }, "paragraph-order": ["n"] };
  return { paragraphs: dictById([note, line]), "paragraph-order": [], notes: ["N"] };
};
const without: Document = { paragraphs: dictById([]), "paragraph-order": [], notes: [] };

test.each([
  ["a deleted note in which the main draft has written", withNote("old"), withNote("new"), without, ["N"]],
  ["no other deleted note", withNote("old"), withNote("old"), without, []],
  ["no new note", without, without, withNote("new"), []],
  ["a line of a note that both have reworded", withNote("a"), withNote("b"), withNote("c"), ["N"]],
])("a merge asks about %s", (_, base, main, branch, asked) => {
  expect(unresolvedIn(reviewOf({ versions: { base, main, branch } })!).map(({ id }) => id)).toEqual(asked);
});
