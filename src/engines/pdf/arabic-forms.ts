// Arabic letters as they look in their place. The font would build them of parts that several letters share, and
// a reader that copies or searches the file would take one letter for another.

/** Each letter, or ligature of two, with its forms: alone, last, first and between. The last two are not there for all. */
const forms = new Map<string, string[]>();
for (let code = 0xfb50; code <= 0xfefc; code++) {
  const isLetter = code <= 0xfbb1 || (code >= 0xfbd3 && code <= 0xfbff) || code >= 0xfe80;
  // Two forms of a letter that Arabic itself only has at the end.
  if (!isLetter || code === 0xfbe8 || code === 0xfbe9) continue;
  const form = String.fromCodePoint(code);
  const letters = form.normalize("NFKC");
  if (/^(?:\p{L}|لا|لأ|لإ|لآ)$/u.test(letters)) forms.set(letters, [...(forms.get(letters) ?? []), form]);
}

/** A word without vowel signs, which need the font's own places for them. */
const WORD = /(?<![\p{L}\p{M}\u0640])[\u0621-\u063a\u0641-\u064a\u066e-\u06d3]+(?![\p{L}\p{M}\u0640])/gu;

export const inArabicForms = (text: string): string =>
  text.replace(WORD, (word) => {
    const letters = word.match(/ل[اأإآ]|./gu) ?? [];
    if (!letters.every((letter) => forms.has(letter))) return word;
    return letters
      .map((letter, index) => {
        const [alone, last = alone, first = alone, between = last] = forms.get(letter)!;
        const isJoined = index > 0 && forms.get(letters[index - 1]!)!.length === 4;
        const joins = index < letters.length - 1 && forms.get(letters[index + 1]!)!.length > 1;
        return isJoined ? (joins ? between : last) : joins ? first : alone;
      })
      .join("");
  });

/** Also those that stand alone are left whole, unless a word beside them needs the parts. */
export const shapingOf = (text: string) =>
  /[\ufb50-\ufefc]/.test(text) && !/[\u0621-\u064a\u066e-\u06d3]/.test(text) ? { ccmp: false } : [];
