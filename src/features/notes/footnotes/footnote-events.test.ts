import "@client/editing/client";
import "@client/ui/client";
import { event } from "@client/core/loop/events";
import { applyToState } from "@client/core/state/app-state";
import type { State } from "@client/core/state/state";
import { noteRemoteOps } from "@client/core/state/undo-steps";
import { testSystem } from "@client/core/test-system";
import { focusPosition } from "@client/editing/focus/focus-ops";
import { remoteOpEvents } from "@client/sync/remote-events";
import "@client/sync/undo";
import { dict, dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, mainOrder, orderParagraphs } from "@model/document/paragraph";
import { footnotesPath, orphanedFootnoteIds, webpageReference } from "@model/notes/footnotes";
import { removeEachOps } from "@model/notes/note-ops";
import { expect, test } from "vitest";
import "./footnote-events";

test("after Enter in a footnote, or in a part of its reference, writing goes on behind its marker", () => {
  const footnote = newParagraph(":footnote");
  const marker = { start: 5, end: 6, marks: { footnote: footnote.id } };
  const text = newParagraph(":general", { content: { t: "Tides* turn.", ms: [marker] } });
  const reference = newParagraph(":reference");
  const document = {
    paragraphs: dictById([text, footnote, reference]),
    "paragraph-order": [text.id],
    footnotes: [footnote.id],
  };
  const analysis = { paragraphs: dict([[footnote.id, { "parent-pids": [text.id] }]]) };
  const state = { topic: [":drafts", "d"], document, edit: { analysis } } as unknown as State;
  for (const [id, path] of [
    [footnote.id, footnotesPath],
    [reference.id, childOrder(footnote.id)],
  ] as const) {
    const window = testSystem({ state });
    window.dispatch(event(":focus/set", { "paragraph-id": id, "order-path": path }));
    window.dispatch(event(":references/commit-fields"));
    expect(window.state.edit?.selection?.["focus-id"]).toBe(text.id);
    expect(focusPosition(window.state, text.id)).toMatchObject({ offset: 6 });
  }
});

test("a footnote stays whose line a co-writer deletes while it is written", () => {
  const [line, next] = [newParagraph(":general", { content: { t: "Tides." } }), newParagraph(":general")];
  const document = { paragraphs: dictById([line, next]), "paragraph-order": [line.id, next.id] };
  const window = testSystem({
    state: { topic: [":drafts", "d"], "env-info": { app: "plumetta" }, document } as unknown as State,
  });
  window.dispatch(event(":focus/set", { "paragraph-id": line.id }));
  window.dispatch(event(":footnotes/request"));
  for (const each of remoteOpEvents([[":remove-paragraphs-after", { paragraphs: [line] }]]))
    window.dispatch(each);
  window.dispatch(event(":footnotes/insert", { content: "Twice a day" }));
  const [marked, footnote] = [mainOrder, footnotesPath].map((path) => orderParagraphs(window.state, path)[0]);
  expect(marked?.content?.ms?.[0]?.marks).toEqual({ footnote: footnote?.id });
  expect(footnote?.content?.t).toBe("Twice a day");
});

test.each([
  [4, "The “So”* tide turns."],
  [8, "The tide “So”* turns."],
])("a quotation that is dropped at %i stands between its neighbours", (position, expected) => {
  const line = newParagraph(":general", { content: { t: "The tide turns." } });
  const document = { paragraphs: dictById([line]), "paragraph-order": [line.id] };
  const window = testSystem({
    state: { topic: [":drafts", "d"], "env-info": { app: "plumetta" }, document } as unknown as State,
  });
  const words = position === 8 ? " “So”" : "“So”";
  window.dispatch(event(":footnotes/insert", { "paragraph-id": line.id, position, "cite-text": words }));
  expect(orderParagraphs(window.state, mainOrder)[0]?.content?.t).toBe(expected);
});

// "^" is the caret.
test.each([
  ["The tide rises ^", "The tide rises*^"],
  ["The tide rises ^.", "The tide rises*^."],
  ["The tide ^rises.", "The tide*^ rises."],
  ["The tide^ rises.", "The tide*^ rises."],
])("a citation in '%s' has one space before it", (before, after) => {
  const line = newParagraph(":general", { content: { t: before.replace("^", "") } });
  const document = { paragraphs: dictById([line]), "paragraph-order": [line.id] };
  const window = testSystem({
    state: { topic: [":drafts", "d"], "env-info": { app: "plumetta" }, document } as unknown as State,
  });
  window.dispatch(event(":focus/set", { "paragraph-id": line.id, offset: before.indexOf("^") }));
  window.dispatch(event(":footnotes/request"));
  window.dispatch(event(":footnotes/insert", { references: [webpageReference({})] }));
  expect(orderParagraphs(window.state, mainOrder)[0]?.content?.t).toBe(after.replace("^", ""));
  expect(focusPosition(window.state, line.id)).toMatchObject({ offset: after.indexOf("^") });
});

test("a footnote to a translation has its marker behind the original, and writing goes on where it was", () => {
  const field = [":translations", "fr"] as const;
  const line = newParagraph(":general", {
    content: { t: "The tide turns." },
    translations: dict([["fr", { t: "La marée" }]]),
  });
  const document = { paragraphs: dictById([line]), "paragraph-order": [line.id] };
  const window = testSystem({
    state: { topic: [":drafts", "d"], "env-info": { app: "plumetta" }, document } as unknown as State,
  });
  window.dispatch(event(":focus/set", { "paragraph-id": line.id, field, offset: 8 }));
  window.dispatch(event(":footnotes/request"));
  window.dispatch(event(":footnotes/insert", { content: "Twice a day" }));
  expect(orderParagraphs(window.state, mainOrder)[0]?.content?.t).toBe("The tide turns.*");
  expect(focusPosition(window.state, line.id)).toMatchObject({ field, offset: 8 });
});

test("an undo brings a line back with the footnote that a co-writer has deleted as an orphan since", () => {
  const reference = newParagraph(":reference");
  const footnotes = ["One", "Two"].map((t, index) =>
    newParagraph(":footnote", { content: { t }, "paragraph-order": index ? [reference.id] : [] }),
  );
  const marker = { start: 5, end: 6, marks: { footnote: footnotes[1]!.id } };
  const [line, next] = [
    newParagraph(":general", { content: { t: "Tides* turn.", ms: [marker] } }),
    newParagraph(":general"),
  ];
  const document = {
    paragraphs: dictById([line, next, ...footnotes, reference]),
    "paragraph-order": [line.id, next.id],
    footnotes: footnotes.map(({ id }) => id),
  };
  const window = testSystem({
    state: { topic: [":drafts", "d"], "env-info": { app: "plumetta" }, document } as unknown as State,
  });
  window.dispatch(event(":remove-paragraphs-after", { path: mainOrder, paragraphs: [line] }));
  const theirs = removeEachOps(window.state, footnotesPath, orphanedFootnoteIds(window.state));
  applyToState(window.system, noteRemoteOps(window.state, theirs));
  for (const each of remoteOpEvents(theirs)) window.dispatch(each);
  expect(orderParagraphs(window.state, footnotesPath)).toEqual([]);
  window.dispatch(event(":undo"));
  expect(orderParagraphs(window.state)).toEqual([line, next]);
  expect(orderParagraphs(window.state, footnotesPath)).toEqual([footnotes[1]]);
  expect(orderParagraphs(window.state, childOrder(footnotes[1]!.id))).toEqual([reference]);
});
