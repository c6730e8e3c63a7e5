const stops = ":is(a[href], button, input, select, textarea, [tabindex], [contenteditable=true])";

/** Does what the browser does with a Tab that didn't have to wait, and tells where that has led. */
export function tabOn(document: Document, isBack: boolean): HTMLElement | undefined {
  const { activeElement: active, body } = document;
  if (!active || active === body) return undefined;
  const side = isBack ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  const all = [...body.querySelectorAll<HTMLElement>(`${stops}:not([tabindex="-1"])`)];
  const next = (isBack ? all.reverse() : all).find((stop) => {
    // What is hidden, disabled or behind a dialog doesn't take the keyboard.
    if (active.compareDocumentPosition(stop) & side) stop.focus();
    return document.activeElement !== active;
  });
  // The next letters replace what a line holds.
  if (next instanceof HTMLInputElement) next.select();
  return next;
}
