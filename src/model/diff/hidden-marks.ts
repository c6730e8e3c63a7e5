import type { RichText } from "@model/document/rich-text";
import { applyTextChange, isMarkChange } from "@model/operations/text/text-change";
import type { MarkChange } from "@model/operations/types";
import { charDiff } from "./char-diff";
import { bookkeepingMarks } from "./summary";
import { textDiffOps } from "./text-diff";

/**
 * The wording with what another version has changed in marks that no reader sees, such as breakdown tags, on words that
 * both have.
 */
export function withHiddenMarks(before: RichText, wording: RichText, other: RichText): RichText {
  const changes = (textDiffOps(before, other) ?? []).filter(isMarkChange).flatMap(({ p, l, m }) => {
    const hidden = Object.entries(m).filter(([key]) => bookkeepingMarks.has(key));
    return hidden.length > 0 ? [{ p, l, m: Object.fromEntries(hidden) }] : [];
  });
  let [from, to] = [0, 0];
  const carried: MarkChange[] = [];
  for (const [op, { length }] of changes.length > 0 ? charDiff(other.t, wording.t) : []) {
    const isShared = ({ p, l }: MarkChange) => op === 0 && from <= p && p + l <= from + length;
    for (const each of changes.filter(isShared)) carried.push({ ...each, p: each.p - from + to });
    if (op !== 1) from += length;
    if (op !== -1) to += length;
  }
  return applyTextChange(wording, carried);
}
