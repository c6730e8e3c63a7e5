import { inAllLanguages, type ScriptLanguage, scriptWords } from "./script-words";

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

/**
 * What gets a capital in a name: "House of Cards", "Bord de la Mer", "Place de l'Horloge"; but "Lady Di", and "Ranch -
 * The Barn".
 */
function nameLetters(joints: string, articles: string, elisions: string): RegExp {
  const joint = `(?:${joints}${elisions && `|(?:${elisions})(?=['’])`})`;
  const small = `(?<=[\\p{L}\\p{M}\\p{N}.,]\\s)(?:${joint}|(?<=\\s${joint}\\s)(?:${articles}|l(?=['’])))(?=['’\\s]+[\\p{L}\\p{N}])`;
  const behindElision = "(?<=\\s(?:dell|all)['’])\\p{L}(?=\\p{L})";
  return new RegExp(
    `(?<=(?:^|[\\s(/«»“„"-])(?:[odl]['’])?)(?!${small})\\p{L}|(?<=\\.)\\p{L}(?!\\p{L})|${behindElision}`,
    "gu",
  );
}

const [joints, articles] = [inAllLanguages("joints"), inAllLanguages("articles")];
const inAnyName = nameLetters(joints, articles, "");
const inTypedName = nameLetters(joints, articles, "d|dell|all");
const byLanguage: ReadonlyMap<string | undefined, { readonly person: RegExp; readonly place: RegExp }> =
  new Map(
    Object.entries(scriptWords).map(([language, row]) => [
      language,
      {
        person: nameLetters(row.joints, row.articles, row.elisions[0]),
        place: nameLetters(joints, articles, row.elisions[1]),
      },
    ]),
  );

function withCapitals(text: string, letters: RegExp): string {
  const hasSmall = /\p{Ll}/u.test(text);
  return (
    (hasSmall ? text : text.toLowerCase())
      .replace(hasSmall && /\p{Lu}/u.test(text) ? inTypedName : letters, (letter) => letter.toUpperCase())
      // The small letter of "İ" has its dot apart.
      .replace(/[iI]\u0307/g, ([letter]) => (letter === "I" ? "İ" : "i"))
  );
}

/**
 * "O'HARA" becomes "O'Hara", "NORA'S" becomes "Nora's", and "A.P." stays. What has small letters keeps its capitals: "VW
 * garage", "McCall". With the language of the script "ANNA DE LUCA" isn't taken for a "FEMME DE MÉNAGE".
 */
export const titleCase = (text: string, language?: ScriptLanguage): string =>
  withCapitals(text, byLanguage.get(language)?.person ?? inAnyName);

/** The same for a place, which may lie in another country than its script: "Place de la Concorde". */
export const placeCase = (text: string, language?: ScriptLanguage): string =>
  withCapitals(text, byLanguage.get(language)?.place ?? inAnyName);

const shiftedSigns = { superscript: "⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻", subscript: "₀₁₂₃₄₅₆₇₈₉₊₋" } as const;

/** A minus is written as on keyboards, or as a dash or sign of its own, as in journals. */
const NUMBER_SIGNS = String.raw`\d+\u2010-\u2013\u2212-`;
/** Or several, as of footnotes: "1, 2". */
const isNumber = new RegExp(`^[${NUMBER_SIGNS}]+(?:, ?[${NUMBER_SIGNS}]+)*$`);
const anyNumberSign = new RegExp(`[${Object.values(shiftedSigns).join("")}${NUMBER_SIGNS}]`, "g");

/** Numbers stay apart from what they stand beside: ten to the sixth is not "106". Words stay as they are. */
export const shiftedNumber = (text: string, place: keyof typeof shiftedSigns): string =>
  // What is neither a digit nor a plus is a minus, which comes last.
  isNumber.test(text)
    ? text.replace(/[^, ]/g, (sign) => shiftedSigns[place].at("0123456789+".indexOf(sign))!)
    : text;

/** Alike for a text and for the same with shifted numbers, letter by letter. */
export const withoutNumbers = (text: string): string => text.replace(anyNumberSign, "0");

/** Every blank as a plain one, but for the wide space by which a Japanese paragraph begins. */
export const narrowed = (text: string): string => text.replace(/[^\S\u3000]/g, " ");

/** Without the blanks at its start, but with that space. */
export const trimmedStart = (text: string): string => text.replace(/^[^\S\u3000]+/, "");
