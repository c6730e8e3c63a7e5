// In which language a script is written. Nobody chooses that: the text itself tells it.
import { remembered } from "@model/data";
import { caseLanguage } from "./case-language";
import { type Document, type HoldsDocument, orderIds, orderParagraphs, type Paragraph } from "./paragraph";
import { type ScriptLanguage, scriptWords } from "./script-words";

/** As much as shows the language, and no more: every key press may ask. */
const PARAGRAPHS = 50;
const SIGNS = 1000;
/** Fewer words may be a name, or an "El" and a "Las" in English. */
const LEAST = 3;

// Safe: the table has exactly these keys.
const known = Object.keys(scriptWords) as readonly ScriptLanguage[];
/** Portuguese, Catalan, Dutch and Scandinavian scripts get English words, but have much in common with others. */
const others = [
  "o|a|os|as|e|não|um|uma|do|da|que|se|em|com|você|ele|ela|está|na|no",
  "el|la|els|les|i|de|és|en|un|una|que|no|amb|del|per|al|a|què",
  "det|er|en|et|og|och|i|du|på|han|hun|jeg|jag|ikke|inte|som|den|av|til|att|at",
  "de|het|een|en|van|niet|is|hij|zij|ik|je|in|op|te|dat|wat|aan|met",
];

const lists = [...known.map((language) => scriptWords[language].common), ...others];
const languagesOf = new Map<string, readonly number[]>();
for (const [index, list] of lists.entries())
  for (const word of list.split("|")) languagesOf.set(word, [...(languagesOf.get(word) ?? []), index]);

/** How many words a paragraph has, and for each list how much they tell of its language. */
const wordsOf = remembered(
  ({ kind, content }: Paragraph): readonly [all: number, told: readonly number[]] => {
    const words =
      content?.t
        .slice(0, SIGNS)
        .toLowerCase()
        .match(/\p{L}+/gu) ?? [];
    const told = lists.map(() => 0);
    // A heading has few words, and its time of day is one of them.
    for (const word of words)
      for (const index of languagesOf.get(word) ?? []) told[index]! += kind === ":scene" ? 3 : 1;
    return [words.length, told];
  },
);

/** In each of these languages about every third word is in its list. Any other has some of them by chance. */
const languageOf = remembered((document: Document): ScriptLanguage => {
  let all = 0;
  const told = lists.map(() => 0);
  for (const paragraph of orderParagraphs({ document }, null, orderIds({ document }).slice(0, PARAGRAPHS))) {
    const own = wordsOf(paragraph);
    all += own[0];
    for (const index of told.keys()) told[index]! += own[1][index]!;
  }
  const most = Math.max(...told);
  return (most >= LEAST && most * 7 > all && known[told.indexOf(most)]) || "en";
});

/** The language whose words are written into a script; English as long as nothing tells another one. */
export const scriptLanguage = ({ document }: HoldsDocument): ScriptLanguage =>
  document ? (caseLanguage({ document }) ?? languageOf(document)) : "en";
