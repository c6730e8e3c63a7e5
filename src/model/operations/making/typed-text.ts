import { charDiff } from "@model/diff/char-diff";
import { orderWithChange } from "@model/diff/order-diff";
import { joinedText } from "../pairs/field-pairs";

/** Whether it has less than half of the letters that its writer began from. */
function isNew(from: string, text: string): boolean {
  const kept = charDiff(from, text).reduce((sum, [op, { length }]) => (op === 0 ? sum + length : sum), 0);
  return 2 * kept < from.length;
}

/**
 * For a text that is stored as a whole: the new one, with what others have changed in the stored one since its writer
 * began from `from`.
 */
export function typedText(from: string, stored: unknown, text: string): string {
  // Where nothing is stored, the writer has begun from what is usual there.
  if (stored === from || typeof stored !== "string" || !stored) return text;
  // Two new texts share letters by chance, and would be mixed at these.
  const areBothNew = isNew(from, stored) && isNew(from, text);
  return joinedText(areBothNew ? null : from || null, stored, text) ?? "";
}

/** Joining takes the square of the length, and the service takes what windows send. */
const LONGEST_LIST = 200;

const isList = (value: unknown): value is readonly string[] =>
  Array.isArray(value) && value.length <= LONGEST_LIST && value.every((each) => typeof each === "string");

/** The same for a text or a list, such as that of a script's tags. Any other value stands as it is. */
export function besideOthers<Value>(from: unknown, stored: unknown, value: Value): Value {
  if (typeof from === "string" && typeof value === "string") return typedText(from, stored, value) as Value;
  const now = stored ?? [];
  return isList(from) && isList(now) && isList(value) ? (orderWithChange(now, from, value) as Value) : value;
}
