// @vitest-environment happy-dom

import { testSystem } from "@client/core/test-system";
import { installPageListeners } from "@client/core/window/page-listeners";
import { hasSelectedParagraphs } from "@client/editing/focus/focus-ops";
import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { mainOrder } from "@model/document/paragraph";
import { beatsPath } from "@model/outline/cards";
import { expect, test } from "vitest";
import "./field-selection";
import "./select-events";

test("who presses beside the words of a card selects no other cards with Ctrl and A", () => {
  const paragraphs = [newParagraph(":action"), newParagraph(":action")];
  const ids = paragraphs.map(({ id }) => id);
  const document = { paragraphs: dictById(paragraphs), "paragraph-order": ids, outline: { beats: ids } };
  const { system } = testSystem({ given: { platform: { window, now: Date.now, newId: () => "" } } });
  installPageListeners(system);
  window.document.body.innerHTML = '<main class="page-loaded"><p class="paragraph"></p></main>';
  const selects = [beatsPath, mainOrder].map((path) => {
    system[":app-state"].value = { document, edit: { selection: { "order-path": path } } };
    const pressed = new KeyboardEvent("keydown", {
      key: "a",
      ctrlKey: true,
      bubbles: true,
      cancelable: true,
    });
    window.document.body.dispatchEvent(pressed);
    return hasSelectedParagraphs(system[":app-state"].value);
  });
  expect(selects).toEqual([false, true]);
});
