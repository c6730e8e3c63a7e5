import { type RefObject, useLayoutEffect } from "react";

type Selected = readonly [start: number, end: number];

/** Where a caret or a selection goes when the text changes around it. */
export function selectionAfter(before: string, after: string, [start, end]: Selected): Selected {
  if (before.slice(0, end) === after.slice(0, end)) return [start, end];
  const added = after.length - before.length;
  if (after.endsWith(before.slice(start))) return [start + added, end + added];
  const last = Math.max(0, end + added);
  return [start === end ? last : Math.min(start, last), last];
}

/** Lets a field that holds its own text follow co-writers and undo. Caret and selection stay at their letters. */
export function useShownText(
  field: RefObject<HTMLInputElement | HTMLTextAreaElement | null>,
  value: string,
): void {
  useLayoutEffect(() => {
    const element = field.current;
    if (!element || element.value === value) return;
    const { value: before, selectionStart: start, selectionEnd: end } = element;
    element.value = value;
    // The field of a time has neither.
    if (document.activeElement === element && start !== null && end !== null)
      element.setSelectionRange(...selectionAfter(before, value, [start, end]));
  });
}
