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
  [
    "<table><tr><th><p>Name</p></th>\n <th>Age</th></tr><tr><td><b>Ann</b></td><td></td></tr></table>",
    [
      [":general", { t: "Name | Age" }, undefined],
      [":general", { t: "Ann |", ms: [{ start: 0, end: 3, marks: { b: true } }] }, undefined],
    ],
  ],
  [
    '<figure><p><img src="a" alt="Dot"></p><figcaption><p>A dot</p></figcaption></figure>',
    [[":image", { t: "A dot" }, undefined]],
  ],
  ['<img src="data:image/png;base64,AA" alt="Dot"><hr>', []],
])("%s", (html, expected) => {
  expect(htmlToParagraphs(html).map((each) => [each.kind, each.content, each["checked?"]])).toEqual(expected);
});

test("titles and signatures keep their side of the page", () => {
  const html =
    '<p style="text-align:center">* * *</p><div align="right">Yours,<p>J.</p><p style="text-align:start">PS</p></div>' +
    '<table align="center"><tr><td>Age</td></tr></table>';
  expect(htmlToParagraphs(html).map(({ content, format }) => [content?.t, format?.align])).toEqual([
    ["* * *", ":center"],
    ["Yours,", ":right"],
    ["J.", ":right"],
    ["PS", undefined],
    ["Age", undefined],
  ]);
});

test("a line break begins a further line of its paragraph, and two leave a space", () => {
  const lines = htmlToParagraphs("<p>One<br>two<br></p><p>three<br><br>four</p>");
  expect(lines.map(({ content, format }) => [content?.t, format?.top])).toEqual([
    ["One", undefined],
    ["two", 0],
    ["three", undefined],
    ["four", undefined],
  ]);
});
