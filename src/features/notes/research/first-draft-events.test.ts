import "@client/editing/client";
import "@client/ui/client";
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import "@client/sync/undo";
import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { bodyOf } from "@model/notes/note-ops";
import { expect, test } from "vitest";
import "./first-draft-events";

test("changes to a first draft replace what the assistant was given, and one undo brings it back", () => {
  const body = ["Sheep graze.", "Mine, typed meanwhile", "Sheep."].map((t) =>
    newParagraph(":general", { content: { t } }),
  );
  const note = newParagraph(":document/note", {
    "note-type": ":ai-draft",
    "paragraph-order": body.map(({ id }) => id),
  });
  const state = {
    topic: [":drafts", "d"],
    document: { paragraphs: dictById([note, ...body]), notes: [note.id], "paragraph-order": [] },
    edit: { "my-role": "author", draft: { id: "d" } },
  } as unknown as State;
  const window = testSystem({ state });
  const texts = () => bodyOf(window.state, note.id).map(({ content }) => content?.t);
  const replaced = [
    { id: body[0]!.id, content: { t: "Sheep graze." } },
    { id: body[1]!.id, content: { t: "Mine" } },
  ];
  window.dispatch(event(":ai.first-draft.backend/done", { "draft-note-id": note.id, replaced }));
  expect(texts()).toEqual(["Mine, typed meanwhile", "Sheep."]);
  window.dispatch(event(":undo"));
  expect(texts()).toEqual(["Sheep graze.", "Mine, typed meanwhile", "Sheep."]);
});
