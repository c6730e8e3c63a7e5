/**
 * Whether a dialog covers the page. What lies behind it reacts to no key: nobody sees what an undo there takes back. A
 * listener on the window has to ask, since it gets the dialog's keys as well.
 */
export const isCovered = ({ document }: Pick<Window, "document">): boolean =>
  document.querySelector("dialog:modal") !== null;
