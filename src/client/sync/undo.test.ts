import "@client/editing/client";
import "@client/ui/client";
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dict, dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { expect, test } from "vitest";
import "./undo";

test.each([
  [":columns", true],
  [":arc", false],
])("an undo on the board in its layout %s gives a text the caret: %s", (layout, takesCaret) => {
  const text = newParagraph(":action");
  const ui = { toggles: dict([[":outline/board?", true]]), settings: dict([[":board-layout", layout]]) };
  const document = { paragraphs: dictById([text]), "paragraph-order": [text.id] };
  const window = testSystem({
    state: { topic: [":drafts", "d"], document, edit: { ui } } as unknown as State,
  });
  window.dispatch(event(":undo/focus", { "paragraph-id": text.id }));
  expect(window.state.edit?.selection?.["focus-id"] === text.id).toBe(takesCaret);
});
