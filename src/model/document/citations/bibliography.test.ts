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
