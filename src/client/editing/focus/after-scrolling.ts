import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { isCovered } from "@client/core/window/covered";
import { listenOnPage } from "@client/core/window/page-listeners";
import { flushSync } from "react-dom";
import { currentOrder, focusedId, focusPosition, hasSelectedParagraphs } from "./focus-ops";

const editingKeys = new Set(["Enter", "Tab", "Backspace", "Delete", "Dead", "Process"]);

function isWriting(pressed: KeyboardEvent): boolean {
  const isChord = (pressed.ctrlKey || pressed.metaKey) && !pressed.getModifierState("AltGraph");
  const { key } = pressed;
  return editingKeys.has(key) || key.startsWith("Arrow") || (isChord ? key === "v" : [...key].length === 1);
}

function wayBack(state: State) {
  const id = focusedId(state);
  if (hasSelectedParagraphs(state)) return undefined;
  if (!id)
    return state.edit?.selection?.blurred?.["scrolled?"] && event(":focus/restore", { "scroll?": true });
  const place = { ...focusPosition(state, id), "paragraph-id": id, "order-path": currentOrder(state) };
  return event(":focus/set", { ...place, "scroll?": true, "scroll-mode": ":conservatively" });
}

// A paragraph far from the view has no editor. Whoever goes on writing is taken back to it, and the key is kept.
listenOnPage((system) => {
  const { window } = system.platform;
  const { document } = window;
  const returnToCaret = (pressed: KeyboardEvent) => {
    if (pressed.target !== document.body || !isWriting(pressed) || isCovered(window)) return;
    const back = wayBack(system[":app-state"].value);
    if (!back) return;
    flushSync(() => system.dispatch(back));
    const editor = document.activeElement;
    if (!editor || editor === document.body) return;
    // The browser types into what has the keyboard now, unless the editor makes something else of the key.
    pressed.stopImmediatePropagation();
    if (!editor.dispatchEvent(new window.KeyboardEvent("keydown", pressed))) pressed.preventDefault();
  };
  window.addEventListener("keydown", returnToCaret, { capture: true });
});
