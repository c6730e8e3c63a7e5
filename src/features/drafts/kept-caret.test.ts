import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { uiSetting } from "@client/core/state/accessors";
import { opensAtTheTop } from "@client/core/state/reading-position";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { focusPosition } from "@client/editing/focus/focus-ops";
import { dict, dictById, setIn, values } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, type DraftId, mainOrder, paragraphById } from "@model/document/paragraph";
import { expect, test } from "vitest";
import "@client/editing/client";
import "@client/ui/client";
import "@features/notes/opening";
import "@features/notes/research/mode-events";
import { caretOnPage } from "./kept-caret";
import "./reading-position";
import "./set-up";

const [note, line] = [newParagraph(":document/note"), newParagraph(":general", { content: { t: "Tides" } })];
const text = Array.from({ length: 40 }, () => newParagraph(":general"));
const state = {
  topic: topic(":drafts", "d"),
  document: {
    paragraphs: dictById([{ ...note, "paragraph-order": [line.id] }, line, ...text]),
    "paragraph-order": text.map(({ id }) => id),
    notes: [note.id],
  },
  edit: { draft: { id: "d" }, loading: ":done" },
  "current-account": {
    settings: { drafts: dict([["d", { focus: { "paragraph-id": text[30]!.id } }]]) },
  },
  "kept-carets": dict([
    ["d", { "paragraph-id": line.id, "order-path": childOrder(note.id), field: ":content", offset: 3 }],
  ]),
} as never;

test("who reloads while a note is developed types on there", () => {
  const window = testSystem({ state: setIn(state, [":edit", ":research-mode", ":open?"], true) });
  window.dispatch(event(":notes/draft-opened", { "note-id": note.id }));
  expect(focusPosition(window.state, line.id)).toMatchObject({ offset: 3 });
});

test("a look into a copy leaves the caret in the note", () => {
  const window = testSystem({ state: setIn(state, [":topic"], topic(":drafts", "copy" as DraftId)) });
  const first = text[0]!.id;
  window.dispatch(event(":focus/set", { "paragraph-id": first, "order-path": mainOrder, offset: 0 }));
  window.dispatch(event(":settings/keep-caret", { "draft-id": "d" as DraftId }));
  const kept = Array.from(values(window.state["kept-carets"]), (caret) => caret["paragraph-id"]);
  expect(kept).toEqual([line.id, first]);
});

const brief = newParagraph(":document/note");

test.each([
  ["a colleague's copy reads its brief first", "ada", brief.id],
  ["their own copy goes on there", "ben", note.id],
])("whoever comes from a note to %s", (_, maker, shown) => {
  const copy = {
    ...(state as object),
    document: {
      paragraphs: dictById([{ ...note, "paragraph-order": [line.id] }, line, brief, ...text]),
      "paragraph-order": text.map(({ id }) => id),
      notes: [brief.id, note.id],
    },
    edit: {
      draft: { id: "d", "created-by": maker, info: { "brief-note-id": brief.id } },
      loading: ":done",
    },
    "current-account": { id: "ben" },
  };
  const window = testSystem({ state: copy as never });
  window.dispatch(event(":drafts/initial-view"));
  expect(uiSetting(window.state, ":notes/selected")).toBe(shown);
  // Their next words were for the note, and don't go into the script.
  expect(Boolean(window.effect("drop-typing"))).toBe(shown !== note.id);
});

test("beside a note the page opens where it was", () =>
  expect(opensAtTheTop(state, (state as { document: never }).document)).toBe(false));

test.each([
  ["a co-writer's words before it", "High tide|s", "Very high tide|s"],
  ["other words in their place", "Called a plan.|", "Called planning, but it was.|"],
  ["more words behind it", "Tides|", "Tides| turn"],
  ["nothing any more", "Ti|des", "|"],
])("a kept caret finds its place among %s", (_, before, after) => {
  const [content, now] = [before, after].map((marked) => marked.replace("|", ""));
  const caret = { "paragraph-id": text[0]!.id, "order-path": mainOrder, field: ":content", text: content };
  const document = {
    paragraphs: dictById([{ ...text[0]!, content: { t: now! } }]),
    "paragraph-order": [text[0]!.id],
  };
  const carets = dict([["d", { ...caret, offset: before.indexOf("|") }]]);
  const left = { ...(state as object), document, "kept-carets": carets } as never;
  expect(caretOnPage(left)).toMatchObject({ offset: after.indexOf("|") });
});

test("who reloads while a co-writer has cut their line goes on in it, also when it is pasted before", () => {
  const [first, last] = [text[0]!, text.at(-1)!];
  const window = testSystem({ state });
  const type = { "paragraph-id": first.id, change: [{ p: 0, i: "Tide" }] };
  window.dispatch(event(":focus/set", { "paragraph-id": first.id, "order-path": mainOrder, offset: 0 }));
  window.dispatch(event(":change-content", type));
  const paragraphs = [{ ...first, content: { t: "Tide" } }];
  const place = { path: mainOrder, "remote?": true, paragraphs };
  window.dispatch(event(":remove-paragraphs-after", { ...place, "after-paragraph-id": null }));
  window.dispatch(event(":settings/keep-caret", {}));
  expect(caretOnPage(window.state)).toBeUndefined();
  const { edit: _, ...left } = window.state;
  const reloaded = testSystem({ state: { ...left, edit: (state as State).edit } as never });
  reloaded.dispatch(event(":settings/focus-last"));
  reloaded.dispatch(event(":focus/write-on"));
  expect(paragraphById(reloaded.state, first.id)?.content?.t).toBe("Tide");
  expect(focusPosition(reloaded.state, first.id)).toMatchObject({ offset: 4 });
  window.dispatch(event(":insert-paragraphs-after", { ...place, "after-paragraph-id": last.id }));
  expect(caretOnPage(window.state)).toMatchObject({ "paragraph-id": first.id, offset: 4 });
});
