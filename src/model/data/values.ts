/*
 * Gives dictionaries and sets from Immutable value semantics, so that two separately built vectors
 * find the same entry. Objects are wrapped in a key on the way in and unwrapped on the way out;
 * Immutable calls the wrapper's `equals` and `hashCode`, which lead to `equal` and `hashValue`,
 * and these descend into nested containers. The two functions must change together: if equal
 * values got different codes, lookups would miss entries that are there.
 */
import { hash, Map as ImmutableMap, Set as ImmutableSet, is } from "immutable";

/** A vector, map or set that serves as key of a dictionary or member of a set: compared by value. */
class ValueKey {
  /**
   * Kept after the first use, so a value must not be mutated once it serves as a key.
   */
  private code: number | undefined;
  constructor(readonly value: object) {}
  equals(other: unknown): boolean {
    return other instanceof ValueKey && equal(this.value, other.value);
  }
  hashCode(): number {
    this.code ??= hashValue(this.value);
    return this.code;
  }
}

/**
 * Primitives and functions stay bare and are compared by Immutable itself. Each lookup with an
 * object makes a new wrapper, so its code is worked out again unless the object keeps its own.
 */
const toKey = (key: unknown): unknown => (typeof key === "object" && key !== null ? new ValueKey(key) : key);
const fromKey = (key: unknown): unknown => (key instanceof ValueKey ? key.value : key);

type Entry = readonly [unknown, unknown];

/** The persistent map behind dictionaries. Only `data/` uses it directly; see `maps.ts`. */
export class PersistentMap {
  static readonly empty = new PersistentMap(ImmutableMap<unknown, unknown>());
  #code: number | undefined;
  private constructor(private map: ImmutableMap<unknown, unknown>) {}

  static from(entries: Iterable<readonly [unknown, unknown]>): PersistentMap {
    return PersistentMap.empty.setAll(entries);
  }
  /** The same in steps, for very many entries. */
  static *fromParts(parts: Iterable<readonly Entry[]>): Generator<undefined, PersistentMap> {
    const map = ImmutableMap<unknown, unknown>().asMutable();
    for (const part of parts) {
      for (const [key, value] of part) map.set(toKey(key), value);
      // Lets the caller pause between parts. The finished map is the generator's return value,
      // which a for-of loop would discard.
      yield;
    }
    return new PersistentMap(map.asImmutable());
  }
  get size(): number {
    return this.map.size;
  }
  /** The inner tree; maps made from one another share its unchanged branches. */
  get root(): unknown {
    // Reads a private field of Immutable, hence the cast; the compiler won't notice if the library
    // renames it.
    return (this.map as unknown as { readonly _root?: unknown })._root;
  }
  get(key: unknown): unknown {
    return this.map.get(toKey(key));
  }
  has(key: unknown): boolean {
    return this.map.has(toKey(key));
  }
  set(key: unknown, value: unknown): PersistentMap {
    return this.wrap(this.map.set(toKey(key), value));
  }
  setAll(entries: Iterable<readonly [unknown, unknown]>): PersistentMap {
    return this.wrap(
      this.map.withMutations((map) => {
        for (const [key, value] of entries) {
          // Here undefined means removal, whereas `set` stores it as a value. Entries apply in
          // order, so the last one for a key wins.
          if (value === undefined) map.delete(toKey(key));
          else map.set(toKey(key), value);
        }
      }),
    );
  }
  delete(key: unknown): PersistentMap {
    return this.wrap(this.map.delete(toKey(key)));
  }
  /** The same for many changes in a row: until it is settled, each of them happens in place. */
  loose(): PersistentMap {
    // The map it is called on stays as it was if that one is settled. Don't ask the copy for its
    // hash code before `settle`: the kept code isn't reset by changes in place.
    return new PersistentMap(this.map.asMutable());
  }
  settle(): void {
    this.map = this.map.asImmutable();
  }
  forEach(visit: (value: unknown, key: unknown) => void): void {
    // The braces drop what `visit` returns, because Immutable's `forEach` stops as soon as its
    // callback returns false.
    this.map.forEach((value, key) => {
      visit(value, fromKey(key));
    });
  }
  *[Symbol.iterator](): IterableIterator<[unknown, unknown]> {
    for (const [key, value] of this.map) yield [fromKey(key), value];
  }
  /** Kept, so that keys within keys aren't read again at every level. */
  hashCode(): number {
    if (this.#code !== undefined) return this.#code;
    let code = 7;
    // Entries are summed, so their order doesn't matter. The start of 7 and `withEntry` are the
    // same as for records in `hashValue`, which gives both forms of a map one code.
    for (const [key, item] of this) code = withEntry(code, key, item);
    this.#code = code;
    return code;
  }
  private wrap(map: ImmutableMap<unknown, unknown>): PersistentMap {
    // A change without effect returns the same object, which keeps its hash code and lets callers
    // detect "nothing changed" by identity.
    return map === this.map ? this : new PersistentMap(map);
  }
}

/** An immutable set whose members are compared by value. */
export class ValueSet<T> {
  #code: number | undefined;
  private constructor(private readonly set: ImmutableSet<unknown>) {}
  private static readonly none = new ValueSet<never>(ImmutableSet<unknown>());

  static of<T>(members: Iterable<T> = []): ValueSet<T> {
    // Without members this yields the shared empty set, as `wrap` sees no change.
    return (ValueSet.none as ValueSet<T>).with(members);
  }
  static *ofParts<T>(parts: Iterable<readonly T[]>): Generator<undefined, ValueSet<T>> {
    const set = ImmutableSet<unknown>().asMutable();
    for (const part of parts) {
      for (const member of part) set.add(toKey(member));
      yield;
    }
    return new ValueSet<T>(set.asImmutable());
  }
  get size(): number {
    return this.set.size;
  }
  has(member: unknown): boolean {
    return this.set.has(toKey(member));
  }
  add(member: T): ValueSet<T> {
    return this.wrap(this.set.add(toKey(member)));
  }
  delete(member: unknown): ValueSet<T> {
    return this.wrap(this.set.delete(toKey(member)));
  }
  with(members: Iterable<T>): ValueSet<T> {
    return this.wrap(
      this.set.withMutations((set) => {
        for (const member of members) set.add(toKey(member));
      }),
    );
  }
  without(members: Iterable<unknown>): ValueSet<T> {
    return this.wrap(
      this.set.withMutations((set) => {
        for (const member of members) set.delete(toKey(member));
      }),
    );
  }
  *[Symbol.iterator](): IterableIterator<T> {
    for (const member of this.set) yield fromKey(member) as T;
  }
  hashCode(): number {
    if (this.#code !== undefined) return this.#code;
    let code = 7;
    for (const member of this) code = (code + hashValue(member)) | 0;
    this.#code = code;
    return code;
  }
  private wrap(set: ImmutableSet<unknown>): ValueSet<T> {
    return set === this.set ? this : new ValueSet<T>(set);
  }
}

export const setOf = <T>(members: Iterable<T> = []): ValueSet<T> => ValueSet.of(members);

/** A value of a kind that this application has no form for; it is kept and written back as it came. */
export class Tagged {
  constructor(
    readonly tag: string,
    readonly rep: unknown,
  ) {}
}

/** How stored data counts as true: 0 and "" do. */
export const isTruthy = (value: unknown): boolean => value !== undefined && value !== null && value !== false;

export const isRecord = (value: unknown): value is Readonly<Record<string, unknown>> => {
  if (typeof value !== "object" || value === null) return false;
  const prototype = Object.getPrototypeOf(value);
  // Only plain objects pass; arrays and class instances such as dates, maps and sets don't.
  return prototype === Object.prototype || prototype === null;
};

const definedKeys = (record: Readonly<Record<string, unknown>>): number => {
  let count = 0;
  for (const key in record) if (record[key] !== undefined) count++;
  return count;
};

/** Equality by value: a key without a value counts as missing, and the two forms of a map are one. */
export function equal(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a !== "object" || typeof b !== "object" || a === null || b === null)
    return Number.isNaN(a) && Number.isNaN(b);
  if (Array.isArray(a)) {
    if (!Array.isArray(b) || a.length !== b.length) return false;
    // `Object.is` merely spares a call for identical items; 0 and -0 fail it but still come out
    // equal through `equal`.
    for (let i = 0; i < a.length; i++) if (!Object.is(a[i], b[i]) && !equal(a[i], b[i])) return false;
    return true;
  }
  if (a instanceof PersistentMap) {
    if (b instanceof PersistentMap) return equalMaps(a, b);
    return isRecord(b) && equalMapAndRecord(a, b);
  }
  if (a instanceof ValueSet) {
    if (!(b instanceof ValueSet) || a.size !== b.size) return false;
    // One direction is enough: sizes match and members are unique by value.
    for (const member of a) if (!b.has(member)) return false;
    return true;
  }
  if (a instanceof Date) return b instanceof Date && a.getTime() === b.getTime();
  if (a instanceof Tagged) return b instanceof Tagged && a.tag === b.tag && equal(a.rep, b.rep);
  // Other class instances are left to Immutable's `is`, matched by its `hash` in `hashValue`.
  if (!isRecord(a)) return is(a, b);
  // The arguments are swapped so that the result is the same whichever side holds the map.
  if (b instanceof PersistentMap) return equalMapAndRecord(b, a);
  if (!isRecord(b)) return false;
  let count = 0;
  for (const key in a) {
    const value = a[key];
    if (value === undefined) continue;
    if (!equal(value, b[key])) return false;
    count++;
  }
  // Catches keys that only `b` has: {a: 1} against {a: 1, c: 2} counts 1 against 2, while {a: 1,
  // c: undefined} also counts 1 and is equal.
  return count === definedKeys(b);
}

function equalMaps(a: PersistentMap, b: PersistentMap): boolean {
  if (a.size !== b.size) return false;
  for (const [key, value] of a) {
    const other = b.get(key);
    // A stored undefined differs from a missing key; `has` is asked only when `get` can't tell
    // them apart.
    if (!equal(value, other) || (other === undefined && !b.has(key))) return false;
  }
  return true;
}

function equalMapAndRecord(map: PersistentMap, record: Readonly<Record<string, unknown>>): boolean {
  if (map.size !== definedKeys(record)) return false;
  for (const [key, value] of map) {
    // Code 58 is the colon: the map's key ":title" corresponds to the record's `title`. Any other
    // kind of key makes the two differ.
    if (typeof key !== "string" || key.charCodeAt(0) !== 58 || !equal(value, record[key.slice(1)]))
      return false;
  }
  return true;
}

/** Equal values have equal codes, whatever the order of their keys or members. */
export function hashValue(value: unknown): number {
  if (typeof value !== "object" || value === null) return hash(value);
  if (Array.isArray(value)) {
    let code = 1;
    // Order counts here: small integers hash to themselves, so [1, 2] gives 32, then 994, but [2,
    // 1] gives 33, then 1024.
    for (const item of value) code = (Math.imul(31, code) + hashValue(item)) | 0;
    return code;
  }
  if (value instanceof Date) return hash(value.getTime());
  if (value instanceof Tagged) return (hash(value.tag) + hashValue(value.rep)) | 0;
  if (value instanceof ValueSet || value instanceof PersistentMap) return value.hashCode();
  if (!isRecord(value)) return hash(value);
  let code = 7;
  // The colon makes the key hash like the one in a `PersistentMap`, and undefined values are
  // skipped as in `equal`.
  for (const key in value) if (value[key] !== undefined) code = withEntry(code, `:${key}`, value[key]);
  return code;
}

/**
 * The factor tells key from value: starting at 7, key 1 with value 2 gives 26, key 2 with value 1
 * gives 42. `| 0` keeps the sum within 32 bits.
 */
const withEntry = (code: number, key: unknown, item: unknown): number =>
  (code + Math.imul(hashValue(key), 17) + hashValue(item)) | 0;
