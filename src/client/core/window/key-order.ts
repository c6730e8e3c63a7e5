// Who hears a key before the field, menu or dialog that has the keyboard. Each of them can keep it from all behind, with
// `stopImmediatePropagation`, and let it come again as a copy. docs/keys.md tells the whole way.

import { isEnterInWord, isOfInputMethod } from "./pressed-key";

/** In this order, whatever was imported first. The names are those of the files. */
const files = [
  "first-letter",
  "keyboard-back",
  "after-scrolling",
  "typed-on",
  "keys-ahead",
  "key-listeners",
  "late-features",
  "held-keys",
] as const;

type Hear = (pressed: KeyboardEvent) => void;

const hearing = new Map<(typeof files)[number], Hear>();

/** The returned function ends it. */
export function hearKeys(file: (typeof files)[number], hear: Hear): () => void {
  hearing.set(file, hear);
  return () => void hearing.delete(file);
}

if (typeof window === "object")
  window.addEventListener(
    "keydown",
    (pressed) => {
      // Who begins or ends with this key doesn't get it any more.
      const before = new Map(hearing);
      for (const file of files) {
        const hear = before.get(file);
        if (hear && hear === hearing.get(file)) hear(pressed);
        if (pressed.cancelBubble) return;
      }
      // In a plain field no view hears these. Rich text needs them, and has ways of its own.
      const isRich = pressed.target instanceof HTMLElement && pressed.target.isContentEditable;
      if (isOfInputMethod(pressed) && !isEnterInWord(pressed) && !isRich) pressed.stopImmediatePropagation();
    },
    { capture: true },
  );
