/** From the start up to, not including, the end. */
export type WordRange = readonly [start: number, end: number];

const WORD = /[\p{L}\p{N}][\p{L}\p{M}\p{N}]*(?:['’‘][\p{L}\p{N}][\p{L}\p{M}\p{N}]*)*/gu;
const MOST_LETTERS = 100;

/** Words are letters, marks and digits, with apostrophes inside. All else is skipped, and so is what can't be a word. */
export const wordRanges = (text: string): readonly WordRange[] =>
  Array.from(text.matchAll(WORD), ({ index, 0: word }): WordRange => [index, index + word.length]).filter(
    ([start, end]) => end - start <= MOST_LETTERS,
  );

export function isOneWord(text: string): boolean {
  const [start, end] = wordRanges(text)[0] ?? [];
  return start === 0 && end === text.length;
}

/** Dictionaries know only the straight one. */
export const withStraightApostrophes = (word: string): string => word.replace(/[’‘]/g, "'");

/** Who learns a name learns its possessive, and the other way round. */
export function learnedForms(word: string): readonly [stem: string, possessive: string] {
  const stem = withStraightApostrophes(word).replace(/'s$/i, "");
  return [stem, `${stem}'s`];
}

/** More than four words, of which more than three in ten are wrong. */
export const isOtherLanguage = (words: number, wrong: number): boolean => words > 4 && wrong * 10 > words * 3;
