import { expect, test } from "vitest";
import { nameFinder } from "./names-in-text";

test.each([
  ["Mary Ann sees MARY, not Maryann.", "mary ann mary"],
  ["Ann Mary Ann Mary", "mary ann mary"],
  ["Émile, but no Émiles; Dr. No's cat and Dr.Nobody", "émile dr. no"],
  ["", ""],
])("%j names %j", (text, expected) => {
  const findNames = nameFinder(["mary", "mary ann", "émile", "dr.", "dr. no", "", " "]);
  const places = [...findNames(text)];
  expect(places.map(({ name }) => name).join(" ")).toBe(expected);
  for (const { name, start, end } of places) expect(text.slice(start, end).toLowerCase()).toBe(name);
});

// As one pattern, these took longer than a test may.
test("thousands of names that begin alike are looked for in a long text", () => {
  const findNames = nameFinder(Array.from({ length: 5000 }, (_, k) => `${"a ".repeat(10)}${k}`));
  expect([...findNames(`${"a ".repeat(50_000)}7`)]).toHaveLength(1);
});
