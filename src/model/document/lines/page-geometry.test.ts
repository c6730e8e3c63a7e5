/*
 * Checks how pageLayout divides a window between the page, the sidebars, comments and a second
 * text. Each row changes a few of the usual inputs and compares four rounded numbers. The last
 * test covers the result that has no measurements at all.
 */
import { expect, test } from "vitest";
import { type LayoutInputs, pageLayout } from "./page-geometry";

// Characters of 10 px: a page of 850 px with 600 px of text.
const usual: LayoutInputs = {
  windowWidth: 1600,
  maxChars: 60,
  marginChars: 15,
  charRatio: 0.5,
  fontSize: 20,
};

// The expected numbers are the space on the left, the page's width, the space on the right and the
// font size. In the second row 750 px are free and comments take 352, so the right gets (750 +
// 352) / 2 = 551 and the left 199.
test.each([
  ["a page in the middle", {}, [375, 850, 375, 20]],
  ["comments push it left", { areCommentsOpen: true }, [199, 850, 551, 20]],
  [
    "it shrinks between sidebars",
    { windowWidth: 1320, isLeftPinned: true, isRightPinned: true },
    [0, 680, 0, 16],
  ],
  ["and beside comments", { windowWidth: 1048, areCommentsOpen: true }, [8, 680, 360, 16]],
  [
    "but only while it can be read",
    { fontSize: 15, windowWidth: 850, areCommentsOpen: true },
    [106, 638, 106, 15],
  ],
  ["a note takes at most the text's width", { windowWidth: 2000, isAuxOpen: true }, [243, 850, 243, 20]],
  [
    "two small texts don't stand side by side",
    { fontSize: 15, windowWidth: 800, isSplit: true },
    [81, 638, 81, 15],
  ],
  ["two texts share the room", { windowWidth: 1088, isSplit: true }, [119, 850, 119, 16]],
  [
    "a phone keeps the letters",
    { windowWidth: 364, keepsFontSize: true, isLeftPinned: true },
    [0, 364, 0, 20],
  ],
  ["or the lines", { windowWidth: 380 }, [0, 380, 0, 10]],
] satisfies [string, Partial<LayoutInputs>, number[]][])("%s", (_, inputs, expected) => {
  const layout = pageLayout({ ...usual, ...inputs });
  // Besides failing the test, this narrows the union so that the format can be read.
  if (layout.strategy === ":too-narrow") throw new Error("No room for the page");
  const { format, "left-space": left, "comments-area": right } = layout;
  expect([left.width, format.page.width, right.width, format["font-size"]].map(Math.round)).toEqual(expected);
});

test("sidebars can leave too little for any page", () => {
  const layout = pageLayout({ ...usual, windowWidth: 800, isLeftPinned: true, isRightPinned: true });
  expect(layout).toEqual({ strategy: ":too-narrow" });
});
