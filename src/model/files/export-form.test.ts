import { expect, test } from "vitest";
import { type ExportForm, markingRequest } from "./export-form";

test.each<[ExportForm, string, boolean]>([
  [{ "change-marking": ":none", "show-stars?": true }, ":hide", false],
  [{ "change-marking": ":screen", highlight: ":by-blue", "show-stars?": false }, ":by-type", true],
  [{ "change-marking": ":custom", highlight: ":by-blue", "show-stars?": false }, ":by-blue", false],
])("the marks of %o", (form, colors, hasStars) => {
  expect(markingRequest(form, { colors: ":by-type", "stars?": true })).toMatchObject({
    "change-colors": colors,
    "revision-indicators?": hasStars,
  });
});
