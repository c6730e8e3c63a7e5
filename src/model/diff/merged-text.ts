import { applyTextChange } from "@model/operations/text/text-change";
import { transformTextOps } from "@model/operations/text/transform-text";
import { retextKeepMarksOps } from "./text-diff";

/** What two have typed in one plain text at the same time, as it would stand in a paragraph. */
export function mergedText(before: string, first: string, later: string): string {
  const [theirs, own] = [first, later].map((text) => retextKeepMarksOps({ t: before }, text));
  return applyTextChange({ t: first }, transformTextOps(theirs!, own!)[1]).t;
}
