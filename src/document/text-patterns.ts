// Letters, digits, apostrophes and hyphens that end in a letter or digit.
const WORD = /(?:['’‘-]*[\p{L}\p{Nd}])+/gu;

export const countWords = (text: string): number => text.match(WORD)?.length ?? 0;

export const wordsOf = (text: string): readonly string[] => text.match(WORD) ?? [];

export const escapeForPattern = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&");
