import { indexOfId } from "./long-vectors";
import { equal, setOf, type ValueSet } from "./values";

type Nothing = null | undefined;

const placeIn = <T>(items: readonly T[], item: T): number =>
  typeof item === "string" ? indexOfId(items, item) : items.findIndex((each) => equal(each, item));

/** The item just before the first such one; the last item when there is none. */
export function itemBefore<T>(item: T, items: readonly T[]): T | undefined {
  const index = placeIn(items, item);
  return index < 0 ? items.at(-1) : items[index - 1];
}

export function itemAfter<T>(item: T, items: readonly T[]): T | undefined {
  const index = placeIn(items, item);
  return index < 0 ? undefined : items[index + 1];
}

/** The ids from one to the other, both included, whichever comes first; nothing when one of them is missing. */
export function orderRange<Id extends string>(
  order: readonly Id[],
  a: Id | Nothing,
  b: Id | Nothing,
): readonly Id[] | undefined {
  const [from, to] = [a ? indexOfId(order, a) : -1, b ? indexOfId(order, b) : -1];
  return from < 0 || to < 0 ? undefined : order.slice(Math.min(from, to), Math.max(from, to) + 1);
}

/** Each item with its place, counted from 0. */
export const indexByPosition = <T>(items: readonly T[]): ReadonlyMap<T, number> =>
  new Map(items.map((item, position) => [item, position]));

/** How many items two lists share at their start, and how many of the rest at their end. */
export function sharedEnds(
  before: readonly unknown[],
  after: readonly unknown[],
): readonly [start: number, end: number] {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  // `Object.is` answers for the very same text without reading it, several times faster than `===`.
  while (start < shorter && Object.is(before[start], after[start])) start++;
  let end = 0;
  while (end < shorter - start && Object.is(before[before.length - 1 - end], after[after.length - 1 - end]))
    end++;
  return [start, end];
}

export const filterIntoSet = <T>(items: Iterable<T> | Nothing, isKept: (item: T) => boolean): ValueSet<T> =>
  setOf(Array.from(items ?? []).filter(isKept));

/**
 * Puts each placed item, such as an episode, where its number says, counted from 1, and fills the places
 * between with the others. Gaps and double numbers close up; only items with the number 0 are left out.
 */
export function placeByPosition<T>(
  positionOf: (item: T) => number,
  placed: readonly T[],
  others: readonly T[],
): readonly T[] {
  const waiting = [...others];
  const result: T[] = [];
  for (const item of placed.toSorted((a, b) => positionOf(a) - positionOf(b))) {
    const position = positionOf(item);
    if (position !== 0) result.push(...waiting.splice(0, Math.max(0, position - 1 - result.length)), item);
  }
  return [...result, ...waiting];
}

/** The items with one more at the end, unless an equal one is among them. */
export const conjDistinct = <T>(items: readonly T[] | Nothing, item: T): readonly T[] =>
  items?.some((each) => equal(each, item)) ? items : [...(items ?? []), item];

export const replaceById = <T extends { readonly id: unknown }>(
  items: readonly T[],
  id: T["id"],
  change: (item: T) => T,
): readonly T[] => items.map((item) => (item.id === id ? change(item) : item));
