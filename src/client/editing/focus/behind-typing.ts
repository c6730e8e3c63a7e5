import { effect } from "@client/core/loop/effects";
import { isInInput } from "@client/core/window/covered";
import { withoutKeyboard } from "@client/core/window/held-keys";
import { afterTyping } from "@client/richtext/keys/typed-on";
import { flushSync } from "react-dom";
import { returnToCaret } from "./focus-events";
import { focusedId } from "./focus-ops";

declare module "@client/core/loop/effects" {
  interface Effects {
    /**
     * Does what somebody has asked for who no longer waits for it. It comes when they pause, and they go on where they
     * are: what takes the keyboard closes at once, as it would have when they went on.
     */
    readonly "behind-typing"?: () => void;
  }
}

effect("behind-typing", (act, { dispatch, ":app-state": app, platform: { window } }) => {
  const { document } = window;
  afterTyping(window, () => {
    const before = document.activeElement;
    const back = !isInInput() && focusedId(app.value) && returnToCaret(app.value);
    withoutKeyboard(() => flushSync(act));
    const taken = document.activeElement;
    if (!taken || taken === before || taken === document.body) return;
    const closing = new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true });
    flushSync(() => taken.dispatchEvent(closing));
    if (back) dispatch(back);
    else if (before instanceof HTMLElement) before.focus();
  });
});
