// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { htmlToParagraphs } from "./html-reader";

test.each([
  [
    '<ul><li role="checkbox" aria-checked="true"><s>Done</s></li></ul>',
    [[":list-check", { t: "Done" }, true]],
  ],
  ['<ul><li><input type="checkbox">Open</li></ul>', [[":list-check", { t: "Open" }, false]]],
  ['<span style="font-weight: 600">Half</span>', [[":general", { t: "Half" }, undefined]]],
  ['<img src="data:image/png;base64,AA" alt="Dot"><hr>', []],
])("%s", (html, expected) => {
  expect(htmlToParagraphs(html).map((each) => [each.kind, each.content, each["checked?"]])).toEqual(expected);
});
