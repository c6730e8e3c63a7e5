import { expect, test } from "vitest";
import { publicationOf, titleOf } from "./publication";

/** "#" begins a line of the title. */
const page = (lines: string) => ({
  width: 600,
  height: 800,
  pieces: lines.split("|").map((line, index) => {
    const size = line.startsWith("#") ? 18 : 10;
    return { text: line.replace("#", ""), x: 72, y: 60 + 24 * index, width: 6 * line.length, size };
  }),
});

test.each([
  ["#Street trees and summer heat|Maria Jones, Tom Lee, 2019|Trees cool.", "Jones Lee 2019"],
  ["#Summer heat|By Maria van der Berg|Published 3 May 2018 by the city", "Berg 2018"],
  [
    "Tree Studies 12 (2017) 44-61|#Summer heat|M. Jones1,* & T.-K. Lee2|1 University of Bern",
    "Jones Lee 2017",
  ],
  ["Urban Forestry, 2016|#Summer Heat|An Overview|It was published in 1998. © 2015 The Authors", "2015"],
  ["#Summer heat|Maria Jones|University of Bern|12 March 2019|Trees cool.", "Jones 2019"],
  ["#Summer heat|Maria Jones|March 2019|Trees cool.", "Jones 2019"],
  ["#Summer heat|Maria Jones, Tom Lee|University of Bern, March 2019|Trees cool.", "Jones Lee 2019"],
  ["#Summer heat|Case Study|March 2019|Trees cool.", ""],
  ["#Summer Heat|Case Study|Trees cool the streets of Bern, 2019", ""],
  ["#Summer heat|Bern, March 2019|Trees cool.", ""],
])("%s is cited as %j", (lines, expected) => {
  const { people, issued } = publicationOf([page(lines)]) as {
    people: { family?: string }[];
    issued?: { "date-parts": number[][] };
  };
  expect([...people.map(({ family }) => family), ...(issued?.["date-parts"][0] ?? [])].join(" ")).toBe(
    expected,
  );
});

test.each([
  ["Street Trees", "#Summer|Text.|More.", "Street Trees"],
  [
    "Microsoft Word - final_v3.docx",
    "A journal|#Street trees|#and heat|Text.|More.",
    "Street trees and heat",
  ],
  ["", "Text.|More.", ""],
])("a file that calls itself %j is a work named %j", (given, lines, title) => {
  expect(titleOf([page(lines)], given)).toBe(title);
});
