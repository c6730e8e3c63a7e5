// Finds commented words again in a paragraph that has been edited.

import { charDiff } from "@model/diff/char-diff";
import type { HighlightCopy, Stretch } from "./records";
import { commentedStretch } from "./records";

/** From the first to the last of the stretch's letters that the diff keeps. */
function alongDiff(before: string, after: string, [start, end]: Stretch): Stretch | undefined {
  let found: Stretch | undefined;
  let from = 0;
  let to = 0;
  for (const [kind, { length }] of charDiff(before, after)) {
    const [first, last] = [Math.max(start, from), Math.min(end, from + length)];
    if (kind === 0 && first < last) found = [found?.[0] ?? to + first - from, to + last - from];
    if (kind <= 0) from += length;
    if (kind >= 0) to += length;
  }
  return found;
}

const isLetter = (character: string | undefined) => /[\p{L}\p{N}]/u.test(character ?? "");

/** Where the words stand, if they stand there once and not inside longer ones. */
function onlyPlace(text: string, words: string): Stretch | undefined {
  const start = text.indexOf(words);
  const end = start + words.length;
  const isAlone = start >= 0 && !text.includes(words, start + 1);
  return isAlone && !isLetter(text[start - 1]) && !isLetter(text[end]) ? [start, end] : undefined;
}

/** Where a copy's commented words stand in the paragraph's present text; nothing when none is left. */
export function carryStretch(copy: HighlightCopy, text: string): Stretch | undefined {
  const { t: before } = copy.content;
  const stretch = commentedStretch(copy);
  if (stretch[0] >= stretch[1]) return undefined;
  if (before === text) return stretch;
  const words = before.slice(...stretch);
  const carried = alongDiff(before, text, stretch);
  if (carried && text.slice(...carried) === words) return carried;
  // A diff knows no move, and its cleanup swallows a few words between two rewritten parts.
  return (onlyPlace(before, words) && onlyPlace(text, words)) || carried;
}

/** The same for texts that differ in one place, as they do from key to key. It needs no diff. */
export function shiftStretch(before: string, after: string, [start, end]: Stretch): Stretch | undefined {
  const shorter = Math.min(before.length, after.length);
  let head = 0;
  while (head < shorter && before[head] === after[head]) head++;
  let tail = 0;
  while (tail < shorter - head && before.at(-1 - tail) === after.at(-1 - tail)) tail++;
  const editEnd = before.length - tail;
  const growth = after.length - before.length;
  if (editEnd <= start) return [start + growth, end + growth];
  if (head >= end) return [start, end];
  const from = start < head ? start : editEnd + growth;
  const to = end > editEnd ? end + growth : head;
  return from < to ? [from, to] : undefined;
}
