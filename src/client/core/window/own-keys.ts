// Which plain keys belong to the control or list that has the keyboard, and are no shortcuts there.

/** These Enter doesn't press, as it applies what was chosen. Of a few choices that is the one which holds. */
const choices = "[role=tab], [role=checkbox], [role=radio], [role=switch], [aria-pressed=true]";

/** Enter presses it. */
export const isButton = (target: Element): boolean =>
  Boolean(target.matches?.("button, a[href], [role=button]"));

/** In a dialog of choices Enter takes them all. */
export const isChoice = (target: Element): boolean => Boolean(target.matches?.(choices));

/**
 * Letters are meant for an open menu or list, also where they do nothing. One that is part of the page has them only
 * while it has the keyboard.
 */
export function takesLetters(target: Element): boolean {
  const lists = "[role=menu], [role=listbox]";
  const isOpen = (list: Element) => !list.closest("[inert]");
  return (
    Boolean(target.closest?.(lists)) ||
    Array.from(document.querySelectorAll(`.overlay-layer :is(${lists})`)).some(isOpen)
  );
}
