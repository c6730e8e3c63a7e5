import { type Dict, dict, entries, equal, setOf, type ValueSet } from "@model/data";

/** The item just before the first such one; the last item when there is none. */
export function itemBefore<T>(item: T, items: readonly T[]): T | undefined {
  const index = items.findIndex((each) => equal(each, item));
  return index < 0 ? items.at(-1) : items[index - 1];
}

export function itemAfter<T>(item: T, items: readonly T[]): T | undefined {
  const index = items.findIndex((each) => equal(each, item));
  return index < 0 ? undefined : items[index + 1];
}

/** The ids from one to the other, both included, whichever comes first. */
export function orderRange<Id>(order: readonly Id[], a: Id, b: Id): ValueSet<Id> {
  const place = (id: Id) => {
    const index = order.indexOf(id);
    return index < 0 ? order.length : index;
  };
  const [from, to] = [place(a), place(b)].sort((x, y) => x - y) as [number, number];
  return setOf([...order.slice(from, to), a, b]);
}

/** The items by a key; of two with the same key the later one stays. */
export const indexBy = <Key, T>(keyOf: (item: T) => Key, items: Iterable<T>): Dict<Key, T> =>
  dict(Array.from(items, (item) => [keyOf(item), item] as const));

export const mapKeys = <Key, NewKey, Value>(
  map: Dict<Key, Value> | null | undefined,
  change: (key: Key) => NewKey,
): Dict<NewKey, Value> => dict(Array.from(entries(map), ([key, value]) => [change(key), value] as const));

/**
 * Puts each placed item, such as an episode, where its number says, counted from 1, and fills the places
 * between with the others. Gaps and double numbers close up; only items with the number 0 are left out.
 */
export function placeByPosition<T>(
  positionOf: (item: T) => number,
  placed: readonly T[],
  others: readonly T[],
): readonly T[] {
  const kept = placed.filter((item) => positionOf(item) !== 0).sort((a, b) => positionOf(a) - positionOf(b));
  const positions = new Set(kept.map(positionOf));
  const waiting = [...others];
  const result: T[] = [];
  for (let position = 1; kept.length + waiting.length > 0; position++) {
    const next = positions.has(position) ? kept : waiting;
    const other = next === kept ? waiting : kept;
    result.push((next.length > 0 ? next : other).shift() as T); // one of the two holds something
  }
  return result;
}

/** The items with one more at the end, unless an equal one is among them. */
export const conjDistinct = <T>(items: readonly T[] | null | undefined, item: T): readonly T[] =>
  items?.some((each) => equal(each, item)) ? items : [...(items ?? []), item];

export const replaceById = <T extends { readonly id: unknown }>(
  items: readonly T[],
  id: T["id"],
  change: (item: T) => T,
): readonly T[] => items.map((item) => (item.id === id ? change(item) : item));
