import { expect, test } from "vitest";
import { readPrintedDocument } from "./printed-document";

test.each([
  ["a broken word is whole again", ["It was aban-", "doned at last."], "It was abandoned at last."],
  ["a soft hyphen goes", ["They co\u00ad", "operated."], "They cooperated."],
  [
    "a compound keeps its hyphen where the text has its parts",
    ["Well known, as is well-", "known."],
    "Well known, as is well-known.",
  ],
  [
    "so does one before a capital or a number",
    ["Anglo-", "Saxon law, 1914-", "18 and on."],
    "Anglo-Saxon law, 1914-18 and on.",
  ],
])("%s", (_, lines, text) => {
  const pieces = lines.map((line, k) => ({ text: line, x: 72, y: 100 + 14 * k, width: 300, size: 12 }));
  const { paragraphs } = readPrintedDocument([{ pieces, width: 612, height: 792 }]);
  expect(paragraphs.map(({ content }) => content?.t)).toEqual([text]);
});
