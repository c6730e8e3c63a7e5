import { dict, dictById, equal, lookup, setOf } from "@model/data";
import { makeScript } from "@model/document/fixtures";
import { newParagraph } from "@model/document/new-paragraph";
import {
  childOrder,
  type Document,
  mainOrder,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { copyDocumentWithIds } from "@model/document/structure-template";
import { expect, test } from "vitest";
import { applyDocumentOperations } from "../applying/document-operations";
import { transformOpLists } from "../transform";
import type { DocumentOperation } from "../types";
import { outlineFromTemplate, renderParagraphPlaceholders } from "./apply-template";
import { spansLockedPages, splitLockedParagraphs, splitParagraphOp } from "./paragraph-ops";
import { stashParagraphsOps, unstashOps } from "./stash";

const documentOf = (paragraphs: readonly Paragraph[], rest: Partial<Document> = {}) => ({
  document: { paragraphs: dictById(paragraphs), "paragraph-order": paragraphs.map(({ id }) => id), ...rest },
});

test("a split moves the text behind the offset with its marks", () => {
  const ms = [{ start: 1, end: 3, marks: { b: true } as const }];
  const image = newParagraph(":image", { content: { t: "abcd", ms }, "locked-page": { base: 3 } });
  const state = documentOf([image]);
  const after = applyDocumentOperations(state, [splitParagraphOp(mainOrder, image, 2)]);
  expect(orderParagraphs(after)).toMatchObject([
    { kind: ":image", content: { t: "ab", ms: [{ start: 1, end: 2 }] } },
    { kind: ":general", content: { t: "cd", ms: [{ start: 0, end: 1 }] }, "locked-page": { base: 3 } },
  ]);
});

test("paragraphs are cut where locked pages end", () => {
  const lines = [newParagraph(":action", { content: { t: "One. Two." } }), newParagraph(":action")];
  const state = documentOf(lines, { production: { "page-lock-level": 1 } });
  const [first, second] = lines.map(({ id }) => id) as [string, string];
  const page = { base: 2 };
  const [breaks, operations] = splitLockedParagraphs(state, mainOrder, [
    { "paragraph-id": first, offset: 4, "page*": page },
    { "paragraph-id": second, offset: 0, "page*": page },
  ]);
  const after = applyDocumentOperations(state, operations);
  const splitId = lookup(breaks, first)?.["split-id"];
  expect(orderIds(after)).toEqual([first, splitId, second]);
  expect(paragraphById(after, splitId)).toMatchObject({
    content: { t: "Two." },
    "locked-page": page,
    "lock-split-from": first,
  });
  expect(lookup(breaks, second)).not.toHaveProperty("split-id");
  expect(spansLockedPages(after, [first, second])).toBe(true);
  expect(spansLockedPages(after, [splitId!, second])).toBe(false);
  expect(spansLockedPages(documentOf(lines), [first, second])).toBeUndefined();
});

test("the first line of a note came from there, not from the top of the text", () => {
  const line = newParagraph(":general");
  const note = newParagraph(":document/note", { "paragraph-order": [line.id] });
  const state = documentOf([note, line], { "paragraph-order": [], notes: [note.id] });
  const options = { "order-path": childOrder(note.id), "move-ids": [line.id], now: new Date(0) };
  expect(stashParagraphsOps(state, { "beat-ids": setOf() }, options)[0]["after-id"]).toBe(note.id);
});

test("what was stashed comes back where it was, without a beat that is taken", () => {
  const made = makeScript({ seed: 5, paragraphs: 60 });
  const ids = orderIds(made).slice(10, 20);
  const heading = newParagraph(":scene", { "beat-id": "beat" });
  let state = documentOf([...orderParagraphs(made), heading]);
  ids.push(heading.id);
  const [item, insert, move] = stashParagraphsOps(
    state,
    { "beat-ids": setOf(["beat"]) },
    { "move-ids": ids, now: new Date(0) },
  );
  const before = state;
  state = applyDocumentOperations(state, [insert, move!]);
  expect(orderIds(state, childOrder(item.id))).toEqual(ids);
  expect(item["after-id"]).toBe(orderIds(before)[9]);

  const taken = newParagraph(":scene", { "beat-id": "beat" });
  state = applyDocumentOperations(state, [
    [":insert-paragraphs-after", { path: mainOrder, paragraphs: [taken] }],
  ]);
  const operations = unstashOps(state, {
    "stash-item-id": item.id,
    "order-path": mainOrder,
    "after-id": item["after-id"],
  });
  state = applyDocumentOperations(state, operations!);
  expect(orderIds(state).slice(11, 22)).toEqual(ids);
  expect(paragraphById(state, heading.id)?.["beat-id"]).toBeNull();
  expect(orderIds(state, [":document", ":stash"])).toEqual([]);
  expect(unstashOps(state, { "stash-item-id": item.id, "order-path": mainOrder })).toBeUndefined();
});

test("a scene written in a stash item comes along when a co-writer brings that back", () => {
  const [line, fresh] = [newParagraph(":scene"), newParagraph(":scene")];
  const options = { "move-ids": [line.id], now: new Date(0) };
  const [item, ...stashing] = stashParagraphsOps(documentOf([line]), { "beat-ids": setOf() }, options);
  const state = applyDocumentOperations(documentOf([line]), stashing as DocumentOperation[]);
  const place = { path: childOrder(item.id)!, "after-paragraph-id": line.id };
  const writing: DocumentOperation = [":insert-paragraphs-after", { ...place, paragraphs: [fresh] }];
  const returning = unstashOps(state, { "stash-item-id": item.id, "order-path": mainOrder })!;
  const [, late] = transformOpLists([writing], returning);
  expect(orderIds(applyDocumentOperations(state, [writing, ...late.flat()]))).toEqual([line.id, fresh.id]);
});

test.each([[0], [1], [2], [0, 2]])("stashed lines return around those that are back (%#)", (...backs) => {
  const lines = ["top", "a", "b", "c", "end"].map((t) => newParagraph(":general", { content: { t } }));
  const ids = lines.slice(1, 4).map(({ id }) => id);
  const [item, ...stashing] = stashParagraphsOps(
    documentOf(lines),
    { "beat-ids": setOf() },
    { "move-ids": ids, now: new Date(0) },
  );
  const from = childOrder(item.id);
  let state = applyDocumentOperations(documentOf(lines), stashing as DocumentOperation[]);
  let above = lines[0]!.id;
  for (const back of backs) {
    const move = { "from-path": from, "to-path": mainOrder, "to-id": above, "paragraph-ids": [ids[back]!] };
    state = applyDocumentOperations(state, [[":paragraphs/move", move]]);
    above = ids[back]!;
  }
  const place = { "stash-item-id": item.id, "order-path": mainOrder, "after-id": item["after-id"] };
  const returned = applyDocumentOperations(state, unstashOps(state, place)!);
  expect(orderIds(returned)).toEqual(lines.map(({ id }) => id));
});

test("placeholders become plain text with the marks that they had", () => {
  const data = dict([
    ["title", "Tom & Jerry"],
    ["again", "{{ again }}"],
  ]);
  const render = (t: string) =>
    renderParagraphPlaceholders(
      data,
      newParagraph(":action", { content: { t, ms: [{ start: 3, end: 6, marks: { b: true } }] } }),
    ).paragraph.content;
  expect(render("In {{title}}, {{ unknown }} and {{again}}.")).toEqual({
    t: "In Tom & Jerry, {{ unknown }} and {{ again }}.",
    ms: [{ start: 3, end: 14, marks: { b: true } }],
  });
  expect(render("In {{title}}\n")?.t).toBe("In {{title}}\n");
});

test("a template of a whole script makes an independent copy", () => {
  const made = makeScript({ seed: 8, pages: 10 });
  const template = copyDocumentWithIds(made, {
    "include-outline?": true,
    "include-content?": true,
    "include-notes?": true,
    "include-main-order?": true,
    app: "kestranepro",
  });
  const { beats = [], notes = [], "main-order": lines = [] } = template;
  expect(lines.map(({ content }) => content?.t)).toEqual(
    orderParagraphs(made).map(({ content }) => content?.t),
  );
  expect(lines.filter(({ id }) => paragraphById(made, id))).toEqual([]);
  expect(lines.flatMap((line) => line["beat-id"] ?? [])).toEqual(beats.map(({ id }) => id));
  expect(notes.every(({ paragraphs = [] }) => paragraphs.length > 0)).toBe(true);
  expect(beats.every(({ role, "scene-kind": kind }) => role && kind === ":scene")).toBe(true);

  const operations = outlineFromTemplate(documentOf([]), beats, { app: "kestranepro" });
  const state = applyDocumentOperations(documentOf([], { outline: { beats: [] } }), operations!);
  expect(
    equal(
      orderParagraphs(state).map((line) => line["beat-id"]),
      orderIds(state, [":document", ":outline", ":beats"]),
    ),
  ).toBe(true);
});
