import type { Keyword } from "@model/data";
import { lookup } from "@model/data";
import { inFlavourTerms } from "@model/product/flavour-terms";
import { component } from "../loop/components";
import { effect } from "../loop/effects";

/** The text for a key in the writer's language; `args` fill "%1" to "%5". */
export type Text = (key: string, english: string, args?: readonly unknown[]) => string;

export interface Translation {
  text: Text;
  setLocale(locale: Keyword | null): void;
}

declare module "../loop/components" {
  interface Components {
    readonly ":editor.system/translation": Translation;
  }
}

declare module "../loop/effects" {
  interface Effects {
    /** Switches the language of the interface. */
    readonly "locale/set"?: Keyword | null;
  }
}

/** The texts of languages other than English by their keys; a key without one shows its English text. */
const languages: ReadonlyMap<string, Readonly<Record<string, string>>> = new Map();

export const hasTexts = (locale: Keyword): boolean => languages.has(locale);

export function openTranslation(locale: Keyword | null, toFlavour: (text: string) => string): Translation {
  let texts = languages.get(locale ?? "");
  // The same few hundred texts are asked for at every drawing.
  const adapted = new Map<string, string>();
  const inFlavour = (template: string): string => {
    let text = adapted.get(template);
    if (text === undefined) {
      text = toFlavour(template);
      adapted.set(template, text);
    }
    return text;
  };
  return {
    text(key, english, args) {
      const template = texts?.[key] ?? inFlavour(english);
      return args
        ? template.replace(/%([1-5])/g, (mark, place) => {
            const value = args[Number(place) - 1];
            return value === undefined ? mark : String(value ?? "");
          })
        : template;
    },
    setLocale(next) {
      texts = languages.get(next ?? "");
    },
  };
}

component(":editor.system/translation", {
  uses: [":editor.system/storage"],
  start(parts) {
    const locale = lookup(parts[":editor.system/storage"].startData, "locale");
    return openTranslation(locale as Keyword | null, inFlavourTerms);
  },
});

effect("locale/set", (locale, system) => system[":editor.system/translation"].setLocale(locale));
