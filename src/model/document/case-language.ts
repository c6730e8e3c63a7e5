// By which language a text has its capitals. Nobody chooses that: the text itself tells it, and nothing goes by it but
// what is shown.
import { remembered } from "@model/data";
import { type Document, type HoldsDocument, orderIds, orderParagraphs, type Paragraph } from "./paragraph";
import { scriptWords } from "./script-words";

/** Turkish, and Azerbaijani with it, has two letters in place of one: "i" with "İ", and "ı" with "I". */
export type CaseLanguage = "tr" | undefined;

/** As much as shows the language, and no more: every key press may ask. */
const PARAGRAPHS = 50;
const SIGNS = 1000;

/** Not what Turkish puts behind a name: the "in" of "Elif'in" is no English word. */
const SMALL_WORD = /(?<!\p{L}['’]?)\p{Ll}+/gu;

/** Names tell nothing. They begin with a capital, but in headings and cues, which the page shows in capitals anyway. */
const wordsOf = remembered(({ kind, content }: Paragraph): readonly [all: number, turkish: number] => {
  const isNamed = kind === ":scene" || kind === ":character";
  const words = (!isNamed && content?.t.slice(0, SIGNS).match(SMALL_WORD)) || [];
  return [words.length, words.filter((word) => /[ığ]/.test(word)).length];
});

/** In plain Turkish every fifth word has such a letter. */
const languageOf = remembered((document: Document): CaseLanguage => {
  let [all, turkish] = [0, 0];
  for (const paragraph of orderParagraphs({ document }, null, orderIds({ document }).slice(0, PARAGRAPHS))) {
    const own = wordsOf(paragraph);
    all += own[0];
    turkish += own[1];
  }
  return turkish * 10 > all ? "tr" : undefined;
});

export const caseLanguage = ({ document }: HoldsDocument): CaseLanguage =>
  document ? languageOf(document) : undefined;

/** What headings and transitions are offered in English, whatever the language of a script, as far as it has an "i". */
const offered = new Set(`I INT IN DISSOLVE ${scriptWords.en.times}`.split(/[ |]/));

export const isOfferedWord = (word: string): boolean => offered.has(word.toUpperCase());

export const hasOfferedWord = (text: string): boolean =>
  (text.match(SMALL_WORD) ?? []).some((word) => word.includes("i") && isOfferedWord(word));

/** The language of one paragraph, in a text of this language. */
export const caseLanguageIn = (
  { kind, content }: Pick<Paragraph, "kind" | "content">,
  language: CaseLanguage,
): CaseLanguage =>
  language && (kind === ":scene" || kind === ":transition") && hasOfferedWord(content?.t ?? "")
    ? undefined
    : language;
