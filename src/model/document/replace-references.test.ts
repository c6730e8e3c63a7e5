import { dict, equal } from "@model/data";
import { expect, test } from "vitest";
import { newParagraph } from "./new-paragraph";
import { replaceParagraphReferences } from "./replace-references";

const replacements = dict([
  ["a", { id: "A" }],
  ["b", { id: "B" }],
]);

test("a copy points to the copies", () => {
  const copied = replaceParagraphReferences(
    newParagraph(":document/note", {
      "beat-id": "a",
      "paragraph-order": ["b", "a"],
      refs: dict([
        ["a", true],
        ["b", false],
      ]),
      source: { "content-id": "b" },
      content: { t: "link", ms: [{ start: 0, end: 4, marks: { "paragraph-link": "a" } }] },
    }),
    replacements,
  );
  expect(copied).toMatchObject({
    "beat-id": "A",
    "paragraph-order": ["B", "A"],
    source: { "content-id": "B" },
    content: { ms: [{ marks: { "paragraph-link": "A" } }] },
  });
  expect(equal(copied.refs, dict([["A", true]]))).toBe(true);
});

test("a reference to nowhere stops the copy, the first one tells, or is dropped when that is allowed", () => {
  const ms = [
    { start: 0, end: 2, marks: { "paragraph-link": "x" } },
    { start: 2, end: 4, marks: { "paragraph-link": "x", b: true } },
  ] as const;
  const paragraph = newParagraph(":action", { "beat-id": "x", "card-id": "y", content: { t: "link", ms } });
  const copy = (fields: object, options = {}) =>
    replaceParagraphReferences({ ...paragraph, ...fields }, replacements, options);
  expect(() => copy({})).toThrow("Missing beat replacement");
  expect(() => copy({ "beat-id": "a" })).toThrow("Missing card replacement");
  expect(() => copy({ "beat-id": "a", "card-id": "b" })).toThrow("Missing paragraph link replacements");
  expect(copy({}, { "allow-missing-refs?": true })).toMatchObject({
    "beat-id": null,
    "card-id": null,
    content: { t: "link", ms: [{ start: 2, end: 4, marks: { b: true } }] },
  });
});
