// About how many bytes documents and edits take in the memory. Their number would tell nothing: a paragraph can hold a
// word, or a million empty maps.
import { entrySum, isRecord } from "@model/data";
import { childIds, childOrderFields, isOrderPath } from "@model/document/orders";
import type { Document, Paragraph } from "@model/document/paragraph";
import { LONGEST_TEXT } from "@model/document/paragraph-text";
import { Refusal } from "@service/requests/request-checks";

const OF_VALUE = 60;
const OF_FIELD = 10;
/** An id or a keyword, also where another one has the same. */
const OF_NAME = 60;
const NAME_LENGTH = 36;

/** It goes no further once the weight is more than `most`. */
export function weigh(value: unknown, most = Number.POSITIVE_INFINITY): number {
  if (typeof value === "string") return value.length <= NAME_LENGTH ? OF_NAME : OF_NAME + 2 * value.length;
  if (typeof value !== "object" || value === null) return 0;
  let weight = OF_VALUE;
  const add = (item: unknown, own: number): boolean => {
    weight += own + weigh(item, most - weight);
    return weight <= most;
  };
  if (Array.isArray(value)) value.every((item) => add(item, OF_FIELD));
  else if (isRecord(value)) {
    for (const name in value) if (!add(value[name], OF_FIELD)) break;
    // Safe: what iterates is a set or a map.
  } else if (Symbol.iterator in value)
    for (const item of value as Iterable<unknown>) if (!add(item, OF_VALUE)) break;
  return weight;
}

/** What weighs much isn't weighed again for every letter that is typed beside it. */
const heavy = new WeakMap<object, number>();

function weighOnce(value: unknown): number {
  if (typeof value !== "object" || value === null) return weigh(value);
  let weight = heavy.get(value);
  if (weight !== undefined) return weight;
  weight = weigh(value);
  if (weight > 10_000) heavy.set(value, weight);
  return weight;
}

const weighParagraphs = entrySum((paragraph: Paragraph) => OF_VALUE + weighOnce(paragraph));

const weighIds = (ids: unknown): number => (Array.isArray(ids) ? ids.length * (OF_FIELD + OF_NAME) : 0);

export const weighDocument = ({ paragraphs, ...settings }: Document): number =>
  Object.entries(settings).reduce(
    (sum, [name, value]) =>
      sum + (isOrderPath([":document", `:${name}`]) ? weighIds(value) : weighOnce(value)),
    weighParagraphs(paragraphs),
  );

/** Looks at a long document in steps, after which its weight is known. */
export const weighInSteps = ({ paragraphs }: Document): Generator<undefined, void> =>
  weighParagraphs.inSteps(paragraphs);

/** Without what it orders, which may be a whole text. Of a light one that makes no difference. */
export function weighOwn(paragraph: Paragraph | undefined): number {
  const weight = weighOnce(paragraph);
  return weight <= MOST_IN_PARAGRAPH
    ? weight
    : childOrderFields.reduce((rest, field) => rest - weighIds(childIds(paragraph, field)), weight);
}

const MB = 1024 * 1024;
/** The longest text, and marks. */
export const MOST_IN_PARAGRAPH = 2.1 * LONGEST_TEXT;
/** More than 200,000 paragraphs with marks. */
export const MOST_IN_DRAFT = 256 * MB;

/** Of one edit as it is stored, compressed: to write so much at once takes a third of a second. */
export const MOST_BYTES_OF_EDIT = 16 * MB;

/** More than a person could have written. */
export class TooMuch extends Refusal {
  constructor() {
    const error = "What you have added is longer than one text can be, and was left out.";
    super(413, { "backend.mutations/error": error, error });
  }
}

const TYPED = 10_000;

/** What somebody types has room when nothing else has any more. */
export function refuseTooMuch(after: number, before: () => number, most: number): void {
  if (after > most && after - before() > (after > 1.25 * most ? 0 : TYPED)) throw new TooMuch();
}
