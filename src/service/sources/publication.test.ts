import { authorsOf } from "@model/notes/source-work";
import { expect, test } from "vitest";
import { pageNumbersOf } from "./page-numbers";
import { publicationOf, titleOf } from "./publication";

/** "#" begins a line of the title, and "_" parts what stands side by side. */
const page = (lines: string) => ({
  width: 600,
  height: 800,
  pieces: lines.split("|").flatMap((line, index) => {
    const size = line.startsWith("#") ? 18 : 10;
    return line
      .replace("#", "")
      .split("_")
      .map((text, column) => ({
        text,
        x: 72 + 200 * column,
        y: 60 + 24 * index,
        width: 6 * text.length,
        size,
      }));
  }),
});

test.each([
  ["#Street trees and summer heat|Maria Jones, Tom Lee, 2019|Trees cool.", "Jones Lee 2019"],
  ["#Summer heat|Maria Jones_Tom Lee|University of Bern_City of Basel|May 2019", "Jones Lee 2019"],
  ["#Summer heat|By Maria van der Berg|Published 3 May 2018 by the city", "Berg 2018"],
  [
    "Tree Studies 12 (2017) 44-61|#Summer heat|M. Jones1,* & T.-K. Lee2|1 University of Bern",
    "Jones Lee 2017",
  ],
  ["#Summer heat|M. Jones¹,² & T.-K. Lee², 2017|Trees cool.", "Jones Lee 2017"],
  ["#Chaleur d’été|Par Maria Jones et Tom Lee|2019|Les arbres.", "Jones Lee 2019"],
  ["#Sommerhitze|Maria Jones und Tom Lee, 2019|Bäume kühlen.", "Jones Lee 2019"],
  ["Urban Forestry, 2016|#Summer Heat|An Overview|It was published in 1998. © 2015 The Authors", "2015"],
  ["#Summer heat|Maria Jones|University of Bern|12 March 2019|Trees cool.", "Jones 2019"],
  ["#Summer heat|Maria Jones|March 2019|Trees cool.", "Jones 2019"],
  ["#Summer heat|Maria Jones, Tom Lee|University of Bern, March 2019|Trees cool.", "Jones Lee 2019"],
  ["#Summer heat|Case Study|March 2019|Trees cool.", "2019"],
  ["#Summer heat|In the City|Spring 2019|Trees cool.", "2019"],
  ["#Summer heat|World Health Organization, 2021|Trees cool.", "World Health Organization 2021"],
  [
    "#Summer heat|Ministry of Food and Rural Affairs|May 2019|Bern",
    "Ministry of Food and Rural Affairs 2019",
  ],
  ["#Summer heat|University of Bern, 2019|Trees cool.", "University of Bern 2019"],
  ["#Summer heat|Maria Jones, University of Bern|2019|Trees cool.", "2019"],
  ["#Summer heat|Trees for the city|2019|Trees cool.", "2019"],
  ["#Summer Heat|Case Study|Trees cool the streets of Bern, 2019", ""],
  ["#Summer heat|Bern, March 2019|Trees cool.", ""],
])("%s is cited as %j", (lines, expected) => {
  const { people, issued } = publicationOf([page(lines)]) as {
    people: { family?: string; literal?: string }[];
    issued?: { "date-parts": number[][] };
  };
  expect(
    [...people.map(({ family, literal }) => family ?? literal), ...(issued?.["date-parts"][0] ?? [])].join(
      " ",
    ),
  ).toBe(expected);
});

test.each([
  ["Street Trees", "#Summer|Text.|More.", "Street Trees"],
  [
    "Microsoft Word - final_v3.docx",
    "A journal|#Street trees|#and heat|Text.|More.",
    "Street trees and heat",
  ],
  ["jcom_1447 543..562", "#Street trees|Text.|More.", "Street trees"],
  ["Middlemarch", "#Summer|Text.|More.", "Middlemarch"],
  ["", "Text.|More.", ""],
])("a file that calls itself %j is a work named %j", (given, lines, title) => {
  expect(titleOf([page(lines)], given)).toBe(title);
});

const text = "The trees|cool the|city in|summer. In|1998 they|were cut";
test.each([
  ["an article", 6, (sheet: number) => `Tree Studies_${230 + sheet}|${text}`, [231, 232, 233, 234, 235, 236]],
  ["a line with words and a number", 2, (sheet: number) => `${text}|${44 + sheet} M. JONES`, [45, 46]],
  [
    "an article with a footnote on each page",
    3,
    (sheet: number) => `${text}|${4 + sheet} See Lee.|${44 + sheet}`,
    [45, 46, 47],
  ],
  [
    "a book with a cover",
    4,
    (sheet: number) => (sheet > 1 ? `${text}|Page ${sheet - 1} of 3` : "#Trees"),
    [undefined, 1, 2, 3],
  ],
  ["a text without numbers", 3, () => text, [1, 2, 3]],
  ["numbers that count something else", 3, (sheet: number) => `${text}|${10 * sheet}`, [1, 2, 3]],
  ["a single page", 1, () => `${text}|12`, [1]],
])("the pages of %s", (_, sheets, linesOf, expected) => {
  const pages = Array.from({ length: sheets }, (_, index) => page(linesOf(index + 1)));
  expect(pageNumbersOf(pages)).toEqual(expected);
});

test.each([
  ["By Ada Harrow and Tom Reed", ["Harrow", "Reed"]],
  ["By Marie Curie, Lise Meitner, and Emmy Noether", ["Curie", "Meitner", "Noether"]],
  ["Harrow, Ada; Joseph Banks, Carl Boardman, Alonzo Church", ["Harrow", "Banks", "Boardman", "Church"]],
  ["Ministry of Transport", ["Ministry of Transport"]],
  ["Food and Agriculture Organization; T. Reed", ["Food and Agriculture Organization", "Reed"]],
  ["Human Rights Watch", ["Human Rights Watch"]],
  ["Bundesamt für Umwelt", ["Bundesamt für Umwelt"]],
  ["Deutsche Bahn AG; Norsk Folkemuseum; Maria Sa", ["Deutsche Bahn AG", "Norsk Folkemuseum", "Sa"]],
])("%j are cited as %j", (line, expected) => {
  const people = authorsOf(line) as { family?: string; literal?: string }[];
  expect(people.map(({ family, literal }) => family ?? literal)).toEqual(expected);
});
