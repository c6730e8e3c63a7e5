import type { State } from "@client/core/state/state";
import { dict, dictById, lookup, putAll } from "@model/data";
import type { Document, Paragraph } from "@model/document/paragraph";
import type { Decisions, MergeAction } from "@model/merge/decisions";
import { expect, test } from "vitest";
import { chosenStrategy, leavesLayout, reviewOf, unresolvedIn } from "./review";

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

test.each([
  ["a line can stay as an alternate", "n", ":general", false],
  ["a note's title can't", "N", ":document/note", true],
])("of the two wordings in a conflict, that of %s", (_, id, kind, isSingle) => {
  const reworded = (t: string): Document => {
    const document = withNote("line");
    const field = kind === ":general" ? "content" : "title";
    const paragraph = { ...lookup(document.paragraphs, id)!, [field]: { t } };
    return { ...document, paragraphs: putAll(document.paragraphs, [[id, paragraph]]) };
  };
  const versions = { base: withNote("line"), main: reworded("a"), branch: reworded("b") };
  expect(unresolvedIn(reviewOf({ versions })!)).toEqual([{ id: "N", changes: 0, conflicts: 1, isSingle }]);
});

test('"Reject" holds as long as one is asked about changes', () => {
  const line = (t: string): Document => ({
    paragraphs: dictById([{ id: "a", kind: ":general", content: { t } }]),
    "paragraph-order": ["a"],
  });
  const strategyWith = (action?: MergeAction) => {
    const decisions: Decisions = dict([[["a", ":change"], { action }]]);
    const merge = { versions: { base: line("old"), main: line("old"), branch: line("new") }, decisions };
    const ui = { settings: dict([[":merge.strategy/resolve-changes", ":drop"]]) };
    // Safe: no other part is read.
    return chosenStrategy({ topic: [":merge", "d"], edit: { merge, ui } } as unknown as State).changes;
  };
  expect([strategyWith(), strategyWith(":keep")]).toEqual([":drop", ":accept"]);
});

test.each([
  [{ page: { lines: 40 } }, true],
  [{ "short-breaks?": true }, false],
])("a merge says that a new layout stays behind: %j", (format, isSaid) => {
  const review = reviewOf({ versions: { base: without, main: without, branch: { ...without, format } } });
  expect(leavesLayout(review!)).toBe(isSaid);
});
