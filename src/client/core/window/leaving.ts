let isClosing = false;

/** From now on the browser drops what the page asks for, unless a request says that it must outlive the page. */
export const isPageClosing = (): boolean => isClosing;

/**
 * Whether a field that hears of being left stays the active one. Its writer only looks at another window, as for words to
 * copy, and goes on with what stands there: not without its last space, nor with what an emptied field shows.
 */
export const isOnlyAway = (field: EventTarget): boolean => field === document.activeElement;

/**
 * Most fields hand over what was typed when they are left. One that goes away with its screen is never left; one that
 * stays keeps the keyboard.
 */
export function leaveField({ document }: Window): void {
  const field = document.activeElement;
  if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return;
  const { selectionStart: start, selectionEnd: end } = field;
  field.blur();
  // While its writer is in another window, the browser tells no field.
  if (!document.hasFocus()) field.dispatchEvent(new FocusEvent("focusout", { bubbles: true }));
  field.focus({ preventScroll: true });
  if (start !== null) field.setSelectionRange(start, end);
}

/** Another screen comes without a press in this one. No key may go on waiting: it would be written there. */
export const LEAVING_SCREEN = "leaving-screen";

export function leaveScreen(window: Window): void {
  window.dispatchEvent(new Event(LEAVING_SCREEN));
  leaveField(window);
}

/**
 * For a press that leaves the caret in the text. A field beside the text hands over what was typed, since it may go away
 * with what the press puts in its place.
 */
export function keepCaret(press: { preventDefault(): void }): void {
  press.preventDefault();
  leaveField(window);
}

export function leaveScreenOnClosing(window: Window): void {
  const close = () => {
    isClosing = true;
    leaveScreen(window);
  };
  // Before the others hear of it: they put the open draft away.
  window.addEventListener("pagehide", close, { capture: true });
  window.addEventListener("pageshow", () => {
    isClosing = false;
  });
}
