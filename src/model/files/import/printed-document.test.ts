import { expect, test } from "vitest";
import { readPrintedDocument } from "./printed-document";

test.each([
  ["a broken word is whole again", ["It was aban-", "doned at last."], "It was abandoned at last."],
  [
    "the parts of other broken words don't make it a compound",
    ["A national interv-", "ention, and inter-", "national law."],
    "A national intervention, and international law.",
  ],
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

test("a paper in columns is read column by column, under what spans them", () => {
  const line = (text: string, x: number, y: number, width: number) => ({ text, x, y, width, size: 10 });
  const column = (name: string, x: number, top: number) =>
    Array.from({ length: 5 }, (_, k) => line(k < 4 ? `${name} ${k}` : `${name} end.`, x, top + 12 * k, 220));
  const pieces = [
    line("A title over both.", 100, 60, 400),
    ...column("left", 72, 100),
    // Columns needn't stand on the same lines.
    ...column("right", 316, 105),
    line("A figure's words.", 90, 200, 420),
    ...column("lower", 72, 240),
    ...column("last", 316, 240),
  ];
  const { paragraphs } = readPrintedDocument([{ pieces, width: 612, height: 792 }]);
  expect(paragraphs.map(({ content }) => content?.t)).toEqual([
    "A title over both.",
    "left 0 left 1 left 2 left 3 left end.",
    "right 0 right 1 right 2 right 3 right end.",
    "A figure's words.",
    "lower 0 lower 1 lower 2 lower 3 lower end.",
    "last 0 last 1 last 2 last 3 last end.",
  ]);
});

test("words that stand far outside of the paper don't hold up the reading", () => {
  const pieces = [72, 1e20].map((x) => ({ text: "Far", x, y: 100, width: 20, size: 12 }));
  const { paragraphs } = readPrintedDocument([{ pieces, width: 612, height: 792 }]);
  expect(paragraphs.map(({ content }) => content?.t)).toEqual(["Far Far"]);
});
