/*
 * Checks which of two meeting pages gets a header or footer, and the number of the page that
 * begins.
 */
import { expect, test } from "vitest";
import { seamNumbers } from "./page-seams";

// With an offset of 2, page 1 counts as -1 and page 4 as 2.
test.each([
  ["the first page has no header", 0, {}, [false, false, 0]],
  ["nor a footer", 1, {}, [true, false, 1]],
  ["unless the script wants them", 1, { "first-header-page": 0 }, [true, true, 1]],
  ["intro pages have none", 1, { offset: 2, "first-header-page": 0 }, [false, false, -1]],
  ["and aren't counted", 4, { offset: 2 }, [true, true, 2]],
] as const)("%s", (_, page, settings, expected) => {
  const { hasHeader, hasFooter, beginning } = seamNumbers({ page, "page*": { base: page } }, settings, false);
  expect([hasHeader, hasFooter, beginning.base]).toEqual(expected);
});
