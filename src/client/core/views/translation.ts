import { type Dict, getIn, type Keyword, lookup } from "@model/data";
import { inFlavourTerms } from "@model/product/flavour-terms";
import { filledText, firstSpoken, type Text, type Texts, textsOf } from "@model/texts/texts";
import { component } from "../loop/components";
import { effect } from "../loop/effects";
import { loadLater } from "../start/later-code";
import { tellTimesIn } from "./time-text";

export type { Text };

export interface Translation {
  text: Text;
  /** Resolves once the texts are there. */
  setLocale(locale: Keyword | null): Promise<void>;
  /** Of the texts that are shown. */
  language(): string;
  /** Tells when they are those of another language; returns how to stop. */
  watch(changed: () => void): () => void;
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

/** Languages other than English. A key that one of them lacks shows its English text. */
const languages: Readonly<Record<string, () => Promise<Texts>>> = {
  fr: () => loadLater(["french"], async () => textsOf((await import("@model/texts/french.json")).default)),
};

/** What the account or this device has chosen, or else the first language of the browser that the interface speaks. */
export function startLocale(stored: Dict<string, unknown>, { languages: spoken }: Navigator): Keyword | null {
  const chosen = getIn(stored, ["current-account", ":settings", ":locale"]) ?? lookup(stored, "locale");
  // Safe: only this client writes these keys.
  return chosen ? (chosen as Keyword) : firstSpoken(spoken);
}

export function openTranslation(toFlavour: (text: string) => string): Translation {
  let wanted = "en";
  let shown = "en";
  let texts: Texts | undefined;
  const watchers = new Set<() => void>();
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
      const template = texts?.get(key) ?? inFlavour(english);
      return args ? filledText(template, args) : template;
    },
    async setLocale(locale) {
      const language = locale?.replace(/^:/, "") ?? "en";
      wanted = language;
      const loaded = await languages[language]?.();
      // Somebody who chose again meanwhile gets the later choice.
      if (wanted !== language) return;
      texts = loaded;
      shown = loaded ? language : "en";
      tellTimesIn(shown);
      for (const changed of watchers) changed();
    },
    language: () => shown,
    watch(changed) {
      watchers.add(changed);
      return () => watchers.delete(changed);
    },
  };
}

component(":editor.system/translation", {
  uses: [":editor.system/storage"],
  start(parts, { window }) {
    const translation = openTranslation(inFlavourTerms);
    const locale = startLocale(parts[":editor.system/storage"].startData, window.navigator);
    if (locale) void translation.setLocale(locale);
    return translation;
  },
});

effect("locale/set", (locale, system) => void system[":editor.system/translation"].setLocale(locale));
