import { type Dict, dict, lookup, remembered } from "@model/data";
import type { DocumentFormat } from "../document-format";
import { nameKey, speltParagraph } from "../letter-case";
import { type HoldsDocument, orderParagraphs, type Paragraph } from "../paragraph";
import { characterParts } from "../paragraph-parts";

const nameIn = remembered((cue: Paragraph, format: DocumentFormat): readonly [key: string, name: string] => {
  const name = characterParts(speltParagraph(cue, format).content?.t ?? "")["character/name"];
  return [nameKey(name), name];
});

/**
 * "İlker" stands as "Ilker" where the language wasn't known yet, or the keyboard lacks the letter, and is one character
 * all the same.
 */
export function usualSpellings(state: HoldsDocument, format: DocumentFormat): Dict<string, string> {
  const counts = new Map<string, Map<string, number>>();
  for (const paragraph of orderParagraphs(state)) {
    if (paragraph.kind !== ":character") continue;
    const [key, name] = nameIn(paragraph, format);
    const forms = counts.get(key) ?? new Map<string, number>();
    counts.set(key, forms.set(name, (forms.get(name) ?? 0) + 1));
  }
  return dict(
    [...counts].flatMap(([key, forms]) => {
      const [usual] = [...forms].sort(([a, most], [b, count]) => count - most || b.length - a.length);
      return usual && forms.size > 1 ? [[key, usual[0]] as const] : [];
    }),
  );
}

export const usualSpelling = ({ spellings }: DocumentFormat, name: string): string =>
  (spellings && lookup(spellings, nameKey(name))) ?? name;
