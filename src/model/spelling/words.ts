/** From the start up to, not including, the end. */
export type WordRange = readonly [start: number, end: number];

const WORD = String.raw`[\p{L}\p{N}][\p{L}\p{M}\p{N}]*(?:['’‘][\p{L}\p{N}][\p{L}\p{M}\p{N}]*)*`;
const ADDRESS = String.raw`(?:\p{L}+://|www\.|[\p{L}\p{N}._+-]{1,64}@)\S+`;
const WORD_OR_ADDRESS = new RegExp(`${ADDRESS}|(${WORD})`, "gu");
const MOST_LETTERS = 100;
const DIGIT = /\p{N}/u;

/**
 * Words are letters and marks, with apostrophes inside. All else is skipped, and so are what can't be a word and
 * letters with digits: "(60s)" stands beside half the names of a screenplay, and no dictionary knows "H2O" or "A4".
 * Nor does it know the addresses of pages and people.
 */
export const wordRanges = (text: string): readonly WordRange[] =>
  Array.from(text.matchAll(WORD_OR_ADDRESS)).flatMap(({ index, 1: word }): readonly WordRange[] =>
    !word || word.length > MOST_LETTERS || DIGIT.test(word) ? [] : [[index, index + word.length]],
  );

export function isOneWord(text: string): boolean {
  const [start, end] = wordRanges(text)[0] ?? [];
  return start === 0 && end === text.length;
}

/** A capital means a name there. */
export const isInsideSentence = (text: string, start: number): boolean =>
  /[\p{L}\p{N},;] $/u.test(text.slice(0, start));

/** A dictionary can't judge a word that is written in none of its letters. */
export const isForeignScript = (word: string, locale: string): boolean =>
  !(locale.startsWith("ru") ? /\p{Script=Cyrillic}/u : /\p{Script=Latin}/u).test(word);

/** Dictionaries know only the straight one. */
export const withStraightApostrophes = (word: string): string => word.replace(/[’‘]/g, "'");

/** English may write "café" and "naïve" either way, and its dictionaries know one of them. */
export const withoutAccents = (word: string): string => word.normalize("NFD").replace(/\p{M}/gu, "");

/** French and Italian write "d'Elara" where their dictionaries know "Elara". */
export const nameBehindApostrophe = (word: string): string | undefined =>
  /['’‘](\p{Lu}\p{L}.*)$/u.exec(word)?.[1];

const HYPHENATED = /(?<![\p{L}\p{M}'’‘])[\p{L}\p{M}'’‘]+(?:-[\p{L}\p{M}'’‘]+)+/gu;

/** Blanks out the known words with a hyphen, such as "week-end", whose halves may stand in no dictionary. */
export const withoutHyphenated = (text: string, isKnown: (word: string) => boolean): string =>
  text.replace(HYPHENATED, (word) => (isKnown(word) ? " ".repeat(word.length) : word));

/** Who learns a name learns its possessive, and the other way round. */
export function learnedForms(word: string): readonly [stem: string, possessive: string] {
  const stem = withStraightApostrophes(word).replace(/'s$/i, "");
  return [stem, `${stem}'s`];
}

/** More than four words, of which more than three in ten are wrong. */
export const isOtherLanguage = (words: number, wrong: number): boolean => words > 4 && wrong * 10 > words * 3;
