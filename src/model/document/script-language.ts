// In which language a script is written. Nobody chooses that: the text itself tells it.
import { remembered } from "@model/data";
import { caseLanguage } from "./case-language";
import { type Document, type HoldsDocument, orderIds, orderParagraphs, type Paragraph } from "./paragraph";
import { parseSceneHeading } from "./screenplay/scene-heading";
import { type ScriptLanguage, scriptWords } from "./script-words";

/** As much as shows the language, and no more: every key press may ask. */
const PARAGRAPHS = 50;
const SIGNS = 1000;
/** Fewer words may be a quotation. */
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

/** In which of the lists each word stands. */
function placesIn(lists: readonly string[]): ReadonlyMap<string, readonly number[]> {
  const places = new Map<string, readonly number[]>();
  for (const [index, list] of lists.entries())
    for (const word of list.split("|")) places.set(word, [...(places.get(word) ?? []), index]);
  return places;
}

const lists = [...known.map((language) => scriptWords[language].common), ...others];
const languagesOf = placesIn(lists);
const languagesOfTime = placesIn(known.map((language) => scriptWords[language].times.toLowerCase()));

type Told = readonly [all: number, told: readonly number[]];

/** How many words a text has, and for each list how many of them stand in it. Names begin with a capital: they tell nothing. */
function smallWordsOf(text: string): Told {
  const told = lists.map(() => 0);
  const words = text.match(/(?<!\p{L})\p{Ll}+(?!\p{L})/gu) ?? [];
  for (const word of words) for (const index of languagesOf.get(word) ?? []) told[index]!++;
  return [words.length, told];
}

/** In headings and cues all are names, such as Los Angeles. A heading's time alone is worth a few words. */
const wordsOf = remembered(({ kind, content }: Paragraph): Told => {
  const text = content?.t.slice(0, SIGNS) ?? "";
  if (kind !== ":scene") return smallWordsOf(kind === ":character" ? "" : text);
  const time = parseSceneHeading(text)["scene/time-of-day"].trim();
  return [1, lists.map((_, index) => (languagesOfTime.get(time)?.includes(index) ? LEAST : 0))];
});

const beginningOf = (document: Document): readonly Paragraph[] =>
  orderParagraphs({ document }, null, orderIds({ document }).slice(0, PARAGRAPHS));

/** In each of these languages about every third word is in its list. Any other has some of them by chance. */
const languageOf = remembered((document: Document): ScriptLanguage => {
  let all = 0;
  const told = lists.map(() => 0);
  for (const paragraph of beginningOf(document)) {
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

const quoting = [known.indexOf("en"), known.indexOf("de"), lists.length - 1];
/** Whoever writes so many words without one of a list writes another language. */
const ENOUGH = 20;

/**
 * Whether what somebody says begins with a dash in the language of a text. English, German and Dutch have quotes
 * instead. A few words tell nothing, unless they have signs as in French or Spanish.
 */
export function speaksWithDashes(text: string): boolean {
  const [all, told] = smallWordsOf(text.slice(0, PARAGRAPHS * SIGNS));
  const most = Math.max(...told);
  if (most >= LEAST) return !quoting.includes(told.indexOf(most));
  return all >= ENOUGH || /\s[?!](?!\S)|[¿¡]/.test(text);
}

/** A text may begin with some English ones, typed before its words told the language. Only so many are a choice. */
const CHOSEN_QUOTES = 10;

const openingQuotes = remembered(
  ({ content }: Paragraph): readonly string[] =>
    content?.t.slice(0, SIGNS).match(/(?<=^|[\s\p{Pd}\p{Ps}])[“„«]/gu) ?? [],
);

const quoteLanguageOf = remembered((document: Document): ScriptLanguage => {
  const language = scriptLanguage({ document });
  const [own] = scriptWords[language].quotes;
  const found = own === "“" ? [] : beginningOf(document).flatMap(openingQuotes);
  return found.length >= CHOSEN_QUOTES && found.every((sign) => sign === "“") ? "en" : language;
});

/** The language whose quotes a text gets. One that has “ ” throughout, whatever its language, goes on with them. */
export const quoteLanguage = ({ document }: HoldsDocument): ScriptLanguage =>
  document ? quoteLanguageOf(document) : "en";
