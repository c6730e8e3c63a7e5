import type { State } from "@client/core/state/state";
import { keyChord } from "@client/core/window/pressed-key";
import { dict, dictById } from "@model/data";
import { marked } from "@model/document/fixtures/marked";
import type { Paragraph } from "@model/document/paragraph";
import { joinAllRichTexts, type Marks } from "@model/document/rich-text";
import { expect, test } from "vitest";
import { caretMoveByLine, type Direction } from "../editor/caret-moves";
import { selectedParagraphsTrimmed } from "../selected-paragraphs";
import { changemarkDecorationAttrs, deleteMarksOf } from "./change-marks";
import { applyTextChangeTracked, changeMarkRanges } from "./change-ranges";
import { footnoteMarkersToText, restoreFootnoteMarkers } from "./footnote-markers";

test("deleted text is left out, and the rest knows where it stood", () => {
  expect(deleteMarksOf(marked("abcde", [0, 2, { del: true }], [3, 4, { del: true }]))).toMatchObject([
    { t: "ab", offset: 0 },
    { t: "d", offset: 1 },
  ]);
});

test("change marks are counted without the deleted text", () => {
  const content = applyTextChangeTracked({ t: "abcd" }, [
    { p: 2, d: "cd" },
    { p: 4, i: "ef" },
  ]);
  expect(changeMarkRanges({ content }, 0, 6)).toMatchObject({
    del: [[2, 4]],
    ins: [[2, 4]],
    "del-offset": 2,
  });
  expect(changeMarkRanges({ content }, 5, 6)).toMatchObject({ del: [], ins: [[3, 4]], "del-offset": 2 });
});

test.each<[Marks, object | undefined]>([
  [{ ins: "blue" }, { author: "owner", changemark: "ins", "prompt-id": null, revision: "blue" }],
  [
    { ins: true, del: true, by: "ann" },
    { author: "ann", changemark: "del", "prompt-id": null },
  ],
  [{ del: true, hidden: true }, { changemark: "hidden" }],
  [{ ins: true, hidden: true }, undefined],
  [{ ins: true, "un-changemark": true }, undefined],
])("the change mark of %j", (marks, expected) => {
  expect(changemarkDecorationAttrs(marked("a", [0, 1, marks]))[0]?.[1]).toEqual(expected);
});

test("texts are joined with their marks, and footnotes return to their placeholders", () => {
  const bold = marked("a", [0, 1, { b: true }]);
  expect(joinAllRichTexts("-", [bold, null, bold])).toEqual(
    marked("a-a", [0, 1, { b: true }], [2, 3, { b: true }]),
  );
  const original = marked("x*y*", [1, 2, { footnote: "f" }], [3, 4, { footnote: "g" }]);
  expect(footnoteMarkersToText({ content: original }).content).toEqual({ t: "x[footnote]y[footnote]" });
  expect(restoreFootnoteMarkers({ t: "a[footnote]b" }, original)).toEqual(
    marked("a*b", [1, 2, { footnote: "f" }]),
  );
});

const paragraphs = ["one", "t👍🏽", "", "four"].map(
  (t, k): Paragraph => ({ id: `${k}`, kind: ":general", content: { t } }),
);
const document = { paragraphs: dictById(paragraphs), "paragraph-order": paragraphs.map(({ id }) => id) };

test.each<[Direction, string, number, string, number]>([
  [":right", "0", 3, "1", 1],
  [":right", "1", 1, "1", 5],
  [":right", "1", 5, "2", 0],
  [":left", "2", 0, "1", 1],
  [":left", "0", 0, "0", 0],
  [":down", "3", 1, "3", 4],
])("a selection's end moves %s from %s:%i", (direction, id, offset, toId, toOffset) => {
  expect(
    caretMoveByLine(
      { document },
      { "paragraph-id": id, offset },
      [":document", ":paragraph-order"],
      direction,
    ),
  ).toMatchObject({ "paragraph-id": toId, offset: toOffset });
});

test("selected paragraphs are cut to the selection, without an end that it only touches", () => {
  const end = (id: string, offset: number) =>
    [id, { "paragraph-id": id, offset, line: 1, char: offset }] as const;
  const selected = dict<string, boolean | ReturnType<typeof end>[1]>([
    end("3", 0),
    ["2", true],
    ["1", true],
    end("0", 1),
  ]);
  const state: State = { document, edit: { selection: { selected } } };
  expect(selectedParagraphsTrimmed(state)?.map(({ content }) => content?.t)).toEqual(["ne", "t👍🏽", ""]);
});

test.each([
  ["z", "ctrl shift", "Mod-S-Z"],
  ["z", "ctrl mac", "C-Z"],
  ["1", "meta mac", "Mod-Num"],
  ["@", "shift", "@"],
  ["[", "alt", "["],
  [" ", "", "Space"],
  ["Shift", "shift", undefined],
])("the chord of %s with %s", (key, held, chord) => {
  const flags = Object.fromEntries(held.split(" ").map((name) => [`${name}?`, true]));
  expect(keyChord({ key, "key-code": 0, ...flags } as never)).toBe(chord);
});
