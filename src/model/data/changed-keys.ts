import { type Dict, entriesOf } from "./maps";
import { PersistentMap } from "./values";

/** What the nodes of a persistent map hold: branches have 32 places, leaves have entries. */
type Node = {
  readonly nodes?: readonly (Node | undefined)[];
  readonly bitmap?: number;
  readonly entries?: readonly Entry[];
  readonly entry?: Entry;
};
type Entry = readonly [key: unknown, value: unknown];

const bitCount = (bits: number): number => {
  let count = 0;
  for (let rest = bits; rest !== 0; rest &= rest - 1) count++;
  return count;
};

const childAt = ({ nodes, bitmap }: Node, place: number): Node | undefined => {
  if (bitmap === undefined) return nodes![place];
  const bit = 1 << place;
  return bitmap & bit ? nodes![bitCount(bitmap & (bit - 1))] : undefined;
};

function collect(node: Node | undefined, into: Map<unknown, unknown>): Map<unknown, unknown> {
  if (!node) return into;
  if (node.entry) into.set(node.entry[0], node.entry[1]);
  for (const [key, value] of node.entries ?? []) into.set(key, value);
  for (const child of node.nodes ?? []) collect(child, into);
  return into;
}

function compare(before: Map<unknown, unknown>, after: Map<unknown, unknown>, changed: unknown[]): void {
  for (const [key, value] of before) if (after.get(key) !== value || !after.has(key)) changed.push(key);
  for (const key of after.keys()) if (!before.has(key)) changed.push(key);
}

function walk(before: Node | undefined, after: Node | undefined, changed: unknown[]): void {
  if (before === after) return;
  if (before?.nodes && after?.nodes) {
    for (let place = 0; place < 32; place++) walk(childAt(before, place), childAt(after, place), changed);
  } else compare(collect(before, new Map()), collect(after, new Map()), changed);
}

/**
 * The keys whose values are no longer the same object. Maps that come from one another share most of their
 * inside, so this takes as long as there are changes, however large the maps are. Keys are texts or numbers.
 */
export function changedKeys<Key extends string | number>(
  before: Dict<Key, unknown> | null | undefined,
  after: Dict<Key, unknown> | null | undefined,
): Key[] {
  if ((before as unknown) === after) return [];
  const changed: unknown[] = [];
  const from: unknown = before;
  const to: unknown = after;
  if (from instanceof PersistentMap && to instanceof PersistentMap) {
    walk(from.root as Node | undefined, to.root as Node | undefined, changed);
  } else compare(new Map(entriesOf(from)), new Map(entriesOf(to)), changed);
  // Safe: nothing but keys of the two maps is collected.
  return changed as Key[];
}

type EntrySum<Value> = {
  (map: Dict<string, Value> | null | undefined): number;
  /** Finds the sums of a long map, after which its own is known. In between other work can go on. */
  inSteps(map: Dict<string, Value>): Generator<undefined, void>;
};

/**
 * Adds up a 32-bit number for each entry of a map. The sums of the map's inner branches are remembered, so the
 * sum of a map that was made from another takes as long as there are changes.
 */
export function entrySum<Value>(weigh: (value: Value, key: unknown) => number): EntrySum<Value> {
  const sums = new WeakMap<Node, number>();
  // Safe: the entries are those of a map with such values.
  const add = (sum: number, [key, value]: Entry) => (sum + weigh(value as Value, key)) | 0;
  const sumOf = (node: Node | undefined): number => {
    if (!node) return 0;
    if (node.entry) return add(0, node.entry);
    let sum = sums.get(node);
    if (sum === undefined) {
      sum = (node.entries ?? []).reduce(add, 0);
      for (const child of node.nodes ?? []) sum = (sum + sumOf(child)) | 0;
      sums.set(node, sum);
    }
    return sum;
  };
  const sumOfMap = (map: unknown): number =>
    map instanceof PersistentMap ? sumOf(map.root as Node | undefined) : [...entriesOf(map)].reduce(add, 0);
  function* inSteps(map: unknown): Generator<undefined, void> {
    const root = map instanceof PersistentMap ? (map.root as Node | undefined) : undefined;
    // A short map may hold long values, which `weigh` then remembers.
    for (const entry of root?.entries ?? []) {
      add(0, entry);
      yield;
    }
    for (const branch of root?.nodes ?? [])
      for (const twig of branch?.nodes ?? [branch]) {
        sumOf(twig);
        yield;
      }
  }
  return Object.assign(sumOfMap, { inSteps });
}
