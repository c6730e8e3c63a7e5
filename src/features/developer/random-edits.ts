/*
 * Makes random text edits from a given source of chance, leaving the text itself untouched.
 */
import { graphemeBoundaries } from "@client/richtext/text-offsets";
import type { RichText } from "@model/document/rich-text";
import type { Random } from "@model/operations/random";
import type { TextEdit } from "@model/operations/types";

const ALPHABET = "abcdefghijklmnopqrstuvwxyz ";

type Options = {
  readonly "max-len"?: number;
  readonly alphabet?: string;
  readonly "no-del?"?: boolean;
};

/**
 * The length runs from 1 to `max-len`, so the result is not empty. Spreading the alphabet keeps
 * surrogate pairs whole.
 */
export function randomText(random: Random, { "max-len": most = 10, alphabet = ALPHABET }: Options): string {
  const characters = [...alphabet];
  return Array.from({ length: 1 + random.below(most) }, () => random.pick(characters)).join("");
}

/** Inserts, deletes or emboldens a random stretch of whole characters. */
export function randomTextOp(random: Random, { t }: RichText, options: Options = {}): TextEdit {
  const places = graphemeBoundaries(t);
  const count = places.length - 1;
  const kind = random.below(3);
  if (kind === 0 || options["no-del?"] || count === 0)
    return { p: random.pick(places), i: randomText(random, options) };
  // The start is drawn after the length, so the stretch always fits. In "abc", with three
  // characters, length 2 leaves start 0 or 1; start 1 gives offsets 1 and 3, hence "bc".
  const length = 1 + random.below(count);
  const start = random.below(count - length + 1);
  const [p, end] = [places[start]!, places[start + length]!];
  return kind === 1 ? { p, d: t.slice(p, end) } : { p, l: end - p, m: { b: true } };
}
