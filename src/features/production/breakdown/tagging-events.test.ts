import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { question } from "@client/core/views/queries";
import "@client/ui/overlays/prompt";
import { dict, dictById, type Keyword } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { type HoldsDocument, mainOrder, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import type { DocumentOperation } from "@model/operations/types";
import {
  changeCategoryOps,
  createTaggingOps,
  mergeTaggingsOps,
  tagWordsOps,
} from "@model/production/tagging-ops";
import { documentTaggings, taggedRanges, taggingTitle } from "@model/production/taggings";
import { expect, test } from "vitest";
import "./scene-events";
import "./selection-events";
import "./tagging-events";

test("an element leaves the scene in which it is removed, and only with its last one it goes", () => {
  const script = ["INT. KITCHEN", "A knife.", "EXT. PIER", "The knife."].map((t, index) =>
    newParagraph(index % 2 ? ":action" : ":scene", { content: { t } }),
  );
  const words = (index: number) => {
    const { id, content } = script[index]!;
    return {
      "paragraph-id": id,
      field: ":content",
      offset: content!.t.length - 6,
      length: 5,
      text: "knife",
    } as const;
  };
  let state = { document: { paragraphs: dictById(script), "paragraph-order": script.map(({ id }) => id) } };
  for (const step of [
    () => createTaggingOps("knife", "Props", words(1)),
    () => createTaggingOps("other", "Props", words(3)),
    () => mergeTaggingsOps(state, ["other"], "knife"),
  ])
    state = applyDocumentOperations(state, step());
  const edit = (index: number) => ({ "nav-outline": { "focus-scene-id": script[index]!.id } });
  const system = testSystem({ state: { ...state, edit: edit(0) } as State });
  const marked = () => orderParagraphs(system.state).map((each) => taggedRanges(each).length);
  const remove = event(":breakdown-mode/remove-tagging", { "tagging-id": "knife", "from-scene?": true });
  system.dispatch(remove);
  expect([marked(), documentTaggings(system.state).length]).toEqual([[0, 0, 0, 1], 1]);

  const last = testSystem({ state: { ...system.state, edit: edit(2) } as State });
  last.dispatch(remove);
  expect(documentTaggings(last.state)).toHaveLength(1);
  expect(last.ask(question(":ui.prompt/open"))).toMatchObject({
    then: event(":breakdown-mode/remove-tagging", { "tagging-id": "knife" }),
  });
});

test("an element that comes to the category of its namesake becomes one with it", () => {
  const line = newParagraph(":action", { content: { t: "Jon waits. JON yawns." } });
  let state = { document: { paragraphs: dictById([line]), "paragraph-order": [line.id] } };
  const words = { "paragraph-id": line.id, field: ":content", length: 3 } as const;
  for (const operations of [
    createTaggingOps("jon", "Cast", { ...words, offset: 0, text: "Jon" }),
    createTaggingOps("prop", "Props", { ...words, offset: 11, text: "JON" }),
    createTaggingOps("other", "Props", { ...words, offset: 15, length: 5, text: "yawns" }),
  ])
    state = applyDocumentOperations(state, operations);
  const system = testSystem({ state: state as State });
  system.dispatch(
    event(":breakdown-mode/set-tag-id", { "tagging-ids": ["prop", "other"], "tag-id": "Cast" }),
  );
  const marked = orderParagraphs(system.state).flatMap(taggedRanges);
  expect(marked.map((range) => range["tagging-id"])).toEqual(["jon", "jon", "other"]);
  expect(documentTaggings(system.state).map((each) => each["tag-id"])).toEqual(["Cast", "Cast"]);
});

test("only an element that is in the category now is a namesake, and one that stays there joins none", () => {
  const line = newParagraph(":action", { content: { t: "Jon waits. JON yawns. Jon." } });
  let state = { document: { paragraphs: dictById([line]), "paragraph-order": [line.id] } };
  const words = { "paragraph-id": line.id, field: ":content", length: 3, text: "Jon" } as const;
  for (const step of [
    () => createTaggingOps("role", "Cast", { ...words, offset: 0 }),
    () => changeCategoryOps(documentTaggings(state)[0]!, "Extras"),
    () => tagWordsOps(state, "silent", "Cast", { ...words, offset: 11 }),
    () => createTaggingOps("parted", "Cast", { ...words, offset: 22 }),
  ])
    state = applyDocumentOperations(state, step());
  const system = testSystem({ state: state as State });
  system.dispatch(event(":breakdown-mode/set-tag-id", { "tagging-ids": ["parted"], "tag-id": "Cast" }));
  const found = documentTaggings(system.state).map((each) => [each.id, each["tag-id"]]);
  expect(Object.fromEntries(found)).toEqual({ role: "Extras", silent: "Cast", parted: "Cast" });
});

test("a new element isn't taken for one that was called so once, and gets its own words", () => {
  const script = [":scene", ":action"].map((kind) =>
    newParagraph(kind as Keyword, { content: { t: "The knife, a knife." } }),
  );
  const [scene, line] = script as [Paragraph, Paragraph];
  const document = { paragraphs: dictById(script), "paragraph-order": script.map(({ id }) => id) };
  const words = { "paragraph-id": line.id, field: ":content", length: 5, text: "knife" } as const;
  const rename = [":change-content", { "paragraph-id": "bread", change: [{ p: 0, i: "Bread " }] }] as const;
  const renamed = applyDocumentOperations({ document }, [
    ...createTaggingOps("bread", "Props", { ...words, offset: 4 }),
    rename,
  ]);
  const tagged = (state: HoldsDocument) =>
    orderParagraphs(
      applyDocumentOperations(state, tagWordsOps(state, "new", "Props", { ...words, offset: 13 })),
    )
      .flatMap(taggedRanges)
      .map((range) => range["tagging-id"]);
  expect(tagged(renamed)).toEqual(["bread", "bread"]);

  const edit = { "nav-outline": { "focus-scene-id": scene.id } };
  const system = testSystem({ state: { ...renamed, edit } as State });
  system.dispatch(event(":breakdown-mode/create-tagging-for-scene", { title: "knife", "tag-id": "Props" }));
  const [knife] = documentTaggings(system.state);
  expect(documentTaggings(system.state).map(taggingTitle)).toEqual(["knife", "Bread knife"]);
  expect(tagged(system.state)).toEqual(["bread", knife!.id]);

  const moved = applyDocumentOperations(
    renamed,
    createTaggingOps("weapon", "Weapons", { ...words, offset: 13 }),
  );
  const other = testSystem({ state: moved as State });
  other.dispatch(event(":breakdown-mode/set-tag-id", { "tagging-ids": ["weapon"], "tag-id": "Props" }));
  expect(documentTaggings(other.state).map((each) => each["tag-id"])).toEqual(["Props", "Props"]);
});

test("a synopsis that two write at once keeps the words of both", () => {
  const scene = { ...newParagraph(":scene"), synopsis: "Jon waits at noon." };
  const document = { paragraphs: dictById([scene]), "paragraph-order": [scene.id] };
  const system = testSystem({ state: { document } as State });
  // The field still shows what a co-writer has changed.
  let shown = "Jon waits.";
  for (const letter of " He yawns.") {
    const of = { "scene-id": scene.id, "typed-from": shown };
    shown += letter;
    system.dispatch(event(":scenes/set-synopsis", { ...of, synopsis: shown }));
  }
  expect(orderParagraphs(system.state)).toMatchObject([{ synopsis: "Jon waits at noon. He yawns." }]);
});

test.each([
  ["Mara", "Cast", "Mara Berg"],
  ["coat", "Props", "coat"],
  ["gun", "Props", "pistol"],
])("in another scene than its own, the words %j in %s are the element %j", (words, tagId, title) => {
  const script = ["INT. HALL", "Mara, coat, gun, pistol.", "INT. BAR", "Mara has a coat and a gun."].map(
    (t, index) => newParagraph(index % 2 ? ":action" : ":scene", { content: { t } }),
  );
  const placeOf = (text: string, index: number) => {
    const { id, content } = script[index]!;
    const offset = content!.t.indexOf(text);
    return { "paragraph-id": id, field: ":content", offset, length: text.length, text } as const;
  };
  const rename = (id: string, t: string): DocumentOperation => [
    ":change-content",
    { "paragraph-id": id, change: [{ p: id.length, i: t }] },
  ];
  let state: HoldsDocument = {
    document: { paragraphs: dictById(script), "paragraph-order": script.map(({ id }) => id) },
  };
  for (const step of [
    () => createTaggingOps("Mara", "Cast", placeOf("Mara", 1)),
    () => ["coat", "gun", "pistol"].flatMap((id) => createTaggingOps(id, "Props", placeOf(id, 1))),
    () => [rename("Mara", " Berg"), rename("coat", " of Mara")],
    () => mergeTaggingsOps(state, ["gun"], "pistol"),
  ])
    state = applyDocumentOperations(state, step());
  const { "paragraph-id": id, ...place } = placeOf(words, 3);
  const tags = dict([
    ["Cast", { id: "Cast", kind: ":tag/cast" }],
    ["Props", { id: "Props" }],
  ]);
  const edit = {
    draft: { id: "d", "script-id": "s" },
    selection: { "focus-id": id, "order-path": mainOrder, focused: dict([[id, place]]) },
    "breakdown-mode": { "active-tag-id": tagId },
  };
  const scripts = dict([["s", { id: "s", "project-production": { tags } }]]);
  const system = testSystem({ state: { ...state, edit, scripts } as unknown as State });
  system.dispatch(event(":breakdown-mode/?tag-it"));
  const [range] = taggedRanges(orderParagraphs(system.state)[3]!);
  const element = documentTaggings(system.state).find((each) => each.id === range?.["tagging-id"])!;
  expect(taggingTitle(element)).toBe(title);
});
