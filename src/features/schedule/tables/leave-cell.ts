/** Ends the typing in a field; within a table the arrows then move the selection again. */
export function leaveCell(field: HTMLElement): void {
  const table = field.closest<HTMLElement>(".schedule-table");
  field.blur();
  table?.focus({ preventScroll: true });
}
