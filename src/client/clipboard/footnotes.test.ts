import { markdownToParagraphs } from "@model/files/markdown-reader";
import { expect, test } from "vitest";
import { markdownFootnotes } from "./footnotes";

const read = (text: string) => markdownFootnotes(markdownToParagraphs(text, ":general"));

test("footnotes of Markdown get their markers; what nothing refers to stays text", () => {
  const [text, other, first, second] = read(
    "One.[^1] **Two**.[^note]\n\n[^1]: See *Hale*.\n[^note]: B.\n[^3]: C.",
  );
  expect(text?.content).toEqual({
    t: "One.* Two.*",
    ms: [
      { start: 4, end: 5, marks: { footnote: first?.id } },
      { start: 6, end: 9, marks: { b: true } },
      { start: 10, end: 11, marks: { footnote: second?.id } },
    ],
  });
  expect([first?.kind, first?.content]).toEqual([
    ":footnote",
    { t: "See Hale.", ms: [{ start: 4, end: 8, marks: { i: true } }] },
  ]);
  expect([second?.content?.t, other?.content?.t]).toEqual(["B.", "[^3]: C."]);
});
