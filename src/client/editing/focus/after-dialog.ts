import { listenOnPage } from "@client/core/window/page-listeners";
import { returnToCaret } from "./focus-events";
import { focusedId } from "./focus-ops";

// A dialog that was opened from the text leaves the keyboard nowhere; writing goes on at the caret.
listenOnPage((system) => {
  const { document } = system.platform.window;
  const regain = ({ target }: Event) => {
    const { activeElement, body } = document;
    const isLost = activeElement === body || (target as Element).contains(activeElement);
    if (!isLost || document.querySelector("dialog[open]")) return;
    const state = system[":app-state"].value;
    const back = focusedId(state) && returnToCaret(state);
    if (back) system.dispatch(back);
  };
  document.addEventListener("close", regain, { capture: true });
});
