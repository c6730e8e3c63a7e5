import { event } from "@client/core/loop/events";
import { applyToState } from "@client/core/state/app-state";
import type { State } from "@client/core/state/state";
import { noteRemoteOps } from "@client/core/state/undo-steps";
import { testSystem } from "@client/core/test-system";
import { remoteOpEvents } from "@client/sync/remote-events";
import { dictById, getIn, lookup, newId } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { mainOrder, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { notesPath } from "@model/notes/note-ops";
import type { DocumentOperation } from "@model/operations/types";
import { expect, test } from "vitest";
import "@client/editing/client";
import "@client/richtext/mounted-editors";
import "@client/sync/undo";
import "@client/ui/client";
import "./rename-together";

test.each([
  ["a source", (id: ParagraphId) => ({ "force-id": id, source: {} })],
  [
    "a source's text",
    (id: ParagraphId, metadata: object) =>
      ({ "note-type": ":source-content", "source-id": id, metadata }) as const,
  ],
])("the new name of %s that is cited is one step of undo, after which one is still there", (_, fields) => {
  const id = newId();
  const metadata = { csljson: { id, title: "Tides", publisher: "Quay" } };
  const source = newParagraph(":document/note", { title: { t: "Tides" }, ...fields(id, metadata) });
  const reference = newParagraph(":reference", { metadata });
  const footnote = newParagraph(":footnote", { "paragraph-order": [reference.id] });
  const document = {
    paragraphs: dictById([source, reference, footnote]),
    "paragraph-order": [],
    notes: [source.id],
    footnotes: [footnote.id],
  };
  const window = testSystem({
    state: { topic: [":drafts", "d"], "env-info": { app: "plumetta" }, document } as unknown as State,
  });
  const seen = () => [
    paragraphById(window.state, source.id)?.title?.t,
    getIn(paragraphById(window.state, reference.id), [":metadata", ":csljson", ":title"]),
    window.state.edit?.selection?.["focus-id"],
  ];
  const title = { "paragraph-id": source.id, field: ":title" } as const;
  window.dispatch(event(":focus/set", { ...title, "order-path": notesPath, offset: 5 }));
  for (const [k, i] of [..." turn"].entries())
    window.dispatch(event(":change-content", { ...title, change: [{ p: 5 + k, i }] }));
  expect(seen()).toEqual(["Tides turn", "Tides turn", source.id]);
  window.dispatch(event(":undo"));
  expect(seen()).toEqual(["Tides", "Tides", source.id]);
});

test.each([
  ["follows its new name", "Ash", "Note on 'Ash'", "Note on 'Ashes'"],
  ["follows its first name", "", "Note on 'Untitled'", "Note on 'es'"],
  ["keeps a name of its own", "Ash", "What burns", "What burns"],
])("the note of a card %s, in one step of undo", (_, name, called, wanted) => {
  const [cardId, noteId] = [newId(), newId()];
  const card = newParagraph(":outline/beat", { "force-id": cardId, title: { t: name }, "note-id": noteId });
  const note = newParagraph(":document/note", {
    "force-id": noteId,
    title: { t: called },
    "card-id": cardId,
    "paragraph-order": [],
  });
  const document = {
    paragraphs: dictById([card, note]),
    "paragraph-order": [],
    notes: [noteId],
    outline: { beats: [cardId] },
  };
  const window = testSystem({ state: { topic: [":drafts", "d"], document, edit: {} } as unknown as State });
  const title = { "paragraph-id": cardId, field: ":title" } as const;
  const noteName = () => paragraphById(window.state, noteId)?.title?.t;
  for (const [k, i] of [..."es"].entries())
    window.dispatch(event(":change-content", { ...title, change: [{ p: name.length + k, i }] }));
  expect(noteName()).toBe(wanted);
  window.dispatch(event(":undo"));
  expect([noteName(), paragraphById(window.state, cardId)?.title?.t]).toEqual([called, name]);
});

test("a heading that was away while its block was named follows the undo of that name", () => {
  const block = newParagraph(":outline/beat", { title: { t: "Charlie" } });
  const heading = newParagraph(":heading-1", { content: { t: "Charlie" }, "beat-id": block.id });
  const last = newParagraph(":general");
  const document = {
    paragraphs: dictById([block, heading, last]),
    "paragraph-order": [heading.id, last.id],
    outline: { beats: [block.id] },
  };
  const window = testSystem({
    state: {
      topic: [":drafts", "d"],
      "env-info": { app: "plumetta" },
      document,
      edit: {},
    } as unknown as State,
  });
  const type = (p: number, i: string) =>
    window.dispatch(
      event(":change-content", { "paragraph-id": block.id, field: ":title", change: [{ p, i }] }),
    );
  const receive = (ops: readonly DocumentOperation[]) => {
    applyToState(window.system, noteRemoteOps(window.state, ops));
    for (const each of remoteOpEvents(ops)) window.dispatch(each);
  };
  const names = () => [
    lookup(window.state.document?.paragraphs, block.id)?.title?.t,
    lookup(window.state.document?.paragraphs, heading.id)?.content?.t,
  ];
  type(4, "Rain");
  const place = { path: mainOrder, "after-paragraph-id": null };
  const paragraphs = [lookup(window.state.document?.paragraphs, heading.id)!];
  receive([[":remove-paragraphs-after", { ...place, paragraphs }]]);
  type(8, " falls");
  receive([
    [":insert-paragraphs-after", { ...place, paragraphs, "undo?": true }],
    [":change-content", { "paragraph-id": heading.id, change: [{ p: 8, i: " falls" }] }],
  ]);
  type(14, " over");
  expect(names()).toEqual(["CharRain falls overlie", "CharRain falls overlie"]);
  window.dispatch(event(":undo"));
  expect(names()).toEqual(["Charlie", "Charlie"]);
  window.dispatch(event(":redo"));
  expect(names()).toEqual(["CharRain falls overlie", "CharRain falls overlie"]);
});
