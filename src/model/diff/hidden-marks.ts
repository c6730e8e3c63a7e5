import { nameFinder } from "@model/document/names-in-text";
import type { RichText } from "@model/document/rich-text";
import { applyTextChange, isMarkChange } from "@model/operations/text/text-change";
import type { MarkChange } from "@model/operations/types";
import { charDiff } from "./char-diff";
import { bookkeepingMarks } from "./summary";
import { textDiffOps } from "./text-diff";

type Place = Pick<MarkChange, "p" | "l">;

/** Where a rewritten text has the same words in their turn, else for the last time. */
function sameWords(text: string, { p, l }: Place, rewritten: string): Place | undefined {
  const find = nameFinder([text.slice(p, p + l)]);
  const turn = Array.from(find(text)).findIndex(({ start }) => start === p);
  const places = turn < 0 ? [] : Array.from(find(rewritten));
  const found = places[turn] ?? places.at(-1);
  return found && { p: found.start, l: found.end - found.start };
}

/**
 * The wording with what another version has changed in marks that no reader sees, such as breakdown tags, on words that
 * both have.
 */
export function withHiddenMarks(
  before: RichText,
  wording: RichText,
  other: RichText,
  isWanted: (key: string, value: unknown) => boolean = (key) => bookkeepingMarks.has(key),
): RichText {
  const changes = (textDiffOps(before, other) ?? []).filter(isMarkChange).flatMap(({ p, l, m }) => {
    const hidden = Object.entries(m).filter(([key, value]) => isWanted(key, value));
    return hidden.length > 0 ? [{ p, l, m: Object.fromEntries(hidden) }] : [];
  });
  let [from, to] = [0, 0];
  const carried: MarkChange[] = [];
  const open = new Set(changes);
  for (const [op, { length }] of changes.length > 0 ? charDiff(other.t, wording.t) : []) {
    const isShared = ({ p, l }: MarkChange) => op === 0 && from <= p && p + l <= from + length;
    for (const each of changes.filter(isShared)) {
      carried.push({ ...each, p: each.p - from + to });
      open.delete(each);
    }
    if (op !== 1) from += length;
    if (op !== -1) to += length;
  }
  // Of texts that share little nothing counts as the same, but what is tagged is still there.
  for (const each of open) {
    const { by: _, "pasted-by": __, ...m } = each.m;
    const place = Object.keys(m).length > 0 && sameWords(other.t, each, wording.t);
    if (place) carried.push({ ...place, m });
  }
  return applyTextChange(wording, carried);
}
