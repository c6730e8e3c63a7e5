import type { RichText } from "@model/document/rich-text";
import { applyTextChange } from "@model/operations/text/text-change";
import { expect, test } from "vitest";
import { editChange, textAfter, textForModel } from "./edited-text";

const value: RichText = {
  t: "Their is a big dog* hear.",
  ms: [
    { start: 11, end: 14, marks: { b: true } },
    { start: 18, end: 19, marks: { footnote: "note" } },
  ],
};
const given = textForModel(value);

test("marks and footnotes between two edits stay", () => {
  const edited = applyTextChange(value, editChange(value, "There is a big dog[__footnote__] here."));
  expect(edited).toEqual({ ...value, t: "There is a big dog* here." });
});

test.each([
  ["__OK__", given],
  [' "__OK__". ', given],
  ["", undefined],
  ["It is fine, so: __OK__", undefined],
  ["There is a big dog here.", undefined],
  ['"A dog[__footnote__]."', "A dog[__footnote__]."],
  ["A dog[__footnote__]\n\nis here.\n", "A dog[__footnote__] is here."],
  ["Here is the corrected text:\n\n```\nA dog[__footnote__].\n```", "A dog[__footnote__]."],
])("the answer %j", (answer, text) => expect(textAfter(given, answer)).toBe(text));

test.each([
  ["No changes needed.", false, undefined],
  ["No changes needed.", true, undefined],
  ["Il ne courait jamais deux fois : une règle que sa mère lui avait apprise.", true, "same"],
  ["One rule:\nnever run twice, which his mother had taught him.", false, "same"],
])("in place of a paragraph, %j (free: %s)", (answer, isFree, expected) => {
  const rule = "He had one rule: never run twice, which his mother had taught him by the sea.";
  expect(textAfter(rule, answer, isFree)).toBe(expected && answer.replace("\n", " "));
});

test.each(["He said:\nHello, how are you?", "Here is the translation:\nHe said:\nHello, how are you?"])(
  "a translated paragraph keeps its first line in %j",
  (answer) => {
    const given = "Er sagte:\nHallo, wie geht es dir?";
    expect(textAfter(given, answer, true)).toBe("He said:\nHello, how are you?");
  },
);
