import { type RefObject, useLayoutEffect } from "react";

/** Where a caret goes when the text changes around it. */
function caretAfter(before: string, after: string, caret: number): number {
  const isUntouched = before.slice(0, caret) === after.slice(0, caret);
  return isUntouched ? caret : Math.max(0, caret + after.length - before.length);
}

/** Lets a field that holds its own text follow co-writers and undo. The caret stays between its letters. */
export function useShownText(
  field: RefObject<HTMLInputElement | HTMLTextAreaElement | null>,
  value: string,
): void {
  useLayoutEffect(() => {
    const element = field.current;
    if (!element || element.value === value) return;
    const caret = caretAfter(element.value, value, element.selectionStart ?? 0);
    element.value = value;
    if (document.activeElement === element) element.setSelectionRange(caret, caret);
  });
}
