/** Marks a field in which a letter has taken the place of the value. That may be a mistake, which Escape takes back. */
export const OPENED_BY_LETTER = "data-opened-by-letter";

/** Ends the typing in a field; within a table the arrows then move the selection again. */
export function leaveCell(field: HTMLElement): void {
  const table = field.closest<HTMLElement>(".schedule-table");
  field.blur();
  table?.focus({ preventScroll: true });
}
