/** Every way to take one word from each list; the last list changes fastest. */
export const phrases = (...lists: readonly (readonly string[])[]): readonly string[] =>
  lists.reduce((starts, words) => starts.flatMap((start) => words.map((word) => `${start} ${word}`)));
