import { type Dict, dict, lookup } from "@model/data";
import type { ElementFormat } from "../element-kinds";
import type { HoldsDocument, NumberRecord, Paragraph } from "../paragraph";
import type { ParagraphId } from "../rich-text";

/** Whether the next one can be counted, and it is written with few letters. */
export const isCountable = ({ base, sub }: NumberRecord): boolean =>
  Number.isSafeInteger(base ?? 0) &&
  (sub ?? []).length <= 20 &&
  (sub ?? []).every((level) => Number.isInteger(level) && level >= -100 && level <= 10_000);

// Beyond "Z" the letters start again with an apostrophe: Z, A', B'.
const letterOf = (level: number): string =>
  level < 0
    ? "a".repeat(-level)
    : String.fromCharCode(65 + (level % 26)) + "'".repeat(Math.floor(level / 26));

/** The letter levels as they are written before the number: a level further out is a step between two numbers. */
function lettersFirstLevels(levels: readonly number[], hasBase: boolean): readonly number[] {
  if (levels.length <= 1) return levels;
  const [innermost, ...outer] = levels.toReversed();
  const steps = outer.flatMap((level) => (level < 0 ? Array<number>(-level).fill(0) : [level + 1]));
  return [innermost!, ...(hasBase ? steps : steps.slice(0, -1))];
}

/** The text of a scene or page number; page numbers follow the style of the scenes too. */
export function formatSceneNumber(
  number: NumberRecord,
  sceneFormat: ElementFormat | null | undefined,
): string {
  if (number["invalid?"]) return number.input ?? "";
  const { base, sub = [], missing = 0 } = number;
  const style = sceneFormat?.["numbers-format"];
  const isLettersFirst = sub.length > 0 && (style ? style === ":pre-sub" : !!number["letters-first?"]);
  const hasBase = base !== null && base !== undefined;
  const levels = isLettersFirst ? lettersFirstLevels(sub, hasBase) : sub;
  const letters = levels.map(letterOf).join("");
  if (!hasBase && !isLettersFirst) return letters;

  const value = (base ?? 0) + (isLettersFirst ? 1 : 0) + (number["inc-base?"] ? 1 : 0);
  const digits = String(value).padStart(number["min-digits"] ?? 0, "0");
  const shown = `${number.prefix ?? ""}${digits}`;
  // The missing numbers follow the whole one: "1A-2" is page 1A, which also stands for page 2.
  const range = missing > 0 ? `-${value + missing - (isLettersFirst ? 1 : 0)}` : "";
  return (isLettersFirst ? letters + shown : shown + letters) + range;
}

/** As the document's pages show it. */
export const sceneNumberIn = ({ document }: HoldsDocument, number: NumberRecord): string =>
  formatSceneNumber(number, lookup(document?.format?.elements, ":scene"));

/**
 * The number of an item inserted between two locked ones, or before or after all of them; `index` counts the
 * items that stand there without a number.
 */
export function nextSceneNumber(
  previous: NumberRecord | null | undefined,
  next: NumberRecord | null | undefined,
  index: number,
): NumberRecord {
  if (!next) return { base: (previous?.base ?? 0) + index + 1 };
  const after = next.sub ?? [];
  if (!previous)
    return { base: null, sub: [(after[0] ?? 0) - 1, index + (after[1] ?? 0), ...after.slice(2)] };

  const base = previous.base ?? null;
  const levels = previous.sub ?? [];
  const below = { base, sub: [...levels, index] };
  const last = levels.at(-1);
  const beside = last === undefined ? below : { base, sub: [...levels.slice(0, -1), last + 1 + index] };
  if (base !== (next.base ?? null) || levels.length > after.length)
    return base === null && levels.length === 1 ? below : beside;
  if (levels.length === after.length)
    return levels.slice(0, -1).every((level, i) => level === after[i]) ? below : beside;
  const outer = after.at(-2) ?? 0;
  return { base, sub: [...levels, outer < 0 ? outer - 1 : -1, index] };
}

/** Numbers as a script has them one after the other: 1, 1aA, 1A, 1AA, 1B, 2. */
function compareNumbers(a: NumberRecord, b: NumberRecord): number {
  const [first, second] = [a, b].map(({ base, sub = [] }) => [base ?? -1, ...sub]) as [number[], number[]];
  const differing = first.findIndex((level, index) => level !== second[index]);
  return differing < 0 ? first.length - second.length : first[differing]! - (second[differing] ?? -Infinity);
}

/**
 * The numbers without those that stand out of order, as after a move: the fewest that can be left out. A place
 * without a number stays in the list.
 */
export function inOrder(numbers: readonly NumberRecord[]): readonly (NumberRecord | undefined)[] {
  if (numbers.every((number, i) => i === 0 || compareNumbers(numbers[i - 1]!, number) <= 0)) return numbers;
  /** By its length, the last place of the ordered run that ends lowest. */
  const ends: number[] = [];
  const previous = numbers.map((number, place) => {
    const length = 1 + ends.findLastIndex((end) => compareNumbers(numbers[end]!, number) <= 0);
    ends[length] = place;
    return ends[length - 1];
  });
  const kept = new Set<number>();
  for (let place = ends.at(-1); place !== undefined; place = previous[place]) kept.add(place);
  return numbers.map((number, place) => (kept.has(place) ? number : undefined));
}

export type NumberOptions = {
  readonly "number-key"?: ":scene-number" | ":locked-page";
  readonly prefix?: string | null;
  readonly "min-digits"?: number | null;
};

/** Numbers for the items that have none yet, by id. */
export function assignSceneNumbers(
  items: readonly Paragraph[],
  { "number-key": key = ":scene-number", prefix, "min-digits": minDigits }: NumberOptions = {},
): Dict<ParagraphId, NumberRecord> {
  const assigned: [ParagraphId, NumberRecord][] = [];
  const shown = { ...(prefix && { prefix }), ...(minDigits && { "min-digits": minDigits }) };
  const nameOf = ({ base, sub = [] }: NumberRecord) => [base ?? "", ...sub].join(" ");
  // An item that was moved took its number along, and that may be the next one here.
  const taken = new Set(items.flatMap((item) => lookup(item, key) ?? []).map(nameOf));
  let previous: NumberRecord | undefined;
  let run: ParagraphId[] = [];
  const number = (next: NumberRecord | undefined) => {
    let index = 0;
    for (const id of run) {
      let free = nextSceneNumber(previous, next, index++);
      while (taken.has(nameOf(free))) free = nextSceneNumber(previous, next, index++);
      taken.add(nameOf(free));
      assigned.push([id, { ...free, ...shown }]);
    }
    run = [];
  };
  for (const item of items) {
    const locked = lookup(item, key);
    if (!locked) run.push(item.id);
    // A number that could not be read, or after which none can be counted, says nothing about its neighbours.
    else if (!locked["invalid?"] && isCountable(locked)) {
      number(locked);
      previous = locked;
    }
  }
  number(undefined);
  return dict(assigned);
}

export const isNumberedScene = (paragraph: Pick<Paragraph, "kind" | "scene-number?">): boolean =>
  paragraph.kind === ":scene" || !!paragraph["scene-number?"];

/** Earlier builds have taken larger ones from files. */
const LARGEST_NUMBER = 1_000_000;
const TOKEN = /^(?:(\d+)|([A-Z])(['’]*)|(a+))/;

/** Reads a scene number as it was typed. One that can't be read keeps its text and is shown as it stands. */
export function parseNumberText(input: string): NumberRecord {
  const invalid: NumberRecord = { "invalid?": true, input };
  let number: NumberRecord = { input, sub: [] };
  let rest = input;
  while (rest) {
    const token = TOKEN.exec(rest);
    if (!token) return invalid;
    rest = rest.slice(token[0].length);
    const [, digits, capital, primes = "", small] = token;
    const sub = number.sub ?? [];
    if (digits === undefined) {
      const level = capital ? capital.charCodeAt(0) - 65 + 26 * primes.length : -small!.length;
      number = { ...number, sub: [...sub, level] };
      continue;
    }
    const isLettersFirst = sub.length > 0;
    if (number.base !== undefined || (isLettersFirst && rest)) return invalid;
    const base = Number(digits);
    if (base > LARGEST_NUMBER) return invalid;
    if (!isLettersFirst) number = { ...number, base, "letters-first?": false };
    else {
      // No stored number reads as A0 or as Aa7, so these would come back as another one.
      if (base === 0 || sub.slice(1).some((level) => level < 0)) return invalid;
      number = lettersToStoredOrder({
        ...number,
        base: base === 1 ? null : base - 1,
        "letters-first?": true,
      });
    }
  }
  return isCountable(number) ? number : invalid;
}

/** Turns letters typed before the number into the levels after the number before it. */
function lettersToStoredOrder(number: NumberRecord): NumberRecord {
  const { base, sub = [] } = number;
  const [innermost, ...outer] = sub;
  if (innermost === undefined) return number;
  const hasBase = base !== null && base !== undefined;
  const levels: number[] = [];
  for (const level of outer.map((value) => value - 1)) {
    const before = levels.at(-1);
    if (level < 0 && before !== undefined && before < 0) levels[levels.length - 1] = before + level;
    else levels.push(level);
  }
  levels.reverse();
  if (!hasBase) {
    if (levels[0] !== undefined && levels[0] < 0) levels[0]--;
    else levels.unshift(-1);
  }
  return { ...number, sub: [...levels, innermost] };
}

/** The number of a speech as it is printed, with three digits. */
export function dialogueNumberText({ "dialogue-number": number }: Paragraph): string | undefined {
  if (number === undefined || number === null) return undefined;
  const record = { ...(typeof number === "number" ? { base: number } : number), "min-digits": 3 };
  return formatSceneNumber(record, null);
}
