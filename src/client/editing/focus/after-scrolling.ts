import { event } from "@client/core/loop/events";
import { isNarrowWindow, isUiToggled } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { isCovered } from "@client/core/window/covered";
import { areKeysHeld, hold, holdForText, isFieldAwaited } from "@client/core/window/held-keys";
import { hearKeys } from "@client/core/window/key-order";
import { isAmongControls } from "@client/core/window/keyboard-back";
import { listenOnPage } from "@client/core/window/page-listeners";
import { pressAgain } from "@client/core/window/press-again";
import { isWriting, keptKeys } from "@client/core/window/waiting-keys";
import { hasEditorCode, loadEditorCode } from "@client/richtext/editor-code";
import { isDropped, takesWords } from "@client/richtext/keys/typed-on";
import { orderIds } from "@model/document/paragraph";
import { flushSync } from "react-dom";
import { backToText, isInCardBesidePage } from "./back-to-text";
import {
  closedWith,
  currentOrder,
  focusedId,
  focusPosition,
  hasSelectedParagraphs,
  isBehindView,
} from "./focus-ops";
import { writeWithoutEditor } from "./without-editor";

/** They act on what was there, of which nothing comes back. */
const keysForOldText = new Set(["Enter", "Backspace", "Delete"]);

const movesCaret = ({ key }: KeyboardEvent): boolean => /^(Arrow|Home$|End$)/.test(key);

function wayBack(state: State, pressed: KeyboardEvent) {
  const id = focusedId(state);
  if (hasSelectedParagraphs(state)) return undefined;
  if (!id) {
    const left = state.edit?.selection?.blurred;
    // Behind another view nobody sees what they write. A narrow window shows no board.
    const isBoard = isUiToggled(state, ":outline/board?") && !isNarrowWindow(state);
    if (!left?.["scrolled?"] || isBehindView(state) || isBoard) return undefined;
    if (!left.gap) return event(":focus/restore", { "scroll?": true });
    if (!movesCaret(pressed)) return event(":focus/write-on");
    const { path, after } = left.gap;
    const index = after ? Math.max(0, orderIds(state, path).indexOf(after)) : 0;
    return closedWith(left.gap) ? undefined : event(":focus/regain", { "order-path": path, index });
  }
  const place = { ...focusPosition(state, id), "paragraph-id": id, "order-path": currentOrder(state) };
  return event(":focus/set", { ...place, "scroll?": true, "scroll-mode": ":conservatively" });
}

// A paragraph far from the view has no editor. Whoever goes on writing is taken back to it, and the key is kept.
listenOnPage((system) => {
  const { window } = system.platform;
  const { document } = window;
  const returnToCaret = (pressed: KeyboardEvent) => {
    if (pressed.target !== document.body || !isWriting(pressed) || isCovered(window) || isDropped(pressed))
      return;
    // They wait for a field whose button has gone as it was pressed.
    // Those that are kept were pressed before this one, and come back to the caret first.
    if (pressed.isTrusted && (areKeysHeld() || keptKeys.length > 0)) return;
    if (pressed.key === "Tab" && isAmongControls()) return;
    const back = wayBack(system[":app-state"].value, pressed);
    if (!back) return;
    const { gap } = system[":app-state"].value.edit?.selection?.blurred ?? {};
    if (gap?.["begins-line?"] && gap.joined === undefined && keysForOldText.has(pressed.key)) {
      pressed.preventDefault();
      pressed.stopImmediatePropagation();
      return;
    }
    flushSync(() => system.dispatch(back));
    const state = system[":app-state"].value;
    const isLost = document.activeElement === document.body && isInCardBesidePage(state);
    // A co-writer may have moved the card out of sight.
    if (isLost) system.dispatch(event(":outline/card-left", { "card-id": focusedId(state)! }));
    if (isLost && isFieldAwaited()) return hold(pressed);
    // One that has closed since shows nothing to write in.
    if (isLost)
      flushSync(() => {
        system.dispatch(event(":focus/unset"));
        system.dispatch(backToText(state));
      });
    const editor = document.activeElement;
    if (!editor || editor === document.body) {
      if (hasEditorCode()) return;
      // Meanwhile the caret may have moved, or gone.
      const next = () => wayBack(system[":app-state"].value, pressed) ?? event(":focus/restore");
      const enterText = () => flushSync(() => system.dispatch(next()));
      holdForText(window, pressed, loadEditorCode(), enterText, (...key) => {
        if (!focusedId(system[":app-state"].value)) system.dispatch(next());
        writeWithoutEditor(system, ...key);
      });
      return;
    }
    // The browser types into what has the keyboard now, unless the editor makes something else of the key.
    pressed.stopImmediatePropagation();
    if (!editor.dispatchEvent(new window.KeyboardEvent("keydown", pressed))) pressed.preventDefault();
  };

  // A letter comes a moment after its key. In between, the line may go, or the right to write in it.
  let pressedInText: KeyboardEvent | undefined;
  const noteText = (pressed: KeyboardEvent) => {
    // Safe: keys go to what has the keyboard.
    const field = pressed.target as HTMLElement;
    pressedInText = field.isContentEditable && takesWords(field) ? pressed : undefined;
  };
  const keepLetter = (letter: KeyboardEvent) => {
    if (!letter.isTrusted || !pressedInText || takesWords(letter.target as HTMLElement)) return;
    letter.preventDefault();
    // The letter's own code is that of another key: a full stop's is that of Delete.
    pressAgain(document, pressedInText);
  };
  hearKeys("after-scrolling", (pressed) => {
    noteText(pressed);
    returnToCaret(pressed);
  });
  window.addEventListener("keypress", keepLetter, { capture: true });
});
