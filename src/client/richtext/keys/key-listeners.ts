import type { System } from "@client/core/loop/components";
import { type Events, event, handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import { isCovered } from "@client/core/window/covered";
import { hearKeys } from "@client/core/window/key-order";
import { enterText } from "@client/core/window/keyboard-back";
import { isButton, isChoice, takesLetters } from "@client/core/window/own-keys";
import { listenOnPage } from "@client/core/window/page-listeners";
import {
  isOfInputMethod,
  type KeyDescriptor,
  keyChord,
  keyDescriptor,
  writesSign,
} from "@client/core/window/pressed-key";
import { copyOfKey } from "@client/core/window/waiting-keys";

declare module "@client/core/loop/events" {
  interface Events {
    ":environment/touch-detected": null;
  }
}

export type KeyPlace = {
  readonly "in-input?"?: boolean;
  readonly "input-id"?: string;
  /** Nothing is typed in the input that the draft doesn't have, so undo and redo mean that. */
  readonly "is-stored?"?: boolean;
  /** In an editable element, such as a paragraph or a comment. */
  readonly "in-text?"?: boolean;
  /** A dialog covers the page. */
  readonly "in-dialog?"?: boolean;
  /** Enter presses what has the keyboard, or applies choices, of which that is one. */
  readonly "on-button?"?: boolean;
  readonly "on-choice?"?: boolean;
  /** A menu or a list is open, and letters are meant for it. */
  readonly "in-list?"?: boolean;
};

type Matched = Events[":keyboard/run-command"]["command"];

/** Gives the command that a key stands for at the moment, if there is one. */
type MatchShortcut = (system: System, descriptor: KeyDescriptor, place: KeyPlace) => Matched | undefined;

let matchShortcut: MatchShortcut | undefined;

/** Registers the table of shortcuts. It gets every key that no field has used. */
export function matchShortcutsWith(match: MatchShortcut): void {
  matchShortcut = match;
}

handle(":environment/touch-detected", () => ({ "apply-ops": [setAt([":env-info", ":touch?"], true)] }));

const heldKeys = new Set(["Control", "Meta", "Shift"]);

/**
 * Escape, or a press on the empty desk, was the last to take the keyboard from somewhere. After a press on anything else
 * nobody looks at the caret.
 */
let hasEscaped = false;

/** Whoever has left the text in that way and types on is back in it. The browser writes where the keyboard is by then. */
function goOnInText(window: Window, pressed: KeyboardEvent): void {
  const { document } = window;
  const { key, ctrlKey, metaKey, altKey } = pressed;
  const isTyped = writesSign(pressed) || (key === "Enter" && !(ctrlKey || metaKey || altKey));
  if (!hasEscaped || !isTyped || pressed.target !== document.body || isCovered(window)) return;
  // The copy comes by here as well while the caret's line is still to be drawn.
  hasEscaped = false;
  enterText();
  if (!document.activeElement?.dispatchEvent(copyOfKey(pressed))) pressed.preventDefault();
  hasEscaped = true;
}

listenOnPage((system) => {
  const { dispatch } = system;
  const { window } = system.platform;
  const { document, navigator } = window;
  if (navigator.maxTouchPoints > 0) dispatch(event(":environment/touch-detected"));

  const leave = ({ target }: Event) => {
    hasEscaped = target instanceof HTMLElement && "background" in target.dataset;
  };
  window.addEventListener("pointerdown", leave, { capture: true });
  hearKeys("key-listeners", ({ key, target }) => {
    hasEscaped ||= key === "Escape" && target !== document.body;
  });

  // On the window, so that it comes after an open menu's Escape.
  window.addEventListener("keydown", (pressed) => {
    const target = pressed.target as HTMLElement;
    // An editor prevents keys such as Mod-B without using them; those it uses don't get here.
    // Nor do those of an input method from a plain field.
    if (target.isContentEditable ? isOfInputMethod(pressed) : pressed.defaultPrevented) return;
    const descriptor = keyDescriptor(pressed);
    const input = target.closest?.("input, textarea, select");
    const command = matchShortcut?.(system, descriptor, {
      "in-input?": Boolean(input),
      "input-id": input?.id,
      "is-stored?": input?.matches("[data-stored=true]"),
      "in-text?": target.isContentEditable,
      "in-dialog?": isCovered(window),
      "on-button?": isButton(target),
      "on-choice?": isChoice(target),
      "in-list?": takesLetters(target),
    });
    // All is saved already, and nobody wants the page as a file.
    if (!command && keyChord(descriptor) === "Mod-S") return pressed.preventDefault();
    if (!command) return goOnInText(window, pressed);
    pressed.preventDefault();
    dispatch(event(":keyboard/run-command", { ...descriptor, command }));
  });
  document.addEventListener("keyup", (released) => {
    if (heldKeys.has(released.key)) dispatch(event(":keyboard/keyup", keyDescriptor(released)));
  });
});
