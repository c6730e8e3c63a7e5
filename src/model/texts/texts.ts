import type { Keyword } from "@model/data";
import { flavourId } from "@model/product/build";
import { inFlavourTerms } from "@model/product/flavour-terms";

/** The interface's texts in another language, by their keys. Where the flavours differ: Kestrane's, Plumetta's. */
type Catalogue = Readonly<Record<string, string | readonly string[]>>;

export type Texts = ReadonlyMap<string, string>;

/** The text for a key in the reader's language; `args` fill "%1" to "%5". */
export type Text = (key: string, english: string, args?: readonly unknown[]) => string;

export const textsOf = (catalogue: Catalogue, flavour = flavourId): Texts =>
  new Map(
    Object.entries(catalogue).map(([key, text]) => [
      key,
      typeof text === "string" ? text : (text[flavour === "plumetta" ? 1 : 0] ?? ""),
    ]),
  );

export const filledText = (template: string, args: readonly unknown[] = []): string =>
  template.replace(/%([1-5])/g, (mark, place) => {
    const value = args[Number(place) - 1];
    return value === undefined ? mark : String(value ?? "");
  });

/** For readers of one language; without its texts, of English. */
export const textIn =
  (texts?: Texts): Text =>
  (key, english, args) =>
    filledText(texts?.get(key) ?? inFlavourTerms(english), args);

const translated: ReadonlySet<string> = new Set(["fr"]);

/** The first of a reader's languages in which there are texts; null for English. */
export function firstSpoken(tags: readonly string[]): Keyword | null {
  const names = tags.map((tag) => tag.trim().split(/[-;]/)[0]!.toLowerCase());
  const found = names.find((name) => name === "en" || translated.has(name));
  return found && found !== "en" ? `:${found}` : null;
}
