// What a writer has made for the whole document comes with the paragraphs that need it.
import { type Dict, entries, lookup, type Path, setIn, values } from "@model/data";
import type { Document, Paragraph } from "@model/document/paragraph";
import { partsOfKeptName } from "@model/document/screenplay/dual-dialogue";
import type { Versions } from "./changes";

/** By the document's field: whether a paragraph needs what is defined there under a name. */
const definitions = {
  "custom-elements": ({ kind }: Paragraph, name: string) => kind === name,
  translations: ({ translations }: Paragraph, name: string) =>
    [...entries(translations)].some(([key, text]) => text?.t && partsOfKeptName(key)[1] === name),
} as const;
type Defined = keyof typeof definitions;
type Given = Partial<Document> | null | undefined;
const defined = Object.keys(definitions) as Defined[];

/** Those that only one document has, as paths of its fields. */
function definedOnlyIn(own: Given, other: Given): readonly (readonly [Path, unknown])[] {
  return defined.flatMap((key) =>
    [...entries(own?.[key] as Dict<string, unknown> | undefined)].flatMap(([name, value]) =>
      lookup(other?.[key] as Dict<string, unknown> | undefined, name) === undefined
        ? [[[`:${key}`, name], value] as const]
        : [],
    ),
  );
}

/** What paragraphs from one document need in another that doesn't have it. */
export function neededDefinitions(
  own: Given,
  other: Given,
  paragraphs: readonly Paragraph[],
): readonly (readonly [Path, unknown])[] {
  return definedOnlyIn(own, other).filter(([[key, name]]) =>
    paragraphs.some((paragraph) => definitions[String(key).slice(1) as Defined](paragraph, String(name))),
  );
}

export const withDefinitions = (document: Document, { main, branch }: Versions): Document =>
  neededDefinitions(branch, main, [...values(document.paragraphs)]).reduce(
    (result, [path, value]) => setIn(result, path, value),
    document,
  );
