import { giveKeyboardBack } from "@client/core/window/keyboard-back";
import { isOfInputMethod } from "@client/core/window/pressed-key";
import { useEffect, useLayoutEffect, useRef } from "react";

/** Whoever closes on Escape, the one opened last at the end. */
const closers: { readonly current: () => void }[] = [];

export function closeLast(event: KeyboardEvent): void {
  // A field that used the key for itself has prevented its default.
  if (event.key !== "Escape" || event.defaultPrevented || isOfInputMethod(event)) return;
  const last = closers.at(-1);
  if (!last) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  last.current();
}

/** For whatever closes: the keyboard goes back to where the writer was. */
export function useKeyboardBack(isOpen: boolean): void {
  // Before the next key, and when all that changes with it is drawn.
  useLayoutEffect(() => (isOpen ? () => queueMicrotask(giveKeyboardBack) : undefined), [isOpen]);
}

/** Escape closes what was opened last, wherever the focus is. */
export function useEscape(isOpen: boolean, close: () => void): void {
  useKeyboardBack(isOpen);
  useEscapeKey(isOpen, close);
}

/** For whatever only takes the key, and stays. */
export function useEscapeKey(isOpen: boolean, close: () => void): void {
  const latest = useRef(close);
  useEffect(() => {
    latest.current = close;
  });
  useEffect(() => {
    if (!isOpen) return;
    if (closers.length === 0) document.addEventListener("keydown", closeLast);
    closers.push(latest);
    return () => {
      closers.splice(closers.indexOf(latest), 1);
      if (closers.length === 0) document.removeEventListener("keydown", closeLast);
    };
  }, [isOpen]);
}
