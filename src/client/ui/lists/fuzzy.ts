/** A match, its score from just above 0 up to 1; only an equal text scores 1. */
export type FuzzyMatch<Item> = {
  readonly item: Item;
  readonly score: number;
  /** The matched positions in the searched text, ascending. */
  readonly indexes: readonly number[];
};

export type FuzzyOptions = {
  /** Matches with a lower score are left out. */
  readonly threshold?: number;
  readonly limit?: number;
};

type Found = { readonly score: number; readonly indexes: readonly number[] };

// Letters scattered over a long text are no match that anybody meant.
const defaultThreshold = 0.15;

const foldedUnits = new Map<string, string>();

function foldUnit(unit: string): string {
  let folded = foldedUnits.get(unit);
  if (folded === undefined) {
    // Only accents go: a Korean syllable comes apart too, but into letters.
    const base = unit.normalize("NFD").replace(/\p{M}/gu, "").replace(/[‘’]/, "'").toLowerCase();
    folded = base.length === 1 ? base : unit;
    foldedUnits.set(unit, folded);
  }
  return folded;
}

/** Small letters without accents, and plain apostrophes. Every code unit keeps its place, so that positions fit the text itself. */
export const fold = (text: string): string => text.replace(/[^\0-\x7f]/g, foldUnit).toLowerCase();

function run(start: number, length: number): number[] {
  const indexes = new Array<number>(length);
  for (let offset = 0; offset < length; offset++) indexes[offset] = start + offset;
  return indexes;
}

const isWordCharacter = (code: number) =>
  (code >= 97 && code <= 122) || (code >= 48 && code <= 57) || code > 127;

const startsWord = (text: string, index: number) =>
  index === 0 || !isWordCharacter(text.charCodeAt(index - 1));

/** A word found as a whole: best at the start of the text, then at the start of a word. */
function findWhole(word: string, text: string): Found | undefined {
  let at = text.indexOf(word);
  if (at < 0) return undefined;
  const first = at;
  while (at >= 0 && !startsWord(text, at)) at = text.indexOf(word, at + 1);
  const start = at < 0 ? first : at;
  const place = start === 0 ? 0.9 : at >= 0 ? 0.8 : 0.6;
  return { score: place + 0.09 * (word.length / text.length), indexes: run(start, word.length) };
}

/** The letters in their order, starting from `from`; `leaps` lets a letter be looked for only at starts of words. */
function walk(word: string, text: string, leaps: boolean): number[] | undefined {
  const indexes: number[] = [];
  let at = 0;
  for (let letter = 0; letter < word.length; letter++) {
    const wanted = word[letter]!;
    if (leaps && !(letter > 0 && text[at] === wanted)) {
      at = text.indexOf(wanted, at);
      while (at >= 0 && !startsWord(text, at)) at = text.indexOf(wanted, at + 1);
    } else at = text.indexOf(wanted, at);
    if (at < 0) return undefined;
    indexes.push(at++);
  }
  if (leaps) return indexes;
  // Pull the letters together from the end: "ab" in "a xab" is the last pair, not the first "a".
  for (let letter = word.length - 2; letter >= 0; letter--) {
    indexes[letter] = text.lastIndexOf(word[letter]!, indexes[letter + 1]! - 1);
  }
  return indexes;
}

function findLetters(word: string, text: string): Found | undefined {
  if (word.length < 2) return undefined;
  const anywhere = walk(word, text, false);
  if (!anywhere) return undefined;
  const indexes = walk(word, text, true) ?? anywhere;
  let good = 0;
  for (let letter = 0; letter < indexes.length; letter++) {
    const at = indexes[letter]!;
    if (startsWord(text, at)) good += 1;
    else if (letter > 0 && indexes[letter - 1] === at - 1) good += 0.9;
  }
  const quality = good / word.length;
  const spread = (indexes.at(-1)! - indexes[0]! + 1) / word.length;
  return { score: (0.55 * quality * quality) / (1 + Math.log2(spread) / 8), indexes };
}

/** How well a folded query fits a text: as a whole, or each of its words somewhere. */
function find(query: string, words: readonly string[], target: string): Found | undefined {
  const text = fold(target);
  if (text === query) return { score: 1, indexes: run(0, text.length) };
  const whole = findWhole(query, text);
  if (whole) return whole;
  if (words.length < 2) return findLetters(query, text);
  let score = 1;
  const indexes: number[] = [];
  for (const word of words) {
    const found = findWhole(word, text) ?? findLetters(word, text);
    if (!found) return undefined;
    score = Math.min(score, found.score);
    indexes.push(...found.indexes);
  }
  return { score: score * 0.95, indexes: [...new Set(indexes)].sort((a, b) => a - b) };
}

/** The items that match, best first and otherwise in their order. The texts of an item count as alternatives. */
export function fuzzySearch<Item>(
  query: string,
  items: readonly Item[],
  textsOf: (item: Item) => readonly (string | null | undefined)[] | string | null | undefined,
  { threshold = defaultThreshold, limit }: FuzzyOptions = {},
): FuzzyMatch<Item>[] {
  const folded = fold(query.trim());
  if (!folded) return [];
  const words = folded.split(/\s+/);
  const matches: FuzzyMatch<Item>[] = [];
  for (const item of items) {
    const texts = textsOf(item);
    let best: Found | undefined;
    for (const text of typeof texts === "string" ? [texts] : (texts ?? [])) {
      const found = typeof text === "string" ? find(folded, words, text) : undefined;
      if (found && found.score > (best?.score ?? 0)) best = found;
    }
    if (best && best.score >= threshold) matches.push({ item, score: best.score, indexes: best.indexes });
  }
  matches.sort((a, b) => b.score - a.score);
  return limit === undefined ? matches : matches.slice(0, limit);
}
