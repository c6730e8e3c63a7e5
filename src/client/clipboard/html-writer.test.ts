import { dict } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { expect, test } from "vitest";
import { paragraphsToHtml } from "./html-writer";

test("text leaves with its colours, and with what differs from the usual look of its kind", () => {
  const marks = [
    { start: 0, end: 1, marks: { "text-color": "#CC0000" } },
    { start: 1, end: 2, marks: { highlight: "#00FF00" } },
  ];
  const paragraphs = [
    newParagraph(":general", { content: { t: "abc", ms: marks }, format: { align: ":center" } }),
    newParagraph(":quote", { content: { t: "d" } }),
    newParagraph(":quote", { content: { t: "d" }, format: { top: 0 } }),
    newParagraph(":image", { "image-id": "e", content: { t: "f" }, format: { "page-break?": true } }),
  ];
  const elements = dict([[":general", { "line-height": 2 }] as const]);
  const options = { imageFolder: "", citationStyle: undefined, elements };
  expect(paragraphsToHtml(paragraphs, options)).toBe(
    '<p style="text-align:center;line-height:2"><span style="color:#CC0000">a</span>' +
      '<mark style="background:#00FF00">b</mark>c</p><blockquote>d<br>d</blockquote>' +
      '<figure style="page-break-before:always"><p><img src="/e" alt="f"></p><figcaption><p>f</p></figcaption></figure>',
  );
});

test("lists and quotations in Arabic have their signs on the right, and English among them on the left", () => {
  const paragraph = (kind: ":list" | ":quote", t: string, level = 0) =>
    newParagraph(kind, { content: { t }, "indent-level": level });
  const paragraphs = [
    paragraph(":list", "الخبز"),
    paragraph(":list", "Tea"),
    paragraph(":list", "Green", 1),
    paragraph(":quote", "البحر"),
    paragraph(":quote", "Sea"),
  ];
  const options = { imageFolder: "", citationStyle: undefined, elements: undefined };
  expect(paragraphsToHtml(paragraphs, options)).toBe(
    '<ul dir="rtl"><li>الخبز</li><li dir="ltr">Tea</li><ul dir="ltr"><li>Green</li></ul></ul>' +
      '<blockquote dir="rtl">البحر</blockquote><blockquote>Sea</blockquote>',
  );
});

test("a speech stands where the page has it, and Arabic begins on the right", () => {
  const paragraphs = [
    newParagraph(":character", { content: { t: "Ann" } }),
    newParagraph(":dialogue", { content: { t: "Hi." } }),
    newParagraph(":general", { content: { t: "البحر." } }),
  ];
  const options = { imageFolder: "", citationStyle: undefined, elements: undefined };
  expect(paragraphsToHtml(paragraphs, options)).toMatchInlineSnapshot(
    `"<p style="margin:12pt 0 0 5.08cm">ANN</p><p style="margin:0pt 0 0 2.54cm">Hi.</p><p dir="rtl">البحر.</p>"`,
  );
});

test("on paper cross-references lead to their lines, and in what is copied into the app", () => {
  const target = newParagraph(":heading-1", { content: { t: "Oil" } });
  const link = `https://a.example/drafts/abc?paragraph-id=${target.id}`;
  const see = newParagraph(":general", {
    content: { t: "See", ms: [{ start: 0, end: 3, marks: { link } }] },
  });
  const options = { imageFolder: "", citationStyle: undefined, elements: undefined };
  expect(paragraphsToHtml([target, see], { ...options, isWhole: true })).toBe(
    `<h1 id="line-${target.id}">Oil</h1><p id="line-${see.id}"><a href="#line-${target.id}">See</a></p>`,
  );
  expect(paragraphsToHtml([target, see], options)).toBe(`<h1>Oil</h1><p><a href="${link}">See</a></p>`);
});
