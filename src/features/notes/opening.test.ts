import "@client/editing/client";
import "@client/ui/client";
import { event } from "@client/core/loop/events";
import { editorView } from "@client/core/state/editor-view";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { focusedId } from "@client/editing/focus/focus-ops";
import { dict, dictById, getIn } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { paragraphById } from "@model/document/paragraph";
import { expect, test } from "vitest";
import "./conversion-events";
import "./opening";
import "./research/mode-events";
import "@features/outline/board-switch";

test("stepping goes through the notes that were opened, and a new one follows the one that is shown", () => {
  const notes = [1, 2, 3].map(() => newParagraph(":note"));
  const [a, b, c] = notes.map(({ id }) => id) as [string, string, string];
  const document = { paragraphs: dictById(notes), notes: [a, b, c], "paragraph-order": [] };
  const state = { topic: [":drafts", "d"], document, edit: {} } as unknown as State;
  const window = testSystem({ state, run: ["dispatch-first", "dispatch-after"] });
  const shown = () => getIn(window.state, [":edit", ":ui", ":settings", ":notes/selected"]);
  const step = (dir: ":back" | ":forward") => {
    window.dispatch(event(":notes.nav/step", { dir, location: ":left-sidebar" }));
    return shown();
  };
  expect(step(":back") ?? null).toBeNull();
  for (const id of [a, b]) window.dispatch(event(":notes/select", { id } as never));
  expect([step(":back"), step(":back"), step(":forward"), step(":forward")]).toEqual([a, a, b, b]);
  step(":back");
  window.dispatch(event(":notes/select", { id: c } as never));
  expect([step(":forward"), step(":back")]).toEqual([c, a]);
});

/** A note that was left at its third line, with what is selected there. */
function noteOf(lines: readonly string[]) {
  const body = lines.map((t) => newParagraph(":general", { content: { t } }));
  const ids = body.map(({ id }) => id);
  const note = newParagraph(":document/note", { title: { t: "Tides" }, "paragraph-order": ids });
  const document = { paragraphs: dictById([note, ...body]), notes: [note.id], "paragraph-order": [] };
  const edit = { notes: { places: dict([[note.id, ids[2]]]) } };
  const state = { topic: [":drafts", "d"], document, edit } as unknown as State;
  const window = testSystem({ state, run: ["dispatch-first", "dispatch-after"] });
  const focused = () => paragraphById(window.state, focusedId(window.state))?.content?.t;
  return { note, ids, window, focused };
}

test("Tab leads from a note's title to its beginning, wherever it was left", () => {
  const { note, window, focused } = noteOf(["One", "Two", "Three"]);
  window.dispatch(event(":notes/set-focus", { id: note.id, focus: ":content" } as never));
  expect(focused()).toBe("One");
});

test("whoever turns several lines into a note goes on where they stood", () => {
  const long = "The tide went out and left the boats in the mud, as it always does in March. ".repeat(3);
  const { note, ids, window, focused } = noteOf(["One", "Two", long, long, "Last"]);
  const asked = { "note-id": note.id, "paragraph-ids": ids.slice(2, 4) };
  window.dispatch(event(":notes/turn-into", { asked } as never));
  expect(focused()).toMatch(/^The tide went out.*…$/);
});

test.each([
  ["the script", {}, ":script"],
  ["the board, where a copy has no script", { "script?": false }, ":board"],
])("a note that was developed goes beside %s", (_, parts, view) => {
  const note = newParagraph(":document/note");
  const document = { paragraphs: dictById([note]), notes: [note.id], "paragraph-order": [] };
  const edit = {
    draft: { id: "d", info: { "excerpt-config": parts } },
    "research-mode": { "open?": true, "note-id": note.id },
  };
  const window = testSystem({ state: { topic: [":drafts", "d"], document, edit } as unknown as State });
  window.dispatch(event(":notes/select", { id: note.id, "right-side?": true }));
  expect(editorView(window.state)).toBe(view);
  expect(getIn(window.state, [":edit", ":ui", ":settings", ":notes/selected"])).toBe(note.id);
});
