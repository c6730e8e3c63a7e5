import { expect, test } from "vitest";
import { formatBibliography } from "./bibliography";

const article = {
  title: "Why tides?",
  author: [
    { family: "Birch", given: "Anna-Lena" },
    { family: "Cole", given: "Tom J." },
  ],
  issued: { "date-parts": [[2020]] },
  "container-title": "Coasts",
  volume: 4,
  issue: "2",
  page: "10-19",
};
const report = { title: "Almanac", publisher: "Harbour Press" };

test.each([
  [
    ":apa",
    "Almanac. (n.d.). Harbour Press.",
    "Birch, A.-L., & Cole, T. J. (2020). Why tides? Coasts, 4(2), 10–19.",
  ],
  [
    ":chicago",
    "Almanac. n.d. Harbour Press.",
    "Birch, Anna-Lena, and Tom J. Cole. 2020. “Why tides?” Coasts 4 (2): 10–19.",
  ],
  [
    ":mla",
    "Almanac. Harbour Press.",
    "Birch, Anna-Lena, and Tom J. Cole. “Why tides?” Coasts, vol. 4, no. 2, 2020, pp. 10–19.",
  ],
])("%s lists each work once, in the order of the alphabet", (style, ...entries) => {
  const items = [article, report, article].map((csljson) => ({ csljson }));
  expect(formatBibliography(items, style).split("\n")).toEqual(entries);
});

const chapter = {
  type: "chapter",
  title: "Mud",
  author: [{ family: "Birch" }],
  issued: { "date-parts": [[2020]] },
  "container-title": "Coasts",
  editor: [{ family: "Ash", given: "Tom" }],
  edition: "2",
  page: "3-9",
};

test.each([
  [":apa", "Birch. (2020). Mud. In T. Ash (Ed.), Coasts (2nd ed., pp. 3–9)."],
  [":chicago", "Birch. 2020. “Mud.” In Coasts, 2nd ed., edited by Tom Ash, 3–9."],
  [":mla", "Birch. “Mud.” Coasts, edited by Tom Ash, 2nd ed., 2020, pp. 3–9."],
])("%s names the book of a chapter", (style, entry) => {
  expect(formatBibliography([{ csljson: chapter }], style)).toBe(entry);
});

test.each([
  [":apa", "Birch. (2020). Coasts (3rd ed.). Harbour Press."],
  [":chicago", "Birch. 2020. Coasts. 3rd ed. Harbour Press."],
  [":mla", "Birch. Coasts. 3rd ed., Harbour Press, 2020."],
])("%s names the edition of a book", (style, entry) => {
  const { author, issued } = chapter;
  const book = { type: "book", title: "Coasts", edition: "3rd", publisher: "Harbour Press", author, issued };
  expect(formatBibliography([{ csljson: book }], style)).toBe(entry);
});
