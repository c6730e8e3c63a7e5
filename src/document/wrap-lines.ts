const SPACE = 32;
const DASH = 45;
const LINE_FEED = 10;

const symbol = /\p{So}/u;
const symbols = /\p{So}/gu;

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

const countSymbols = (text: string): number => text.match(symbols)?.length ?? 0;

/** The ends of the words of a text, one after the other; white space at the beginning is a word of its own. */
function wordEnds(text: string): number[] {
  const hasSymbols = symbol.test(text);
  const ends: number[] = [];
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
  return ends;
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

/**
 * Wraps on the character grid. Spaces at the end of a line take no room, a word longer than the line is never
 * broken, and joined the lines give the text back.
 */
export function wrapByChars(text: string, maxChars: number, firstIndent = 0): string[] {
  const hasSymbols = symbol.test(text);
  const lines: string[] = [];
  let lineStart = 0;
  let wordStart = 0;
  let room = maxChars - firstIndent;
  const closeLine = (end: number) => {
    lines.push(text.slice(lineStart, end));
    lineStart = end;
    room = maxChars;
  };
  const fits = (end: number): boolean => {
    if (!hasSymbols) return end - lineStart <= room;
    const line = text.slice(lineStart, end);
    const marks = line.match(symbols);
    const plain = marks ? line.length - marks.join("").length : line.length;
    return Math.round(SYMBOL_WIDTH * (marks?.length ?? 0)) + plain <= room;
  };
  for (const end of wordEnds(text)) {
    let inkEnd = end;
    while (inkEnd > wordStart && isSpace(text.charCodeAt(inkEnd - 1))) inkEnd--;
    const isFirstWord = wordStart === 0;
    if (!isFirstWord && text.charCodeAt(wordStart - 1) === LINE_FEED) closeLine(wordStart);
    else if (!isFirstWord && !fits(inkEnd)) {
      let dashes = end;
      while (dashes > wordStart && text.charCodeAt(dashes - 1) === DASH) dashes--;
      const kept = room - (dashes - lineStart);
      // Two dashes stand for a long dash, which may go on in the next line.
      if (end - dashes >= 2 && dashes > wordStart && kept > 0) closeLine(Math.min(dashes + kept, end));
      else closeLine(wordStart);
    }
    wordStart = end;
  }
  lines.push(text.slice(lineStart));
  if (text.endsWith("\n")) lines.push("");
  return lines;
}
