// How a line goes on in the next one.

/** Chinese and Japanese have no spaces, and their lines are broken anywhere. */
const UNSPACED = String.raw`[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\u3000-\u303f\uff01-\uff65]`;
/** With the signs that French parts from it by a space, at which no line ends. */
const FIRST_WORD = new RegExp(
  String.raw`^(?:${UNSPACED}|(?:«\s)?\S+(?:\s[?!:;»][^\s\p{L}\p{N}]*(?!\S))*)`,
  "u",
);
const INSIDE_UNSPACED = new RegExp(`${UNSPACED}\n${UNSPACED}`, "u");

export const indentOf = (line: string): number => line.length - line.trimStart().length;

export const firstWord = (text: string): string => FIRST_WORD.exec(text)?.[0] ?? "";

/** A line that ends in a hyphen was broken there. */
export const joinedLines = (before: string, after: string): string =>
  before === "" ||
  /[^\s-]-$/.test(before.slice(-2)) ||
  INSIDE_UNSPACED.test(`${before.slice(-2)}\n${after.slice(0, 2)}`)
    ? before + after
    : `${before} ${after}`;

/** A word that was broken at the end of a line; prose is set that way. */
const BROKEN = /([\p{L}\p{M}]+)([-\u2010\u00ad])$/u;

/** Those that stand whole in some line. */
export function wordsInLines(lines: readonly string[]): ReadonlySet<string> {
  const words = new Set<string>();
  let isRest = false;
  for (const text of lines) {
    const found = text.toLowerCase().match(/[\p{L}\p{M}]+(?:-[\p{L}\p{M}]+)*/gu) ?? [];
    const isBroken = BROKEN.test(text.slice(-40));
    for (const word of found.slice(isRest ? 1 : 0, isBroken ? -1 : undefined)) words.add(word);
    isRest = isBroken;
  }
  return words;
}

/** Whether the hyphen belongs to the word is told by the rest of the text. */
export function withNextLine(before: string, after: string, words: ReadonlySet<string>): string {
  const [, first = "", hyphen] = BROKEN.exec(before.slice(-40)) ?? [];
  const [rest] = /^[\p{Ll}\p{M}]+/u.exec(after.slice(0, 40)) ?? [];
  if (!hyphen || !rest) return joinedLines(before, after);
  const start = first.toLowerCase();
  const isCompound =
    hyphen !== "\u00ad" &&
    !words.has(start + rest) &&
    (words.has(`${start}-${rest}`) || (words.has(start) && words.has(rest)));
  return (isCompound ? before : before.slice(0, -1)) + after;
}
