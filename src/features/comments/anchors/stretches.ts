// Where commented words stand in a drawn paragraph. While somebody types, the last answer is shifted; the diff
// against the copy follows at the next pause.

import { carryStretch, shiftStretch } from "@model/comments/carry";
import type { HighlightCopy, Stretch } from "@model/comments/records";
import { equal } from "@model/data";

type Found = { readonly text: string; readonly stretch: Stretch | undefined; readonly isExact: boolean };

const lastFound = new WeakMap<HighlightCopy, Found>();

const exactly = (copy: HighlightCopy, text: string): Found => ({
  text,
  stretch: carryStretch(copy, text),
  isExact: true,
});

export function stretchIn(copy: HighlightCopy, text: string): Stretch | undefined {
  const last = lastFound.get(copy);
  if (last?.text === text) return last.stretch;
  const found =
    last && text !== copy.content.t
      ? { text, stretch: last.stretch && shiftStretch(last.text, text, last.stretch), isExact: false }
      : exactly(copy, text);
  lastFound.set(copy, found);
  return found.stretch;
}

/** Replaces shifted answers by exact ones; true when one of them differs. */
export function settleStretches(copies: readonly HighlightCopy[]): boolean {
  let hasMoved = false;
  for (const copy of copies) {
    const last = lastFound.get(copy);
    if (!last || last.isExact) continue;
    const found = exactly(copy, last.text);
    lastFound.set(copy, found);
    hasMoved ||= !equal(found.stretch, last.stretch);
  }
  return hasMoved;
}
