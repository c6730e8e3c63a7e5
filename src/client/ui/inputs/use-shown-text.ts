import { type DiffRun, letterDiff } from "@model/diff/char-diff";
import { type RefObject, useLayoutEffect } from "react";

type Selected = readonly [start: number, end: number];

/** What has come at the place itself stands behind it. */
function placeAfter(runs: readonly DiffRun[], place: number): number {
  let [left, offset] = [place, 0];
  for (const [op, { length }] of runs) {
    if (left === 0) break;
    const passed = op === 1 ? length : Math.min(left, length);
    if (op !== 1) left -= passed;
    if (op !== -1) offset += passed;
  }
  return offset;
}

/** Where a caret or a selection goes when the text changes around it. What is selected whole stays so. */
export function selectionAfter(before: string, after: string, [start, end]: Selected): Selected {
  if (start < end && end - start === before.length) return [0, after.length];
  const runs = letterDiff(before, after);
  return [placeAfter(runs, start), placeAfter(runs, end)];
}

/** Lets a field that holds its own text follow co-writers and undo. Caret and selection stay at their letters. */
export function useShownText(
  field: RefObject<HTMLInputElement | HTMLTextAreaElement | null>,
  value: string,
): void {
  // Until its text was set once, the browser itself takes over each new default, and throws the caret to the start.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once is enough
  useLayoutEffect(() => {
    if (field.current) field.current.value = value;
  }, []);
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
