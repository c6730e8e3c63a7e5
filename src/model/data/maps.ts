import { isRecord, PersistentMap } from "./values";

declare const dictionary: unique symbol;

/**
 * A map keyed by ids, numbers, vectors or keywords, read and changed only through these functions.
 * Keyword keys keep their colon. A decoded dictionary without keys, or with keyword keys alone, is a plain
 * object in memory; the functions treat both forms alike.
 */
export interface Dict<Key, Value> {
  readonly [dictionary]: readonly [Key, Value];
}

type Nothing = null | undefined;
type Names<T> = Extract<keyof T, string>;

const emptyDict = PersistentMap.empty as unknown as Dict<never, never>;

export const isMap = (value: unknown): boolean => value instanceof PersistentMap || isRecord(value);

export function dict<Key, Value>(entries?: Iterable<readonly [Key, Value]>): Dict<Key, Value> {
  // Safe: the opaque type has no other form than the persistent map and the plain object.
  return (entries ? PersistentMap.from(entries) : emptyDict) as unknown as Dict<Key, Value>;
}

/** The items by a key; of two with the same key the later one stays. */
export const indexBy = <Key, T>(keyOf: (item: T) => Key, items: Iterable<T>): Dict<Key, T> =>
  dict(Array.from(items, (item) => [keyOf(item), item] as const));

/** A dictionary of the items by their own ids. */
export const dictById = <T extends { readonly id: string }>(items: Iterable<T>): Dict<T["id"], T> =>
  indexBy(({ id }): T["id"] => id, items);

export function lookup<Key, Value>(map: Dict<Key, Value> | Nothing, key: NoInfer<Key>): Value | undefined;
export function lookup<T extends object, Name extends Names<T>>(
  record: T | Nothing,
  key: `:${Name}`,
): T[Name] | undefined;
export function lookup(map: unknown, key: unknown): unknown {
  if (map === null || map === undefined) return undefined;
  if (map instanceof PersistentMap) return map.get(key);
  if (typeof key === "string" && key.charCodeAt(0) === 58 && typeof map === "object") {
    const name = key.slice(1);
    return Object.hasOwn(map, name) ? (map as Record<string, unknown>)[name] : undefined;
  }
  return undefined;
}

/** Whether the key is there, also with null as its value. */
export function has<Key>(map: Dict<Key, unknown> | Nothing, key: NoInfer<Key>): boolean;
export function has<T extends object>(record: T | Nothing, key: `:${Names<T>}`): boolean;
export function has(map: unknown, key: unknown): boolean {
  return map instanceof PersistentMap
    ? map.has(key)
    : lookup(map as Dict<unknown, unknown>, key) !== undefined;
}

/** The map with the key set; `undefined` removes it. */
export function put<Key, Value>(
  map: Dict<Key, Value> | Nothing,
  key: NoInfer<Key>,
  value: NoInfer<Value> | undefined,
): Dict<Key, Value>;
export function put<T extends object, Name extends Names<T>>(
  record: T,
  key: `:${Name}`,
  value: T[Name] | undefined,
): T;
export function put(map: unknown, key: unknown, value: unknown): unknown {
  return putAny(map, key, value);
}

/** `put` for a map of unknown form; a missing map takes the form that its first key asks for. */
export function putAny(map: unknown, key: unknown, value: unknown): unknown {
  if (value === undefined) return removeAny(map, key);
  if (map instanceof PersistentMap) return map.set(key, value);
  const record = (map ?? {}) as Record<string, unknown>;
  if (typeof key === "string" && key.charCodeAt(0) === 58) {
    const name = key.slice(1);
    return record[name] === value && Object.hasOwn(record, name) ? map : { ...record, [name]: value };
  }
  return PersistentMap.from(entriesOf(record)).set(key, value);
}

export function remove<Key, Value>(map: Dict<Key, Value>, ...keys: readonly NoInfer<Key>[]): Dict<Key, Value>;
export function remove<T extends object>(record: T, ...keys: readonly `:${Names<T>}`[]): T;
export function remove(map: unknown, ...keys: readonly unknown[]): unknown {
  return keys.reduce(removeAny, map);
}

export function removeAny(map: unknown, key: unknown): unknown {
  if (map instanceof PersistentMap) return map.delete(key);
  if (!isRecord(map) || typeof key !== "string" || key.charCodeAt(0) !== 58) return map;
  const name = key.slice(1);
  if (!Object.hasOwn(map, name)) return map;
  const { [name]: _, ...rest } = map;
  return rest;
}

/** Sets many keys at once, which is far quicker than one by one. */
export const putAll = <Key, Value>(
  map: Dict<Key, Value> | Nothing,
  entries: Iterable<readonly [Key, Value]>,
): Dict<Key, Value> => {
  const base = map instanceof PersistentMap ? map : PersistentMap.from(entriesOf(map));
  return base.setAll(entries) as unknown as Dict<Key, Value>;
};

export const update = <Key, Value>(
  map: Dict<Key, Value> | Nothing,
  key: Key,
  change: (value: Value | undefined) => Value | undefined,
): Dict<Key, Value> => put(map, key, change(lookup(map, key)));

export function size(map: object | Nothing): number {
  if (map instanceof PersistentMap) return map.size;
  let count = 0;
  for (const _ of entriesOf(map)) count++;
  return count;
}

export const isEmptyMap = (map: object | Nothing): boolean => size(map) === 0;

export function entries<Key, Value>(map: Dict<Key, Value> | Nothing): IterableIterator<[Key, Value]>;
export function entries<T extends object>(
  record: T | Nothing,
): IterableIterator<{ [Name in Names<T>]: [`:${Name}`, Exclude<T[Name], undefined>] }[Names<T>]>;
export function entries(map: unknown): IterableIterator<unknown> {
  return entriesOf(map);
}

/** The entries of a map of unknown form; nothing for any other value. */
export function* entriesOf(map: unknown): IterableIterator<[unknown, unknown]> {
  if (map instanceof PersistentMap) yield* map;
  else if (isRecord(map)) {
    for (const name in map) if (map[name] !== undefined) yield [`:${name}`, map[name]];
  }
}

export function* keys<Key>(map: Dict<Key, unknown> | Nothing): IterableIterator<Key> {
  for (const [key] of entriesOf(map)) yield key as Key;
}

export function* values<Value>(
  map: Dict<never, Value> | Dict<string, Value> | Nothing,
): IterableIterator<Value> {
  for (const [, value] of entriesOf(map)) yield value as Value;
}

export const mapValues = <Key, Value, Result>(
  map: Dict<Key, Value> | Nothing,
  change: (value: Value, key: Key) => Result,
): Dict<Key, Result> => dict(Array.from(entries(map), ([key, value]) => [key, change(value, key)] as const));

export const mapKeys = <Key, NewKey, Value>(
  map: Dict<Key, Value> | Nothing,
  change: (key: Key) => NewKey,
): Dict<NewKey, Value> => dict(Array.from(entries(map), ([key, value]) => [change(key), value] as const));

/** The first map with the entries of the second laid over it. */
export const merge = <Key, Value>(
  map: Dict<Key, Value> | Nothing,
  other: Dict<Key, Value> | Nothing,
): Dict<Key, Value> => putAll(map, entries(other));

/**
 * The first map with the second laid over it key by key at every level; only maps are merged, not vectors. What
 * the second holds as null stays as it is: that is how undo leaves a setting that was never made.
 */
export function mergeDeep<T>(map: T, other: unknown): T {
  if (other === undefined || other === null) return map;
  // Safe: the callers' types describe maps of one shape.
  if (!isMap(map) || !isMap(other)) return other as T;
  let merged: unknown = map;
  for (const [key, value] of entriesOf(other)) {
    merged = putAny(merged, key, mergeDeep(lookup(map as Dict<unknown, unknown>, key), value));
  }
  return merged as T;
}
