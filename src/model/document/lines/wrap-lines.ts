import { hasWide, wideBreaks } from "./wide-characters";

const SPACE = 32;
const WIDE_SPACE = 0x3000;
const DASH = 45;
const LINE_FEED = 10;

const symbol = /\p{So}/u;
const symbols = /\p{So}/gu;

// The first pattern is far quicker, and rules out most texts.
const hasSymbol = (text: string): boolean => /[\u00a6-\uffff]/.test(text) && symbol.test(text);

/** A symbol such as an emoji takes more room than a character of the grid. */
const SYMBOL_WIDTH = 1.667;

/** A no-break space is no space here: it holds its neighbours together. */
const isSpace = (code: number): boolean => code === SPACE || (code >= 9 && code <= 13);

const symbolLength = (text: string, at: number): number => {
  const code = text.codePointAt(at)!;
  // Nothing below the broken bar is a symbol, so that plain text is never tested.
  if (code < 0xa6) return 0;
  const character = String.fromCodePoint(code);
  return symbol.test(character) ? character.length : 0;
};

/** Where the white space from `start` on ends. A line feed ends it, since what follows is on the next line. */
function spacesEnd(text: string, start: number): number {
  let i = start;
  while (isSpace(text.charCodeAt(i))) if (text.charCodeAt(i++) === LINE_FEED) break;
  return i;
}

/** Where the word that starts at `start` ends, with the spaces or dashes that part it from the next. */
function wordEnd(text: string, start: number, hasSymbols: boolean): number {
  const { length } = text;
  let i = start;
  if (text.charCodeAt(i) === DASH) i++;
  else {
    const first = hasSymbols ? symbolLength(text, i) : 0;
    if (first > 0) i += first;
    else {
      while (i < length) {
        const code = text.charCodeAt(i);
        if (code === DASH || isSpace(code)) break;
        if (hasSymbols && symbolLength(text, i) > 0) break;
        i++;
      }
    }
  }
  while (text.charCodeAt(i) === DASH) i++;
  return spacesEnd(text, i);
}

// The first pattern is far quicker, and rules out most texts.
const mayHoldSpace = / [?!:;»]|« /;
// In German a quotation ends with "«", and a line may end behind it.
const heldSpace = /(?<=(?<![^\s\p{Ps}'’])«) (?=\S)|(?<=\S) (?=[?!:;»][^\s\p{L}\p{N}]*(?:\s|$))/gu;

/** The offsets of the spaces that French puts between a sign and its words. No line ends there. */
export const heldSpaces = (text: string): readonly number[] =>
  mayHoldSpace.test(text) ? Array.from(text.matchAll(heldSpace), ({ index }) => index) : [];

const countSymbols = (text: string): number => text.match(symbols)?.length ?? 0;

/** The ends of the words of a text, one after the other; white space at the beginning is a word of its own. */
export function wordEnds(text: string): readonly number[] {
  const hasSymbols = hasSymbol(text);
  let ends: number[] = [];
  let start = spacesEnd(text, 0);
  if (start > 0 || text === "") ends.push(start);
  while (start < text.length) {
    let end = wordEnd(text, start, hasSymbols);
    // A lone symbol stays with the word after it, as a bullet does.
    if (hasSymbols && end < text.length && symbolLength(text, start) === end - start) {
      const joined = wordEnd(text, end, hasSymbols);
      if (countSymbols(text.slice(start, joined)) === 1) end = joined;
    }
    ends.push(end);
    start = end;
  }
  const held = heldSpaces(text);
  if (held.length > 0) {
    const inside = new Set(held.map((at) => at + 1));
    ends = ends.filter((end) => !inside.has(end));
  }
  return hasWide(text) ? [...new Set([...ends, ...wideBreaks(text)])].sort((a, b) => a - b) : ends;
}

/** The units of wrapping: each word with the spaces or dashes after it. Joined they give the text back. */
export function splitWords(text: string): string[] {
  let start = 0;
  return wordEnds(text).map((end) => {
    const word = text.slice(start, end);
    start = end;
    return word;
  });
}

/** The pieces of a word that is too long for any line: each letter with its accents and the spaces after it. */
export const splitLetters = (word: string): string[] =>
  word.match(/.[\p{M}\p{Cf}\p{Emoji_Modifier}]*[ \t-\r\u3000]*/gsu) ?? [];

/** How many characters of the grid a stretch of the text takes. */
type CountCells = (start: number, end: number) => number;

const countPlain: CountCells = (start, end) => end - start;

/** Accents and signs that stand on, under or in the letter before them, and controls that draw nothing. */
const unseen = /[\p{Mn}\p{Me}\p{Cf}]/u;
const hasUnseen = (text: string): boolean => /\u00ad|[\u0300-\uffff]/.test(text) && unseen.test(text);
/** Letters such as "ß", which capitals write with several. */
const growing = /[ßŉǰΐΰևẖ-ẚﬀ-ﬗ]/;

export const growsInCapitals = (text: string): boolean => growing.test(text);

function cellsOf(character: string, isUpperCase: boolean): number {
  if (unseen.test(character)) return 0;
  return isUpperCase && growing.test(character) ? character.toUpperCase().length : character.length;
}

function cellCounter(text: string, isUpperCase: boolean): CountCells {
  // Sums up to each offset. In thirds of a cell, since a wide character takes five of them.
  const [thirds, marks] = [new Int32Array(text.length + 1), new Int32Array(text.length + 1)];
  let at = 0;
  for (const character of text) {
    const isWide = hasWide(character);
    const isSymbol = !isWide && symbolLength(character, 0) > 0;
    const end = at + character.length;
    thirds.fill(
      thirds[at]! + (isWide ? 5 : isSymbol ? 0 : 3 * cellsOf(character, isUpperCase)),
      at + 1,
      end + 1,
    );
    marks.fill(marks[at]! + (isSymbol ? 1 : 0), at + 1, end + 1);
    at = end;
  }
  return (start, end) =>
    (thirds[end]! - thirds[start]!) / 3 + Math.round(SYMBOL_WIDTH * (marks[end]! - marks[start]!));
}

function cellsFor(text: string, isUpperCase: boolean, isWide = hasWide(text)): CountCells {
  const isUneven = isWide || hasSymbol(text) || hasUnseen(text) || (isUpperCase && growsInCapitals(text));
  return isUneven ? cellCounter(text, isUpperCase) : countPlain;
}

/** The narrowest line that a text fits into, in characters of the grid. */
export const cellsIn = (text: string): number => Math.ceil(cellsFor(text, false)(0, text.length));

function inkEnd(text: string, start: number, end: number): number {
  let i = end;
  while (i > start && (isSpace(text.charCodeAt(i - 1)) || text.charCodeAt(i - 1) === WIDE_SPACE)) i--;
  return i;
}

/**
 * Wraps on the character grid. Spaces at the end of a line take no room, a word longer than the line starts a line
 * and is broken where that is full, and joined the lines give the text back.
 */
export function wrapByChars(text: string, maxChars: number, firstIndent = 0, isUpperCase = false): string[] {
  const isWide = hasWide(text);
  const cells = cellsFor(text, isUpperCase, isWide);
  const lines: string[] = [];
  let lineStart = 0;
  let wordStart = 0;
  let room = maxChars - firstIndent;
  const closeLine = (end: number) => {
    lines.push(text.slice(lineStart, end));
    lineStart = end;
    room = maxChars;
  };
  const fits = (start: number, end: number): boolean => cells(lineStart, inkEnd(text, start, end)) <= room;
  for (const end of wordEnds(text)) {
    if (wordStart > 0 && text.charCodeAt(wordStart - 1) === LINE_FEED) closeLine(wordStart);
    else if (wordStart > 0 && !fits(wordStart, end)) {
      let dashes = end;
      while (dashes > wordStart && text.charCodeAt(dashes - 1) === DASH) dashes--;
      const kept = room - (isWide ? Math.ceil(cells(lineStart, dashes)) : dashes - lineStart);
      // Two dashes stand for a long dash, which may go on in the next line.
      if (end - dashes >= 2 && dashes > wordStart && kept > 0) closeLine(Math.min(dashes + kept, end));
      else closeLine(wordStart);
    }
    if (lineStart >= wordStart && !fits(lineStart, end)) {
      let at = lineStart;
      for (const { length } of splitLetters(text.slice(at, end))) {
        if (at > lineStart && !fits(at, at + length)) closeLine(at);
        at += length;
      }
    }
    wordStart = end;
  }
  lines.push(text.slice(lineStart));
  if (text.endsWith("\n")) lines.push("");
  return lines;
}
