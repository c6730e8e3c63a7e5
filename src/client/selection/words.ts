import type { TextRange } from "@client/richtext/editor/edit-decorations";

const words = new Intl.Segmenter(undefined, { granularity: "word" });

/** The word, or the gap between words, that a double click at the offset selects. */
export function wordAt(text: string, offset: number): TextRange {
  const found = words.segment(text).containing(Math.min(offset, text.length - 1));
  return found ? [found.index, found.index + found.segment.length] : [offset, offset];
}

/** The start of the word before the offset, or the end of the one after it. */
export function wordEdge(text: string, offset: number, isBack: boolean): number {
  const edges = [...words.segment(text)]
    .filter(({ isWordLike }) => isWordLike)
    .map(({ index, segment }) => (isBack ? index : index + segment.length));
  return isBack
    ? (edges.findLast((at) => at < offset) ?? 0)
    : (edges.find((at) => at > offset) ?? text.length);
}
