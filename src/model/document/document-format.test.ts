import { dict, type Keyword, lookup, setIn, size } from "@model/data";
import { expect, test } from "vitest";
import { effectiveFormat, formatForFlavor, guessFlavor, paragraphFormat } from "./document-format";
import { elementKindList, elementKindTable } from "./element-kinds";
import { elementChoices, kindByShortcutKey, kindByShortcutNumber, nextKind } from "./kinds-by-template";
import { imagePrintSize, imageScaleFactor } from "./lines/image-size";
import type { Document } from "./paragraph";

const empty: Document = { paragraphs: dict(), "paragraph-order": [] };

const elements = (app: string, document: Document = empty) => {
  const format = effectiveFormat({ document, "env-info": { app } });
  return (kind: Keyword) => lookup(format.elements, kind);
};

test("every kind takes the line length and alignment of the page that it lacks", () => {
  expect(size(elementKindTable)).toBe(27);
  const screenplay = elements("kestranepro");
  expect(screenplay(":action")).toMatchObject({ label: "Action", "max-chars": 60, align: ":left" });
  expect(screenplay(":dual")).toMatchObject({ "max-chars": 60 });
  expect(screenplay(":transition")).toMatchObject({ "max-chars": 56, align: ":right" });
  expect(size(formatForFlavor("plumetta").elements)).toBe(16);
  expect(elements("plumetta")(":heading-3")).toMatchObject({ "max-chars": 65 });
});

test("a document's own settings win", () => {
  const kind = ":7f3a" as Keyword;
  let document = setIn(empty, [":format", ":page"], { lines: 50, "max-chars": 70 });
  document = setIn(document, [":format", ":elements", ":scene", ":top"], 2);
  document = setIn(document, [":custom-elements", kind], { label: "Lyrics", indent: 4 });
  const own = elements("kestranepro", document);
  expect(own(":action")?.["max-chars"]).toBe(70);
  expect(own(":character")?.["max-chars"]).toBe(38);
  expect(own(":scene")).toMatchObject({ top: 2, "upper-case?": true });
  expect(own(kind)).toEqual({
    label: "Lyrics",
    top: 1,
    indent: 4,
    "may-be-last?": true,
    "upper-case?": false,
    "max-chars": 60,
    align: ":left",
  });
  expect(elementChoices(document, "kestranepro").at(-1)).toEqual({ kind, label: "Lyrics" });
  const deleted = setIn(document, [":custom-elements", kind, ":deleted-at"], new Date());
  expect(elementChoices(deleted, "kestranepro")).toHaveLength(7);
  expect(elements("kestranepro", deleted)(kind)?.indent).toBe(4);
});

test("settings that undo left empty don't count", () => {
  const document = setIn(empty, [":format"], {
    page: { "max-chars": null },
    elements: { scene: { top: null } },
  });
  const format = effectiveFormat({ document, "env-info": { app: "kestranepro" } });
  expect(format.page["max-chars"]).toBe(60);
  const own = { "page-break?": null, top: null } as never;
  expect(paragraphFormat(format, { kind: ":scene", format: own })).toMatchObject({ top: 1 });
});

test("one paragraph of plain text makes a document", () => {
  const paragraphs = dict([
    ["a", { id: "a", kind: ":action" as Keyword }],
    ["b", { id: "b", kind: ":general" as Keyword }],
  ]);
  expect(guessFlavor({ document: { paragraphs, "paragraph-order": ["a"] } })).toBe("kestranepro");
  expect(guessFlavor({ document: { paragraphs, "paragraph-order": ["a", "b"] } })).toBe("plumetta");
});

test("kinds in menus, and what follows them", () => {
  expect(elementKindList([":parens", ":dual", ":novel-chapter"])).toEqual([
    { kind: ":parens", label: "Parenthetical", "short-label": "Parens", num: 4, char: "p" },
    { kind: ":dual", label: "Dual Dialogue", "short-label": "Dual" },
    { kind: ":novel-chapter" },
  ]);
  expect([kindByShortcutNumber(1), kindByShortcutKey("e"), kindByShortcutKey("1")]).toEqual([
    ":scene",
    ":end-act",
    undefined,
  ]);
  expect(nextKind(null, ":action")).toBe(":action");
  expect(nextKind(null, ":quote", { "plumetta?": true })).toBe(":general");
  expect(nextKind(dict([[":action", ":character"]]), ":action")).toBe(":character");
  expect(nextKind(null, ":novel-chapter")).toBe(":novel-general");
});

test("pictures fit the page", () => {
  expect(imageScaleFactor([2736, 100])).toBeCloseTo(0.5);
  expect(imageScaleFactor([1000, 900])).toBeCloseTo(820.8 / 900);
  expect(imageScaleFactor([1000, 800])).toBeUndefined();
  expect(imagePrintSize([1200, 600])).toEqual({ px: [576, 288], lines: 18, characters: 60 });
  expect(imagePrintSize([100, 10]).lines).toBe(1);
});
