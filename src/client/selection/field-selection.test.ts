// @vitest-environment happy-dom

import { event } from "@client/core/loop/events";
import { testSystem } from "@client/core/test-system";
import { installPageListeners } from "@client/core/window/page-listeners";
import { hasSelectedParagraphs } from "@client/editing/focus/focus-ops";
import "@client/editing/scrolling/scroll";
import "@client/editing/scrolling/scroll-effects";
import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { mainOrder } from "@model/document/paragraph";
import { beatsPath } from "@model/outline/cards";
import { expect, test, vi } from "vitest";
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

test("who has selected several paragraphs of a note goes on by a page there, and not in the text", () => {
  const given = { platform: { window, now: Date.now, newId: () => "" } };
  const { dispatch } = testSystem({ run: ["scroll-by"], given });
  window.document.body.innerHTML =
    '<main id="page-container"></main><div class="note-contents"><b class="page-text-selected"></b></div>';
  const scrolling = vi.spyOn(Element.prototype, "scrollBy");
  dispatch(event(":focus/scroll-by", {}));
  expect(scrolling.mock.contexts).toEqual([window.document.querySelector(".note-contents")]);
});
