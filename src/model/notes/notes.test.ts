import { dict, setIn, size } from "@model/data";
import { formatCitations } from "@model/document/citations/citations";
import { type NewFields, newParagraph } from "@model/document/new-paragraph";
import { childOrder, mainOrder, orderParagraphs, paragraphById } from "@model/document/paragraph";
import { footnoteIds } from "@model/document/paragraph-text";
import { layMarks } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { exactOperations } from "@model/operations/making/exact-operations";
import { type HoldsOutline, insertOp, newBeatOps, type Operations } from "@model/outline/beat-ops";
import { expect, test } from "vitest";
import { conversationOf } from "./conversation";
import { beatForNoteOps, moveToScriptOps, turnIntoNoteOps } from "./conversions";
import { footnotesPath, newFootnoteOps, orphanedFootnoteIds, webpageReference } from "./footnotes";
import { bodyOf, insertBlockOps, newNoteOps, removeNoteOps } from "./note-ops";
import { citationBlock, importHighlightsOps, quotationText } from "./quotations";

const line = (t: string, fields?: NewFields) => newParagraph(":general", { content: { t }, ...fields });

class Draft {
  state: HoldsOutline = {
    "env-info": { app: "plumetta" },
    document: { paragraphs: dict(), "paragraph-order": [] },
  };

  edit(operations: Operations): void {
    this.state = applyDocumentOperations(this.state, exactOperations(this.state, operations));
  }

  note(fields: NewFields, ...body: readonly ReturnType<typeof line>[]) {
    const { note, ops } = newNoteOps(fields, body);
    this.edit(ops);
    return note;
  }

  texts = (id: string) =>
    bodyOf(this.state, id).map((each) =>
      each.kind === ":citation" ? quotationText(this.state, each.id) : each.content?.t,
    );
}

test("highlights come as whole sentences, once, and go with their source", () => {
  const draft = new Draft();
  const text = layMarks(
    layMarks({ t: "One a. Two b. Three. Four." }, [4, 10], { highlight: "red" }),
    [21, 23],
    { highlight: "blue" },
  );
  const note = draft.note({ "note-type": ":source" }, line("Mine"));
  const source = draft.note(
    { "note-type": ":source-content", "source-id": note.id },
    line("", { content: text, page: 12 }),
  );
  for (const _ of [1, 2]) draft.edit(importHighlightsOps(draft.state, source, note.id));
  expect(draft.texts(note.id)).toEqual(["Mine", "“One a. Two b.”", "“Four.”", ""]);
  expect(bodyOf(draft.state, note.id)[1]?.pages).toEqual([12, 12]);
  draft.edit(removeNoteOps(draft.state, note.id));
  expect(size(draft.state.document!.paragraphs)).toBe(0);
});

test.each([
  ["It <rose by 3.5 per cent in the U.S. too>. Then it fell.", "It rose by 3.5 per cent in the U.S. too."],
  ["It <rose> by 3.5 per cent. Then it fell.", "It rose by 3.5 per cent."],
  [
    "A. Smith et al. (2014) saw <trees> (Fig. 3) here. It rained.",
    "A. Smith et al. (2014) saw trees (Fig. 3) here.",
  ],
  ["He said “no.” Then he <left>.¹² It rained.", "Then he left.¹²"],
])("of %j this is quoted: %s", (marked, quoted) => {
  const draft = new Draft();
  const [start, end] = [marked.indexOf("<"), marked.indexOf(">") - 1];
  const text = layMarks({ t: marked.replace(/[<>]/g, "") }, [start, end], { highlight: "red" });
  const note = draft.note({ "note-type": ":source" });
  const source = draft.note({ "note-type": ":source-content" }, line("", { content: text }));
  draft.edit(importHighlightsOps(draft.state, source, note.id));
  expect(draft.texts(note.id)[0]).toBe(`“${quoted}”`);
});

test("highlights that are imported again leave what is written between them", () => {
  const draft = new Draft();
  const marked = (...ranges: readonly (readonly [number, number])[]) =>
    ranges.reduce((value, range) => layMarks(value, range, { highlight: "red" }), {
      t: "One. Two. Three. Four. Five.",
    });
  const note = draft.note({ "note-type": ":source" });
  const page = line("", { content: marked([0, 3], [17, 20]) });
  const source = draft.note({ "note-type": ":source-content", "source-id": note.id }, page);
  draft.edit(importHighlightsOps(draft.state, source, note.id));
  const [one, four] = bodyOf(draft.state, note.id);
  draft.edit([insertOp(childOrder(note.id), one!.id, [line("Why one?")])]);
  draft.edit([insertOp(childOrder(note.id), four!.id, [line("Why four?")])]);
  const again = (...ranges: readonly (readonly [number, number])[]) => {
    const content = marked(...ranges);
    const highlighted = setIn(draft.state, [":document", ":paragraphs", page.id, ":content"], content);
    draft.state = highlighted as HoldsOutline;
    draft.edit(importHighlightsOps(draft.state, source, note.id));
    return draft.texts(note.id);
  };
  expect(importHighlightsOps(draft.state, source, note.id)).toEqual([]);
  expect(again([0, 7], [17, 20])).toEqual(["“One. Two.”", "Why one?", "“Four.”", "Why four?", ""]);
  expect(again([0, 7], [23, 26])).toEqual(["“One. Two.”", "Why one?", "Why four?", "“Five.”", ""]);
});

const long = "forty characters are too many for a title";
const first = "Forty characters are too many for…";

test.each([
  ["words name the note and become a link", ["the old bed"], [4, 11], "", "Old bed", ["the old bed"], [""]],
  ["further paragraphs move", ["Silt", "More"], undefined, "", "Silt", ["Silt"], ["More", ""]],
  ["a long one stays and is the link", [long], undefined, "", first, [long], [""]],
  ["long ones leave their first words", [long, "More"], undefined, "", first, [first], [long, "More", ""]],
  ["a typed title stays behind", ["", "More"], undefined, "Typed", "Typed", ["Typed"], ["", "More", ""]],
] as const)("turning a selection into a note: %s", (_, lines, range, typedTitle, title, left, moved) => {
  const draft = new Draft();
  const body = lines.map((t) => line(t));
  const { id } = draft.note({}, ...body);
  const selection = { "note-id": id, "paragraph-ids": body.map((each) => each.id), range };
  const { note, ops } = turnIntoNoteOps(draft.state, selection, { typedTitle });
  draft.edit(ops);
  expect([note.title?.t, draft.texts(id), draft.texts(note.id)]).toEqual([title, left, moved]);
  expect(bodyOf(draft.state, id)[0]?.content?.ms?.[0]?.marks["paragraph-link"]).toBe(note.id);
});

test("a note becomes a sub-beat, and its text goes under that heading without its links", () => {
  const draft = new Draft();
  const { beat, ops } = newBeatOps(draft.state, { "connect?": true, "scene-kind": ":heading-2" });
  draft.edit(ops);
  const linked = line("", { content: layMarks({ t: "Silt" }, [0, 4], { "paragraph-link": beat.id }) });
  const { id } = draft.note({}, linked);
  const source = newParagraph(":general", { metadata: { csljson: { title: "Rivers" } } });
  const block = citationBlock(source, [[line("Mud."), line("Sand.")], [line("Clay.")]]);
  draft.edit(insertBlockOps(childOrder(id), linked.id, block));
  draft.edit(beatForNoteOps(draft.state, beat.id, { "note-id": id }));
  const works = [[webpageReference(source.metadata)], []];
  draft.edit(
    moveToScriptOps(draft.state, id, orderParagraphs(draft.state)[1]!.id, () => works.shift() ?? []),
  );
  expect(orderParagraphs(draft.state).slice(1)).toMatchObject([
    { kind: ":heading-3" },
    { id: linked.id, content: { t: "Silt" } },
    { kind: ":quote", content: { t: "“Mud.[...] Sand.”*" } },
    { kind: ":quote", content: { t: "“Clay.”" } },
  ]);
  expect(draft.texts(id)).toEqual([""]);
  const [footnote] = orderParagraphs(draft.state, footnotesPath);
  expect(footnoteIds(orderParagraphs(draft.state))).toEqual([footnote?.id]);
  expect(bodyOf(draft.state, footnote!.id)).toMatchObject([{ metadata: source.metadata }]);
});

test("deleting a spare note of a card leaves the card's link to the other", () => {
  const draft = new Draft();
  const kept = draft.note({}, line(""));
  const { beat, ops } = newBeatOps(draft.state, { fields: { "note-id": kept.id } });
  draft.edit(ops);
  draft.edit(removeNoteOps(draft.state, draft.note({ "card-id": beat.id }, line("")).id));
  expect(paragraphById(draft.state, beat.id)?.["note-id"]).toBe(kept.id);
});

test("a footnote is an orphan only when no paragraph anywhere holds its marker", () => {
  const draft = new Draft();
  const [shown, aside, lost] = ["a", "b", "c"].map((text) => newFootnoteOps([], text));
  const marker = (footnote: string) => line("", { content: layMarks({ t: "*" }, [0, 1], { footnote }) });
  draft.edit([...shown!.ops, ...aside!.ops, ...lost!.ops, insertOp(mainOrder, null, [marker(shown!.id)])]);
  draft.edit([insertOp(childOrder(draft.note({}).id), null, [marker(aside!.id)])]);
  expect(orphanedFootnoteIds(draft.state)).toEqual([lost!.id]);
});

test("a question's context begins with the passage that its note came from", () => {
  const draft = new Draft();
  const passage = line("Silt builds up.", { "ai-answer?": true });
  const first = draft.note({ title: { t: "Rivers" } }, line("Why?"), passage, line("Later"));
  const second = draft.note(
    { title: { t: "Silt" }, origin: { "note-id": first.id, "paragraph-id": passage.id } },
    line(""),
  );
  expect(conversationOf(draft.state, paragraphById(draft.state, second.id)!)).toEqual([
    { role: "user", content: expect.stringMatching(/Rivers\s+Why\?$/) },
    { role: "assistant", content: "Silt builds up." },
    { role: "user", content: expect.stringMatching(/^#+ Silt$/) },
  ]);
});

const work = (title: string, more = {}) => ({
  csljson: {
    title,
    author: [{ family: "Reed", given: "Tom" }],
    issued: { "date-parts": [[2020, 3, 4]] },
    ...more,
  },
});

test.each([
  [":apa", [work("Silt"), work("Mud")], "(Reed, 2020b; Reed, 2020a)"],
  [":mla", [work("Silt"), work("Mud")], "(Reed, Silt; Reed, Mud)"],
  [":apa", [work("Silt", { author: [], editor: [{ family: "Hale" }] })], "(Hale, 2020)"],
])("a citation in the style %s tells works apart", (style, items, expected) => {
  expect(formatCitations(items, style)).toBe(expected);
});
