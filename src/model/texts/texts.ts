import { flavourId } from "@model/product/build";

/** The interface's texts in another language, by their keys. Where the flavours differ: Kestrane's, Plumetta's. */
type Catalogue = Readonly<Record<string, string | readonly string[]>>;

export type Texts = ReadonlyMap<string, string>;

export const textsOf = (catalogue: Catalogue, flavour = flavourId): Texts =>
  new Map(
    Object.entries(catalogue).map(([key, text]) => [
      key,
      typeof text === "string" ? text : (text[flavour === "plumetta" ? 1 : 0] ?? ""),
    ]),
  );
