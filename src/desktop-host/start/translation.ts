import { capitalised } from "@model/document/text-patterns";
import { inFlavourTerms } from "@model/product/flavour-terms";
import french from "@model/texts/french.json";
import { filledText, type Texts, textsOf } from "@model/texts/texts";
import { component } from "./components";

/** A text's key with its English words. */
export type TextPair = readonly [key: string, english: string];

export interface Translation {
  readonly locale: () => string;
  setLocale(locale: string): void;
  text(pair: TextPair, args?: readonly unknown[]): string;
  /** With a capital at the start and nowhere else. */
  capitalised(pair: TextPair, args?: readonly unknown[]): string;
  upperCased(pair: TextPair, args?: readonly unknown[]): string;
  /** A plain text is shown as it is, in the words of this flavour. */
  textOrPlain(text: TextPair | string): string;
}

declare module "./components" {
  interface Components {
    readonly ":app.system/translation": Translation;
  }
}

/** Languages other than English. A key that one of them lacks shows its English words. */
const languages: Readonly<Record<string, Texts>> = { fr: textsOf(french) };

const MISSING = "[Missing tr resource]";

export function openTranslation(): Translation {
  let locale = "en";
  const swapped = new Map<string, string>();
  const inFlavour = (english: string): string => {
    const known = swapped.get(english) ?? inFlavourTerms(english);
    swapped.set(english, known);
    return known;
  };
  const text: Translation["text"] = ([key, english], args) => {
    const template = languages[locale]?.get(key) ?? (english ? inFlavour(english) : MISSING);
    return filledText(template, args);
  };
  return {
    locale: () => locale,
    setLocale(next) {
      locale = next;
    },
    text,
    capitalised: (pair, args) => capitalised(text(pair, args)),
    upperCased: (pair, args) => text(pair, args).toUpperCase(),
    textOrPlain: (given) =>
      typeof given === "string" ? given && text([`menu/${given}`, given]) : text(given, given),
  };
}

component(":app.system/translation", { start: openTranslation });
