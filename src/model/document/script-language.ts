// In which language a script is written. Nobody chooses that: the text itself tells it.
import { remembered } from "@model/data";
import { caseLanguage } from "./case-language";
import { type Document, type HoldsDocument, orderIds, orderParagraphs, type Paragraph } from "./paragraph";
import { type ScriptLanguage, scriptWords } from "./script-words";

/** As much as shows the language, and no more: every key press may ask. */
const PARAGRAPHS = 50;
const SIGNS = 1000;

// Safe: the table has exactly these keys.
const languages = Object.keys(scriptWords) as readonly ScriptLanguage[];
const languageOfWord: ReadonlyMap<string, number> = new Map(
  languages.flatMap((language, index) =>
    scriptWords[language].common.split("|").map((word) => [word, index] as const),
  ),
);

/** How many words a paragraph has, and how many of them tell of each language. */
const wordsOf = remembered(
  ({ kind, content }: Paragraph): readonly [all: number, told: readonly number[]] => {
    const words =
      content?.t
        .slice(0, SIGNS)
        .toLowerCase()
        .match(/\p{L}+/gu) ?? [];
    const told = languages.map(() => 0);
    for (const word of words) {
      const index = languageOfWord.get(word);
      // A heading has few words, and its time of day is one of them.
      if (index !== undefined) told[index]! += kind === ":scene" ? 2 : 1;
    }
    return [words.length, told];
  },
);

/** In each language of the table every fifth word is a small one of its own. Others have some of them by chance. */
const languageOf = remembered((document: Document): ScriptLanguage => {
  let all = 0;
  const told = languages.map(() => 0);
  for (const paragraph of orderParagraphs({ document }, null, orderIds({ document }).slice(0, PARAGRAPHS))) {
    const own = wordsOf(paragraph);
    all += own[0];
    for (const index of told.keys()) told[index]! += own[1][index]!;
  }
  const most = Math.max(...told);
  return most > 1 && most * 12 > all ? languages[told.indexOf(most)]! : "en";
});

/** The language whose words are written into a script; English as long as nothing tells another one. */
export const scriptLanguage = ({ document }: HoldsDocument): ScriptLanguage =>
  document ? (caseLanguage({ document }) ?? languageOf(document)) : "en";
