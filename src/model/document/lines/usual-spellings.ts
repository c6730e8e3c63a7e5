import { type Dict, dict, lookup, remembered } from "@model/data";
import type { DocumentFormat } from "../document-format";
import { nameKey, speltParagraph } from "../letter-case";
import type { Paragraph } from "../paragraph";
import { characterParts } from "../paragraph-parts";

const nameIn = remembered((cue: Paragraph, format: DocumentFormat): readonly [key: string, name: string] => {
  const name = characterParts(speltParagraph(cue, format).content?.t ?? "")["character/name"];
  return [nameKey(name), name];
});

/** How often each form of a name stands in the cues, by what the forms have in common. */
export type NameForms = ReadonlyMap<string, ReadonlyMap<string, number>>;

/** Each cue is one more or one less. The answer is `before` itself when there is none among the paragraphs. */
export function countForms(
  before: NameForms,
  counted: readonly (readonly [Paragraph | undefined, 1 | -1])[],
  format: DocumentFormat,
): NameForms {
  const cues = counted.flatMap(([paragraph, by]) =>
    paragraph?.kind === ":character" ? [[paragraph, by] as const] : [],
  );
  if (cues.length === 0) return before;
  const all = new Map(before);
  for (const [cue, by] of cues) {
    const [key, name] = nameIn(cue, format);
    const forms = new Map(all.get(key));
    const count = (forms.get(name) ?? 0) + by;
    if (count > 0) forms.set(name, count);
    else forms.delete(name);
    if (forms.size > 0) all.set(key, forms);
    else all.delete(key);
  }
  return all;
}

/**
 * "İlker" stands as "Ilker" where the language wasn't known yet, or the keyboard lacks the letter, and is one character
 * all the same.
 */
export const usualSpellings = (names: NameForms): Dict<string, string> =>
  dict(
    [...names].flatMap(([key, forms]) => {
      if (forms.size < 2) return [];
      const [usual] = [...forms].sort(
        ([a, most], [b, count]) => count - most || b.length - a.length || (a < b ? 1 : -1),
      );
      return [[key, usual![0]] as const];
    }),
  );

export const usualSpelling = ({ spellings }: DocumentFormat, name: string): string =>
  (spellings && lookup(spellings, nameKey(name))) ?? name;
