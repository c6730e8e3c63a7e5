import { event } from "@client/core/loop/events";
import { listenOnPage } from "@client/core/window/page-listeners";
import { focusedId, focusPosition, hasSelectedParagraphs } from "./focus-ops";

// A dialog that was opened from the text leaves the keyboard nowhere; writing goes on at the caret.
listenOnPage((system) => {
  const { document } = system.platform.window;
  const returnToCaret = ({ target }: Event) => {
    const { activeElement, body } = document;
    const isLost = activeElement === body || (target as Element).contains(activeElement);
    if (!isLost || document.querySelector("dialog[open]")) return;
    const state = system[":app-state"].value;
    const id = focusedId(state);
    if (id && !hasSelectedParagraphs(state))
      system.dispatch(event(":focus/set", { ...focusPosition(state, id), "paragraph-id": id }));
  };
  document.addEventListener("close", returnToCaret, { capture: true });
});
