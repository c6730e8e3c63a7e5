import { expect, test } from "vitest";
import { notedCuts, suggestedCuts } from "./suggested-cuts";

const partOf = (paragraph: string) => `<w:document><w:p>${paragraph}</w:p></w:document>`;
const cut = (run: string) => `<w:del w:author="Ann"><w:r>${run}</w:r></w:del>`;

test.each([
  ["in a text box", cut("<w:pict><w:p><w:r><w:t>Aside.</w:t></w:r></w:p></w:pict>"), ["Ann: [Aside.]"]],
  ["that some programs write as text", cut("<w:t>Gone.</w:t>"), ["Ann: [Gone.]"]],
  ["in a formula", `<w:r><w:t>So </w:t></w:r>${cut("<m:oMath><m:t>x=1</m:t></m:oMath>")}`, ["Ann: So [x=1]"]],
  ["that was only an end of a paragraph", "<w:rPr><w:del/></w:rPr><w:r><w:t>Stays.</w:t></w:r>", []],
])("cut words %s are noted", (_, paragraph, noted) =>
  expect(suggestedCuts([partOf(paragraph)])).toEqual(noted),
);

test("the words of a footnote go with its reference", () => {
  const notes = ["1", "2"].map(
    (id) => `<w:footnote w:id="${id}"><w:p><w:r><w:t>Note ${id}.</w:t></w:r></w:p></w:footnote>`,
  );
  const text = partOf(`${cut('<w:footnoteReference w:id="2"/>')}<w:r><w:footnoteReference w:id="1"/></w:r>`);
  expect(suggestedCuts([text, `<w:footnotes>${notes.join("")}</w:footnotes>`])).toEqual(["Ann: [Note 2.]"]);
});

test("a long paragraph is read at once", () => {
  const pieces = [{ text: "She went home. " }, { text: "Yes. ", "cut-by": "Ann" }];
  const all = Array.from({ length: 100_000 }, () => pieces).flat();
  expect(notedCuts(all)).toEqual([`Ann: ${"[Yes. ]".repeat(100_000).trim()}`]);
});

const added = (run: string) => `<w:ins w:author="Ben"><w:r>${run}</w:r></w:ins>`;
const kept = "<w:r><w:t>She went home, and nobody saw her there again. </w:t></w:r>";

test.each([
  ["an addition", added("<w:t>Quickly.</w:t>"), ["Ben: {Quickly.}"]],
  [
    "one beside a cut",
    cut("<w:delText>Slowly</w:delText>") + added("<w:t>Surely.</w:t>"),
    ["Ann, Ben: [Slowly]{Surely.}"],
  ],
  [
    "what one adds and another cuts",
    `<w:ins w:author="Ben">${cut("<w:delText>Gone.</w:delText>")}</w:ins>`,
    ["Ann: [Gone.]"],
  ],
])("%s is noted with its sentence", (_, change, noted) => {
  expect(suggestedCuts([partOf(kept + change)])).toEqual(noted);
});

test("of a text that was written with tracking on, only cuts are noted", () => {
  const text = added("<w:t>All of this is new, from the first word to the last. </w:t>");
  expect(suggestedCuts([partOf(text + cut("<w:t>Gone.</w:t>"))])).toEqual(["Ann: [Gone.]"]);
});
