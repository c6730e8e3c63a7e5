import { expect, test } from "vitest";
import { fuzzySearch } from "./fuzzy";

const found = (query: string, texts: readonly string[]) =>
  fuzzySearch(query, texts, (text) => text).map((match) => match.item);

test.each([
  ["an equal text before a longer one", "low", ["Low Water", "Low"], ["Low", "Low Water"]],
  ["starts of words before their insides", "low", ["Bellows", "High Low"], ["High Low", "Bellows"]],
  ["initials", "lw", ["Low Water", "Lighthouse"], ["Low Water"]],
  ["words in any order", "water low", ["Low Water", "Water"], ["Low Water"]],
  ["letters without their accents", "malmo", ["Malmö ferry"], ["Malmö ferry"]],
  ["either apostrophe", "joe's", ["INT. JOE’S DINER"], ["INT. JOE’S DINER"]],
  [
    "nothing for letters strewn over a long text",
    "xlr",
    ["An extra lantern for the longest pier of all"],
    [],
  ],
  ["Korean syllables as wholes", "김", ["강", "김수현"], ["김수현"]],
  ["nothing for a blank query", "  ", ["Low"], []],
])("finds %s", (_, query, texts, expected) => {
  expect(found(query, texts)).toEqual(expected);
});

test("tells the matched positions in the text as it was given", () => {
  const [match] = fuzzySearch("low", ["The Höllow"], (text) => text);
  expect(match?.indexes.map((index) => "The Höllow"[index]).join("")).toBe("low");
});

test("only an equal text scores 1, whatever the case", () => {
  const scores = fuzzySearch("nora", ["NORA", "NORA QUILL"], (text) => text).map((match) => match.score);
  expect(scores[0]).toBe(1);
  expect(scores[1]).toBeLessThan(1);
});

test("the best of several texts counts, and missing ones are no match", () => {
  const people = [
    { name: "Ines", email: null },
    { name: "Ivo", email: "ines@example.org" },
  ];
  const matches = fuzzySearch("ines", people, ({ name, email }) => [name, email]);
  expect(matches.map(({ item }) => item.name)).toEqual(["Ines", "Ivo"]);
});
