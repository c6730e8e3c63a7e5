import { richTextToMarkdown } from "@model/files/inline-writer";
import { expect, test } from "vitest";
import { formatBibliography } from "./bibliography";

const listed = (works: readonly object[], style: string): readonly string[] =>
  formatBibliography(
    works.map((csljson) => ({ csljson })),
    style,
  ).map((entry) => richTextToMarkdown(entry, {}, String));

const ash = { family: "Ash", given: "Ann" };
const birch = { family: "Birch", given: "Ben" };
const from = (year: number, ...day: number[]) => ({ issued: { "date-parts": [[year, ...day]] } });

const book = {
  type: "book",
  title: "The river",
  author: [ash],
  translator: [birch],
  publisher: "Harbour Press",
  ...from(1999),
};
const thesis = {
  type: "thesis",
  title: "On silt",
  author: [ash],
  genre: "PhD thesis",
  publisher: "University of X",
  ...from(2015),
};
const paper = {
  type: "paper-conference",
  title: "Silt models",
  author: [ash],
  "container-title": "Proceedings",
  page: "3-9",
  publisher: "ACM",
  ...from(2018),
};
const news = {
  type: "article-newspaper",
  title: "Flood in town",
  author: [ash],
  "container-title": "The Daily",
  page: "3",
  ...from(2019, 3, 4),
};
const article = {
  type: "article-journal",
  title: "Why tides",
  author: [ash],
  "container-title": "Coasts",
  volume: 4,
  issue: "2",
  page: "3-9",
  ...from(2020, 5),
};
const edited = {
  type: "book",
  title: "Rivers",
  editor: [ash, birch],
  publisher: "Harbour Press",
  ...from(2001),
};
const chapter = {
  type: "chapter",
  title: "Is “mud” <i>Limus</i>?",
  author: [{ family: "Reed", given: "Jo-Ann M.", suffix: "Jr." }],
  "container-title": "Coasts",
  editor: [birch],
  edition: "2",
  page: "3-9",
  DOI: "10.1/x",
  ...from(2020),
};
const site = {
  type: "webpage",
  title: "A tide table",
  "container-title": "Harbour",
  URL: "https://a.example/",
  ...from(2021, 9, 5),
};
const undated = { title: "Almanac", translator: "unknown", edition: "3rd", publisher: "Harbour Press" };

test.each([
  [
    ":apa",
    "*Almanac* (3rd ed.). (n.d.). Harbour Press.",
    "Ash, A. (1999). *The river* (B. Birch, Trans.). Harbour Press.",
    "Ash, A. (2015). *On silt* [PhD thesis]. University of X.",
    "Ash, A. (2018). Silt models. In *Proceedings* (pp. 3–9). ACM.",
    "Ash, A. (2019, March 4). Flood in town. *The Daily*, 3.",
    "Ash, A. (2020). Why tides. *Coasts*, *4*(2), 3–9.",
    "Ash, A., & Birch, B. (Eds.). (2001). *Rivers*. Harbour Press.",
    "Reed, J.-A. M., Jr. (2020). Is “mud” *Limus*? In B. Birch (Ed.), *Coasts* (2nd ed., pp. 3–9). https://doi.org/10.1/x",
    "*A tide table*. (2021, September 5). Harbour. https://a.example/",
  ],
  [
    ":chicago",
    "*Almanac*. n.d. 3rd ed. Harbour Press.",
    "Ash, Ann. 1999. *The river*. Translated by Ben Birch. Harbour Press.",
    "Ash, Ann. 2015. “On silt.” PhD thesis, University of X.",
    "Ash, Ann. 2018. “Silt models.” In *Proceedings*, 3–9. ACM.",
    "Ash, Ann. 2019. “Flood in town.” *The Daily*, March 4, 2019.",
    "Ash, Ann. 2020. “Why tides.” *Coasts* 4 (2): 3–9.",
    "Ash, Ann, and Ben Birch, eds. 2001. *Rivers*. Harbour Press.",
    "Reed, Jo-Ann M., Jr. 2020. “Is ‘mud’ *Limus*?” In *Coasts*, 2nd ed., edited by Ben Birch, 3–9. https://doi.org/10.1/x.",
    "“A tide table.” 2021. Harbour. September 5, 2021. https://a.example/.",
  ],
  [
    ":mla",
    "*Almanac*. 3rd ed., Harbour Press.",
    "Ash, Ann. “Flood in town.” *The Daily*, 4 Mar. 2019, p. 3.",
    "Ash, Ann. *On silt*. 2015. University of X, PhD thesis.",
    "Ash, Ann. *The river*. Translated by Ben Birch, Harbour Press, 1999.",
    "Ash, Ann. “Silt models.” *Proceedings*, ACM, 2018, pp. 3–9.",
    "Ash, Ann. “Why tides.” *Coasts*, vol. 4, no. 2, May 2020, pp. 3–9.",
    "Ash, Ann, and Ben Birch, editors. *Rivers*. Harbour Press, 2001.",
    "Reed, Jo-Ann M., Jr. “Is ‘mud’ *Limus*?” *Coasts*, edited by Ben Birch, 2nd ed., 2020, pp. 3–9, https://doi.org/10.1/x.",
    "“A tide table.” *Harbour*, 5 Sept. 2021, https://a.example/.",
  ],
])("%s lists each work once, in the order of the alphabet", (style, ...entries) => {
  const works = [undated, site, chapter, edited, article, news, paper, thesis, book, article];
  expect(listed(works, style)).toEqual(entries);
});

test("the list goes by names, whatever signs stand in and behind them", () => {
  const works = ["Oak", "Smithson A", "Smith-Jones A", "O’Brien", "Smith Z", "Browning A", "Brown T"].map(
    (name) => {
      const [family, given] = name.split(" ");
      return { title: "Mud", author: [{ family, given }] };
    },
  );
  expect(listed(works, ":mla").map((entry) => entry.split(".")[0])).toEqual([
    "Brown, T",
    "Browning, A",
    "Oak",
    "O’Brien",
    "Smith, Z",
    "Smith-Jones, A",
    "Smithson, A",
  ]);
});

test.each([
  ["an article with two spellings", [article, { ...article, title: "Why Tides" }], 1],
  ["two chapters with the DOI of their book", [paper, { ...paper, title: "Mud" }], 2],
])("%s: listed are %s", (_, works, count) => {
  const withDoi = works.map((work) => ({ ...work, DOI: "10.1/x" }));
  expect([works, withDoi].map((all) => listed(all, ":apa").length)).toEqual([count, count]);
});
