import type { System } from "@client/core/loop/components";
import { event } from "@client/core/loop/events";
import { isHandheld } from "@client/core/state/accessors";
import { isFieldAwaited } from "@client/core/window/held-keys";
import { textWithCaret } from "@client/core/window/keyboard-back";
import { listenOnPage } from "@client/core/window/page-listeners";
import { mountedEditors } from "@client/richtext/mounted-editors";
import { equal } from "@model/data";
import { mainOrder, paragraphById } from "@model/document/paragraph";
import { isSameField } from "@model/document/paragraph-text";
import { flushSync } from "react-dom";
import { backToText } from "./back-to-text";
import { currentOrder, focusedId, focusPosition, hasSelectedParagraphs, isBehindView } from "./focus-ops";

function enterText({ dispatch, ":app-state": app, platform }: System): boolean {
  const state = app.value;
  const id = focusedId(state);
  if (id && !hasSelectedParagraphs(state)) {
    const place = focusPosition(state, id);
    const editor = Array.from(mountedEditors).find(
      ({ props }) => props.paragraphId === id && isSameField(props.field, place?.field),
    );
    // The page stays where it is read.
    editor?.focus(place, false);
    if (editor) return true;
  }
  if (id || hasSelectedParagraphs(state)) {
    // The next key finds the selected paragraphs, or the line that is scrolled away.
    const { activeElement } = platform.window.document;
    if (activeElement instanceof HTMLElement) activeElement.blur();
    return true;
  }
  // On a phone the keys would come up and cover what is read. Who waits for a field has left the text for it.
  if (isBehindView(state) || isHandheld(state) || isFieldAwaited()) return false;
  flushSync(() => dispatch(event(":focus/restore")));
  return Boolean(focusedId(app.value) ?? app.value.edit?.selection?.blurred);
}

/** To where the caret was on the page, which may be scrolled away, or into the text that is read. */
function tabIntoText({ dispatch, ":app-state": app }: System): void {
  const state = app.value;
  const isLeftOnPage =
    equal(currentOrder(state), mainOrder) && (focusedId(state) || state.edit?.selection?.blurred);
  const way = isLeftOnPage
    ? [event(":focus/blur"), event(":focus/restore", { "scroll?": true })]
    : [event(":focus/unset"), backToText(state)];
  flushSync(() => way.forEach(dispatch));
}

// In a text Tab has another use, so Escape leaves it, and the next Tab goes past it. From then on it is a stop like any
// field; a press with the pointer must not find one.
listenOnPage((system) => {
  const { document, setTimeout } = system.platform.window;
  document.addEventListener("keydown", ({ key, target }) => {
    const page = document.getElementById("page-text-area");
    if (key !== "Tab" || !page || target === document.body) return;
    const enter = ({ target }: Event) => target === page && tabIntoText(system);
    page.tabIndex = 0;
    page.addEventListener("focus", enter);
    setTimeout(() => {
      page.removeAttribute("tabindex");
      page.removeEventListener("focus", enter);
    });
  });
});

listenOnPage((system) => {
  textWithCaret({
    has: ({ dataset, className }) =>
      className === "selection-keys" || Boolean(paragraphById(system[":app-state"].value, dataset["textOf"])),
    enter: () => enterText(system),
  });
});
