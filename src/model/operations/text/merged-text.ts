import { applyTextChange, respellingOf } from "./text-change";
import { transformTextOps } from "./transform-text";

/** What two have typed in one plain text at the same time, as it would stand in a paragraph. */
export function mergedText(before: string, first: string, later: string): string {
  const [theirs, own] = [first, later].map((t) => respellingOf({ t: before }, { t }));
  return applyTextChange({ t: first }, transformTextOps(theirs!, own!)[1]).t;
}
