import { dictById } from "@model/data";
import { expect, test } from "vitest";
import { newParagraph } from "../new-paragraph";
import { displayOffsetToContentOffset, isOffsetOnFirstLine, isOffsetOnLastLine } from "./caret-lines";

test("the first and the last line, with the spaces at their ends", () => {
  const lines = ["a".repeat(39) + " ", "b".repeat(39) + " ", "c".repeat(20)];
  const paragraph = { lines, content: { t: lines.join("") } };
  expect([40, 41].map((offset) => isOffsetOnFirstLine(paragraph, offset))).toEqual([true, false]);
  expect([80, 79].map((offset) => isOffsetOnLastLine(paragraph, offset))).toEqual([true, false]);
  expect(isOffsetOnLastLine({ lines: ["one"] }, 0)).toBe(true);
});

test("deleted text that is shown doesn't count in the stored text, a footnote does", () => {
  const stored = newParagraph(":general", {
    content: { t: "ab*cd", ms: [{ start: 2, end: 3, marks: { footnote: "f" } }] },
  });
  const shown = {
    ...stored,
    content: { t: "aXXbcd", ms: [{ start: 1, end: 3, marks: { del: true } as const }] },
  };
  const state = {
    document: { paragraphs: dictById([stored]), "paragraph-order": [stored.id] },
    edit: { diff: { document: { paragraphs: dictById([shown]) } } },
  };
  const stand = (offset: number, showsDeletions: boolean) =>
    displayOffsetToContentOffset(state, stored.id, offset, { showsDeletions });
  expect([0, 1, 2, 3, 4, 5, 6].map((offset) => stand(offset, true))).toEqual([0, 1, 1, 1, 2, 4, 5]);
  expect([2, 3].map((offset) => stand(offset, false))).toEqual([2, 4]);
});
