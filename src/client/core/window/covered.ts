/**
 * Whether a dialog covers the page. What lies behind it reacts to no key: nobody sees what an undo there takes back. A
 * listener on the window has to ask, since it gets the dialog's keys as well.
 */
export const isCovered = ({ document }: Pick<Window, "document">): boolean =>
  document.querySelector("dialog:modal") !== null;

/** Whoever types into one, such as a search, keeps the keyboard, whatever becomes of the text meanwhile. */
export const isInInput = (): boolean => Boolean(document.activeElement?.matches("input, textarea"));

/** Words beside the text that are marked with the mouse. Whoever copies then means them, whatever is selected in the text. */
export function isMarkedBeside(): boolean {
  const marked = getSelection();
  const place = marked?.anchorNode?.parentElement?.closest("[data-text-of], aside, .comment-card");
  return marked?.isCollapsed === false && place?.matches("aside, .comment-card") === true;
}
