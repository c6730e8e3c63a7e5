/**
 * Whether a dialog covers the page. What lies behind it reacts to no key: nobody sees what an undo there takes back. A
 * listener on the window has to ask, since it gets the dialog's keys as well.
 */
export const isCovered = ({ document }: Pick<Window, "document">): boolean =>
  document.querySelector("dialog:modal") !== null;

/** Whoever types into one, such as a search, keeps the keyboard, whatever becomes of the text meanwhile. */
export const isInInput = (): boolean => Boolean(document.activeElement?.matches("input, textarea"));

let waiting: HTMLElement | undefined;

/** Gives a field the keyboard; under a dialog it waits until that has closed, where the browser would go back instead. */
export function giveKeyboard(field: HTMLElement, focus: () => void): void {
  focus();
  const isThere = field.contains(field.ownerDocument.activeElement);
  waiting = !isThere && isCovered(window) ? field : undefined;
}

/** To be called when a dialog has closed. */
export function giveWaitingKeyboard(): void {
  if (isCovered(window)) return;
  const field = waiting;
  waiting = undefined;
  if (field?.isConnected && !isInInput()) field.focus({ preventScroll: true });
}
