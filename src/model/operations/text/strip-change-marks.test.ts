import { dict } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { RichText } from "@model/document/rich-text";
import { expect, test } from "vitest";
import { plainOperation, plainParagraph } from "./strip-change-marks";

const marked = (t: string): RichText => ({
  t,
  ms: [{ start: 0, end: t.length, marks: { by: "ada", ins: true } }],
});
const plain = (t: string): RichText => ({ t, ms: [{ start: 0, end: t.length, marks: { by: "ada" } }] });

test("no change mark leaves the window, also not with a line's translations", () => {
  const line = newParagraph(":dialogue", {
    content: marked("No."),
    translations: dict([["german", marked("Nein.")]]),
  });
  const unmarked = { ...line, content: plain("No."), translations: dict([["german", plain("Nein.")]]) };
  const params = { "after-paragraph-id": null };
  expect(plainOperation([":insert-paragraphs-after", { ...params, paragraphs: [line] }])).toEqual([
    ":insert-paragraphs-after",
    { ...params, paragraphs: [unmarked] },
  ]);
  expect(plainParagraph(unmarked)).toBe(unmarked);
});
