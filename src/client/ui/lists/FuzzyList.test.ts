import { expect, test } from "vitest";
import { autocompleteFilter, fuzzyRows, matchRuns } from "./FuzzyList";

const items = Array.from({ length: 20 }, (_, index) => ({ title: index % 2 ? `Lantern ${index}` : null }));
const base = { items, field: ":title" as const, createNew: true };

test.each([
  ["a typed query keeps one of the rows for the new item", "lantern", { maxResults: 5 }, 5, true],
  ["without a limit all matches show", "lantern", {}, 11, true],
  ["items without the text don't show", "", {}, 10, false],
  ["the first limit holds before anything is typed", "", { initialLimit: 3, maxResults: 8 }, 3, false],
  ["spaces search nothing, but can be a name", "  ", { maxResults: 4 }, 4, true],
])("%s", (_, query, options, count, offersNew) => {
  const rows = fuzzyRows(query, { ...base, ...options });
  expect(rows).toHaveLength(count);
  expect("create-new" in rows.at(-1)!).toBe(offersNew);
});

test("a match far into a text is shown from shortly before it", () => {
  const text = `${"x".repeat(40)}low tide`;
  expect(matchRuns(text, [40, 41, 42])).toEqual([
    [`...${"x".repeat(32)}`, false],
    ["low", true],
    [" tide", false],
  ]);
});

test("among suggestions the new item comes first, and counts towards the limit", () => {
  const rows = autocompleteFilter("lantern", { ...base, limit: 3 }, items);
  expect(rows.map((row) => "create-new" in row)).toEqual([true, false, false]);
});
