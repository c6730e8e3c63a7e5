// Letters, digits, apostrophes and hyphens that end in a letter or digit. Accents and vowel signs are part of
// their letter.
const WORD = /(?:['’‘-]*[\p{L}\p{Nd}]\p{M}*)+/gu;

export const countWords = (text: string): number => text.match(WORD)?.length ?? 0;

export const escapeForPattern = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&");
