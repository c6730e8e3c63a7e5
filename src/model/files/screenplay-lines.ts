// How a line of a screenplay reads when no sign forces its kind. Readers go by it, and the writer forces the rest.

import { beginsWithForeignMarker } from "@model/document/screenplay/scene-heading";
import { isForeignTransition } from "@model/document/script-words";

const sceneWords = new Set(["int", "ext", "int/ext", "ext/int", "i/e"]);

/** Whether a line, which may have a number in front, begins as a heading does. */
export function hasScenePrefix(line: string): boolean {
  const text = line.replace(/^\s*\d+(?:\.\d+)?(?:[a-z]{1,2}(?=[.\s]))?\.?\s*/i, "");
  return sceneWords.has(text.toLowerCase().split(/[ .]/)[0]!) || beginsWithForeignMarker(text);
}

/** Those of "McCLANE", "DeSHAWN" and "d'ARTAGNAN" are none to whoever reads them. */
const hasSmallLetters = (words: string): boolean => /\p{Ll}(?!\p{Ll}{0,2}['’]?\p{Lu}{2})/u.test(words);

/** An extension such as "(cont'd)" may have small letters. A link's address is none. */
const withoutExtension = (line: string): string => line.replace(/(?<!\])\([^()]*\)/g, "");

export const looksInCapitals = (line: string): boolean => {
  const words = withoutExtension(line);
  return /\p{Lu}/u.test(words) && !hasSmallLetters(words);
};

/**
 * Whether a line that stands where names do can be one. Its last word tells: "Dr. MÜLLER", "Jean DUPONT". Names of many
 * languages have no capitals.
 */
export const canBeName = (line: string): boolean => {
  const words = withoutExtension(line).trim();
  return words !== "" && !hasSmallLetters(words.replace(/^.*\s(?=\S*\p{Lu}{2})/u, ""));
};

export const isTransitionLine = (line: string): boolean =>
  looksInCapitals(line) &&
  (/TO:$|^(?:FADE (?:OUT|TO BLACK)|CUT TO BLACK)\.$/.test(line) || isForeignTransition(line));

/** "FADE IN:", or what other languages have. A film may be called "ABBLENDE". */
export const isFirstTransition = (line: string): boolean =>
  /^FADE IN/i.test(line) || (/[:.]$/.test(line) && isTransitionLine(line));

export const isParenthetical = (line: string): boolean => /^\(.*\)$/.test(line);

export const TITLE_KEY =
  /^(title|subtitle|credit|authors?|source|notes|draft ?date|date|contact|copyright|revisions?):/i;

/** As numbered scripts have it: "1   OVER BLACK   1". */
const NUMBERED_HEADING = /^(\d{1,3}[A-Z]{0,2})\.?\s(?=.*\p{Lu})\P{Ll}*\s\1\.?$/u;

/** As British and German ones have it: "4. HARBOUR STREET. EXT. DAY.", "12. KÜCHE - INNEN/TAG". */
const NUMBERED_PLACE = /^\d+[A-Z]{0,2}\.?\s(?=\P{Ll}*$).*\b(?:INT|EXT|INNEN|AUSSEN)\b/u;

/** Also where it is marked. */
export const isSceneLine = (line: string): boolean =>
  hasScenePrefix(line.replace(/^[*_]+/, "")) || NUMBERED_HEADING.test(line) || NUMBERED_PLACE.test(line);

/** "INTERIOR - MILL" */
const WHOLE_WORD = /^(?:\d+[A-Z]{0,2}\.?\s+)?(?:IN|EX)TERIOR\s*[-–—.]/;

/** The same where nobody typed it for a program, and a sentence may begin with such a word. */
export const isHeadingInCapitals = (line: string): boolean =>
  looksInCapitals(line) && (hasScenePrefix(line) || NUMBERED_PLACE.test(line) || WHOLE_WORD.test(line));

/** Whatever its letters, such a line reads as something of its own. */
const isMarked = (line: string): boolean =>
  /^[.>@!#=~]/.test(line) || isSceneLine(line) || TITLE_KEY.test(line);

/** A cue or a shot, by what follows. */
export const isPlainCapitals = (line: string): boolean =>
  looksInCapitals(line) && line !== "FADE IN:" && !isTransitionLine(line) && !isMarked(line);

export const isPlainTransition = (line: string): boolean =>
  line.endsWith("TO:") && isTransitionLine(line) && !isMarked(line);

export const isPlainAction = (line: string): boolean =>
  line !== line.toUpperCase() &&
  !looksInCapitals(line) &&
  !/^\s| to:$|^fade (?:out|to black)\.$/i.test(line) &&
  !isMarked(line);

/**
 * Whether an empty line stands below each other one, also below names, and so parts nothing. What may be a name is told
 * by coming back.
 */
export function hasEvenGaps(lines: readonly string[], names: readonly string[]): boolean {
  const texts = lines.filter((line) => line.trim());
  const close = lines.filter((line, index) => line.trim() && lines[index + 1]?.trim());
  return close.length * 10 <= texts.length && new Set(names).size < names.length;
}

/** As in web pages, mails and plain text that was exported here. */
export const withoutEvenGaps = (lines: readonly string[]): readonly string[] =>
  hasEvenGaps(lines, lines.map((line) => line.trim()).filter(isPlainCapitals))
    ? lines.filter((line) => line.trim())
    : lines;
