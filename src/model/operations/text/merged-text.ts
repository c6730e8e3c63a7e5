import type { TextChange } from "../types";
import { applyTextChange, respellingOf } from "./text-change";
import { transformTextOps } from "./transform-text";

/** What makes of the first text what two would have typed at the same time. The letters that stay keep their marks. */
export function mergingChange(before: string, first: string, later: string): TextChange {
  const [theirs, own] = [first, later].map((t) => respellingOf({ t: before }, { t }));
  return transformTextOps(theirs!, own!)[1];
}

/** What two have typed in one plain text at the same time, as it would stand in a paragraph. */
export const mergedText = (before: string, first: string, later: string): string =>
  applyTextChange({ t: first }, mergingChange(before, first, later)).t;
