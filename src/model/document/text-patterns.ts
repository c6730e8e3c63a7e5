import { inAllLanguages } from "./script-words";

// Letters and digits, also with apostrophes and hyphens between them. Accents and vowel signs are part of
// their letter.
const WORD = /[\p{L}\p{Nd}]\p{M}*(?:['’‘-]*[\p{L}\p{Nd}]\p{M}*)*/gu;

const isPlainLetterOrDigit = (code: number): boolean =>
  (code >= 97 && code <= 122) || (code >= 65 && code <= 90) || (code >= 48 && code <= 57);

const isJoiner = (code: number): boolean => code === 39 || code === 45 || code === 0x2018 || code === 0x2019;

/** Text without accents or other scripts is counted by hand, several times faster than by the pattern. */
export function countWords(text: string): number {
  let count = 0;
  let isInWord = false;
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i);
    if (isPlainLetterOrDigit(code)) {
      if (!isInWord) count++;
      isInWord = true;
    } else if (!isJoiner(code)) {
      if (code > 127) return text.match(WORD)?.length ?? 0;
      isInWord = false;
    }
  }
  return count;
}

/** As plain keyboards write them: names that differ in these alone are one. The text is as long as before. */
export const withPlainApostrophes = (text: string): string => text.replace(/[‘’]/g, "'");

export const escapeForPattern = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&");

/** The first letter in upper case, the rest in lower case. */
export const capitalised = (text: string): string => {
  const [first = "", ...rest] = text;
  return first.toUpperCase() + rest.join("").toLowerCase();
};

const [JOINT, ARTICLE] = (["joints", "articles"] as const).map((name) => `(?:${inAllLanguages(name)})`);
/** "House of Cards", "Bord de la Mer", "Place de l'Horloge"; but "Lady Di", and "Ranch - The Barn". */
const SMALL_WORD = `(?<=[\\p{L}\\p{M}\\p{N}.,]\\s)(?:${JOINT}|(?<=\\s${JOINT}\\s)(?:${ARTICLE}|l(?=['’])))(?=['’\\s]+[\\p{L}\\p{N}])`;
const NAME_LETTER = new RegExp(
  `(?<=(?:^|[\\s(/«»“„"-])(?:[odl]['’])?)(?!${SMALL_WORD})\\p{L}|(?<=\\.)\\p{L}(?!\\p{L})`,
  "gu",
);

/** "O'HARA" becomes "O'Hara", "NORA'S" becomes "Nora's", and "A.P." stays. What has small letters keeps its capitals: "VW garage", "McCall". */
export const titleCase = (text: string): string =>
  (/\p{Ll}/u.test(text) ? text : text.toLowerCase())
    .replace(NAME_LETTER, (letter) => letter.toUpperCase())
    // The small letter of "İ" has its dot apart.
    .replace(/[iI]\u0307/g, ([letter]) => (letter === "I" ? "İ" : "i"));

const shiftedSigns = { superscript: "⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻", subscript: "₀₁₂₃₄₅₆₇₈₉₊₋" } as const;

/** Numbers stay apart from what they stand beside: ten to the sixth is not "106". Words stay as they are. */
export const shiftedNumber = (text: string, place: keyof typeof shiftedSigns): string =>
  /^[\d+-]+$/.test(text)
    ? text.replace(/./g, (sign) => shiftedSigns[place]["0123456789+-".indexOf(sign)]!)
    : text;
