import { WIDE } from "@model/document/lines/wide-characters";
import { joinAllRichTexts, type RichText, richTextSlices } from "@model/document/rich-text";
import { replacementOf, stretchesBeside } from "../text/text-change";
import type { TextChange } from "../types";
import { shifted } from "./pair-basics";

type Words = readonly string[];

const word = new RegExp(String.raw`[^\s.,;:!?"()${WIDE}]+|.`, "gsu");

/** Every space, sign and wide character counts as a word of its own. */
const wordsOf = (text: string): Words => text.match(word) ?? [];

/** The place of each word, -1 for those that occur more than once. */
function placesOf(words: Words): ReadonlyMap<string, number> {
  const places = new Map<string, number>();
  for (const [place, each] of words.entries()) places.set(each, places.has(each) ? -1 : place);
  return places;
}

const noRow = { here: 0, there: 0, count: 0 };

/** The longest row of words that both have around one that each has only once, and where it starts in each. */
function sharedRow(these: Words, those: Words) {
  const [inThese, inThose] = [placesOf(these), placesOf(those)];
  let row = noRow;
  for (let k = 0; k < these.length; k++) {
    const place = inThose.get(these[k]!) ?? -1;
    if (place < 0 || inThese.get(these[k]!) !== k) continue;
    const shift = place - k;
    let here = k;
    while (here > 0 && these[here - 1] === those[here - 1 + shift]) here--;
    while (k < these.length && these[k] === those[k + shift]) k++;
    const count = k - here;
    // Of equally long rows the one in the middle, which halves what is left to compare.
    if (count > row.count || (count === row.count && here < these.length / 2))
      row = { here, there: here + shift, count };
  }
  return row;
}

/** Three words and the spaces between them. Two different sentences share fewer by chance, and must stay whole. */
const tellingRow = 5;

/** That two texts are looked through for their rows, each time that they are cut. What is left then stays whole. */
const MOST_WORDS = 500_000;

/** Both texts cut into stretches that belong together: equal ones, and what each has between those. */
function stretchesOf(
  these: Words,
  those: Words,
  room = { words: MOST_WORDS },
): readonly (readonly [Words, Words])[] {
  const most = Math.min(these.length, those.length);
  let [start, end] = [0, 0];
  while (start < most && these[start] === those[start]) start++;
  while (start + end < most && these.at(-1 - end) === those.at(-1 - end)) end++;
  const [ours, theirs] = [these.slice(start, these.length - end), those.slice(start, those.length - end)];
  const same = (words: Words) => [words, words] as const;
  const { here, there, count } = room.words > 0 ? sharedRow(ours, theirs) : noRow;
  room.words -= ours.length + theirs.length;
  const between =
    count >= tellingRow || count > (most - start - end) / 2
      ? [
          ...stretchesOf(ours.slice(0, here), theirs.slice(0, there), room),
          same(ours.slice(here, here + count)),
          ...stretchesOf(ours.slice(here + count), theirs.slice(there + count), room),
        ]
      : [[ours, theirs] as const];
  return [same(these.slice(0, start)), ...between, same(these.slice(these.length - end))];
}

function sideBySide(first: RichText, second: RichText): readonly (readonly [RichText, RichText])[] {
  if (first.t === second.t) return [[first, second]];
  const stretches = stretchesOf(wordsOf(first.t), wordsOf(second.t));
  const partsOf = (value: RichText, side: 0 | 1) => {
    let end = 0;
    const places = stretches.map((words) => {
      const start = end;
      end += words[side].join("").length;
      return [start, end] as const;
    });
    return richTextSlices(value, places);
  };
  const theirs = partsOf(second, 1);
  return partsOf(first, 0).map((ours, k) => [ours, theirs[k]!]);
}

/** Whether the whole is the part with more words, or one word with more letters. */
function isWithin(part: string, whole: string): boolean {
  const partsOf = /\s/.test(whole) ? wordsOf : (text: string): Words => [...text];
  return stretchesBeside(partsOf(part), partsOf(whole)) !== undefined;
}

/** What both texts share, once. Where each has words of its own, those of the first come first. */
export function bothTexts(first: RichText, second: RichText): RichText {
  if (first.t === second.t) return first;
  const hasSpaces = `${first.t}${second.t}`.includes(" ");
  const parts = sideBySide(first, second).flatMap(([ours, theirs]) => {
    if (isWithin(theirs.t, ours.t)) return [ours];
    if (isWithin(ours.t, theirs.t)) return [theirs];
    return hasSpaces && !/\s/.test(ours.t.at(-1)! + theirs.t[0])
      ? [ours, { t: " " }, theirs]
      : [ours, theirs];
  });
  return joinAllRichTexts(null, parts);
}

/** Replaces stretch by stretch, so that what was typed or deleted between them meanwhile keeps its place. */
export function rewordingOf(old: RichText, wanted: RichText): TextChange {
  let end = 0;
  return sideBySide(old, wanted).flatMap(([from, to]) => {
    const start = end;
    end += to.t.length;
    return shifted(replacementOf(from, to), start);
  });
}
