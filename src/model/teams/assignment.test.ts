import { dict, encode } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import type { Marks } from "@model/document/rich-text";
import { expect, test } from "vitest";
import { assignmentDocument } from "./assignment";

const holding = (paragraphs: readonly Paragraph[]) =>
  dict(paragraphs.map((each) => [each.id, each] as const));
const marked = (t: string, marks: Marks) => ({ t, ms: [{ start: 0, end: t.length, marks }] });

const noteLine = newParagraph(":general", { content: { t: "NOTE" } });
const note = newParagraph(":document/note", { title: { t: "NOTE" }, "paragraph-order": [noteLine.id] });
const beat = newParagraph(":outline/beat", {
  title: { t: "TITLE" },
  content: { t: "SYNOPSIS" },
  "note-id": note.id,
});
const footnote = newParagraph(":general", { content: { t: "FOOTNOTE" } });
const alternate = newParagraph(":action", { content: { t: "PRIVATE" } });
const stashed = newParagraph(":action", { content: { t: "PRIVATE" } });
const scene = newParagraph(":scene", {
  content: marked("SCRIPT", { footnote: footnote.id }),
  "beat-id": beat.id,
});
const action = newParagraph(":action", {
  content: marked("SCRIPT", { b: true, comment: "PRIVATE", by: "PRIVATE", "paragraph-link": note.id }),
  alts: [alternate.id],
});
const draft: Document = {
  paragraphs: holding([noteLine, note, beat, footnote, alternate, stashed, scene, action]),
  "paragraph-order": [scene.id, action.id],
  notes: [note.id],
  footnotes: [footnote.id],
  stash: [stashed.id],
  outline: { beats: [beat.id] },
};
const firstLine = newParagraph(":scene");
const blank: Document = { paragraphs: holding([firstLine]), "paragraph-order": [firstLine.id] };

test.each([
  [{ "main-order?": true, "beat-content?": true, "notes?": true }, "FOOTNOTE NOTE SCRIPT SYNOPSIS TITLE"],
  [{ "main-order?": true, "beat-content?": true }, "FOOTNOTE SCRIPT SYNOPSIS TITLE"],
  [{ "notes?": true }, "NOTE TITLE"],
  [{}, "TITLE"],
])("with %o a student gets %s, and no id of anything else", (handedOut, words) => {
  const copy = assignmentDocument(draft, handedOut, blank);
  const text = encode(copy);
  expect([...new Set(text.match(/[A-Z]{4,}/g))].sort().join(" ")).toBe(words);
  const leftOut = [alternate, stashed, ...("notes?" in handedOut ? [] : [note])];
  expect(leftOut.filter(({ id }) => text.includes(id))).toEqual([]);
});

test("without the script each beat heads an empty line, and without beats there is still one to write in", () => {
  const lines = (of: Document) => orderParagraphs({ document: assignmentDocument(of, {}, blank) });
  expect(lines(draft)).toMatchObject([{ kind: ":scene", content: { t: "" }, "beat-id": beat.id }]);
  expect(lines({ ...draft, "paragraph-order": [action.id] })).toEqual([firstLine]);
});

test("a footnote still knows the works that it cites, and where in them", () => {
  const cited = {
    "reference/kind": ":zotero",
    "reference-ids": ["A1"],
    prefix: { t: "see" },
    locator: { t: "12" },
    suffix: { t: "below" },
  } as const;
  const paragraphs = holding([scene, action, beat, { ...footnote, ...cited }]);
  const document = assignmentDocument({ ...draft, paragraphs }, { "main-order?": true }, blank);
  expect(orderParagraphs({ document }, [":document", ":footnotes"])).toMatchObject([cited]);
});
