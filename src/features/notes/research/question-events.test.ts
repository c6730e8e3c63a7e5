import "@client/editing/client";
import "@client/ui/client";
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { expect, test } from "vitest";
import "./question-events";

test.each([
  ["New note", true],
  // The first question failed, and so did its title.
  ["Untitled research", true],
  ["Rivers", false],
])("a question asked in the note “%s” names it: %s", (title, isNamed) => {
  const note = newParagraph(":document/note", { title: { t: title }, "paragraph-order": [] });
  const state = {
    topic: [":drafts", "d"],
    "env-info": { channel: { "connected?": true } },
    document: { paragraphs: dictById([note]), notes: [note.id], "paragraph-order": [] },
    edit: { "my-role": "author", draft: { id: "d" } },
  } as unknown as State;
  const window = testSystem({ state });
  window.dispatch(event(":research/next-question", { "note-id": note.id, question: "Why do rivers move?" }));
  expect(Boolean(window.effect("mutate"))).toBe(isNamed);
});
