import { indexByPosition } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";

type Order = readonly ParagraphId[];
type IdSet = ReadonlySet<ParagraphId>;

export type OrderDiff = {
  /** In the new order alone. */
  readonly inserted: IdSet;
  /** Of those, the new paragraphs; the others are `moved-in` from another container. */
  readonly "inserted-global": IdSet;
  readonly "moved-in": IdSet;
  /** In the old order alone. */
  readonly removed: IdSet;
  readonly "removed-global": IdSet;
  readonly "moved-out": IdSet;
  /** In both, at another place. */
  readonly moved: IdSet;
};

type KnownMoves = {
  readonly moved?: Iterable<ParagraphId>;
  readonly removed?: { has(id: ParagraphId): boolean };
};

const lackingIn = (order: Order, other: Order): Order => {
  const others = new Set(other);
  return order.filter((id) => id && !others.has(id));
};

/** Only what is known to have been moved can count as moved; of a block, each follows the one before it. */
export function orderDiff(oldOrder: Order, newOrder: Order, known: KnownMoves = {}): OrderDiff {
  const removed = new Set(lackingIn(oldOrder, newOrder));
  const inserted = new Set(lackingIn(newOrder, oldOrder));
  const given = new Set([...(known.moved ?? [])].filter((id) => !known.removed?.has(id)));
  const moved = new Set<ParagraphId>();
  if (given.size > 0) {
    const oldKept = oldOrder.filter((id) => !removed.has(id));
    const oldPrevious = new Map(oldKept.map((id, k) => [id, oldKept[k - 1]]));
    let previous: ParagraphId | undefined;
    for (const id of newOrder) {
      if (inserted.has(id)) continue;
      if (given.has(id) && ((previous && moved.has(previous)) || previous !== oldPrevious.get(id)))
        moved.add(id);
      previous = id;
    }
  }
  const among = (ids: IdSet, isGiven: boolean) => new Set([...ids].filter((id) => given.has(id) === isGiven));
  return {
    inserted,
    "inserted-global": among(inserted, false),
    "moved-in": among(inserted, true),
    removed,
    "removed-global": among(removed, false),
    "moved-out": among(removed, true),
    moved,
  };
}

/**
 * Both orders as one: what was removed at its old place, what was moved at its new one. Null when a paragraph
 * changed its place without counting as moved.
 */
export function mergedOrder(oldOrder: Order, newOrder: Order, diff: OrderDiff): Order | null {
  const merged: ParagraphId[] = [];
  let [inOld, inNew] = [0, 0];
  while (inOld < oldOrder.length || inNew < newOrder.length) {
    const [x, y] = [oldOrder[inOld], newOrder[inNew]];
    if (y && (x === y || diff.inserted.has(y) || diff.moved.has(y))) {
      merged.push(y);
      inNew++;
      if (x === y) inOld++;
    } else if (x && (diff.removed.has(x) || diff.moved.has(x))) {
      if (diff.removed.has(x)) merged.push(x);
      inOld++;
    } else return null;
  }
  return merged;
}

/** Each paragraph that stays and is followed by some that don't, with those. */
export function removedRunsByParagraph(oldOrder: Order, isRemoved: (id: ParagraphId) => boolean) {
  const runs = new Map<ParagraphId | null, ParagraphId[]>();
  let survivor: ParagraphId | null = null;
  for (const id of oldOrder) {
    if (!isRemoved(id)) survivor = id;
    else if (runs.has(survivor)) runs.get(survivor)!.push(id);
    else runs.set(survivor, [id]);
  }
  return runs;
}

/** The fewest of the ids in both orders that must move to turn one into the other. */
export function fewestMoves(oldOrder: Order, newOrder: Order): IdSet {
  const oldPlaces = indexByPosition(oldOrder);
  const shared = newOrder.filter((id) => oldPlaces.has(id));
  const places = shared.map((id) => oldPlaces.get(id)!);
  // The longest rising sequence of old places stays. `ends[n]` is where the best one of n + 1 members ends.
  const ends: number[] = [];
  const before: number[] = [];
  for (const [k, place] of places.entries()) {
    let [low, high] = [0, ends.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (places[ends[middle]!]! < place) low = middle + 1;
      else high = middle;
    }
    before[k] = ends[low - 1] ?? -1;
    ends[low] = k;
  }
  const staying = new Set<number>();
  for (let k = ends.at(-1) ?? -1; k >= 0; k = before[k]!) staying.add(k);
  return new Set(shared.filter((_, k) => !staying.has(k)));
}

/**
 * What has moved between two orders. Of two that changed places, the logs tell which one it was; they also name what
 * was away for a moment, as until an undo, and has moved nowhere. Where they don't explain it all, they tell nothing.
 */
export function movesKnowing(oldOrder: Order, newOrder: Order, touched: Iterable<ParagraphId> = []): IdSet {
  const fewest = fewestMoves(oldOrder, newOrder);
  if (fewest.size === 0) return fewest;
  const known = new Set(touched);
  const oldPlaces = indexByPosition(oldOrder);
  const shared = newOrder.filter((id) => oldPlaces.has(id));
  const resting = shared.filter((id) => !known.has(id));
  if (fewestMoves(oldOrder, resting).size > 0) return fewest;
  let passed = 0;
  const placeOf = (k: number) => oldPlaces.get(resting[k]!);
  const fitting = shared.filter((id) => {
    if (id === resting[passed]) return ++passed;
    const place = oldPlaces.get(id)!;
    return place > (placeOf(passed - 1) ?? -1) && place < (placeOf(passed) ?? oldOrder.length);
  });
  const moved = fewestMoves(oldOrder, fitting);
  const staying = new Set(fitting.filter((id) => !moved.has(id)));
  return new Set(shared.filter((id) => !staying.has(id)));
}

/**
 * Somebody's change of an order, made in the order as others have left it: what it has moved, brought or taken away.
 * All the rest stays where it is now.
 */
export function orderWithChange(now: Order, before: Order, after: Order): Order {
  const moved = fewestMoves(before, after);
  const [old, wanted] = [new Set(before), new Set(after)];
  const isChanged = (id: ParagraphId) => moved.has(id) || old.has(id) !== wanted.has(id);
  const order = now.filter((id) => !isChanged(id));
  const present = new Set(order);
  let previous = -1;
  for (const id of after) {
    if (present.has(id)) previous = order.indexOf(id);
    else if (isChanged(id)) order.splice(++previous, 0, id);
  }
  return order;
}

/** The order cut into runs of chosen ids, each with the id before it: null at the front. */
export function runsAfter(chosen: { has(id: ParagraphId): boolean }, order: Order) {
  const runs: { readonly after: ParagraphId | null; readonly ids: ParagraphId[] }[] = [];
  for (const [k, id] of order.entries()) {
    if (!chosen.has(id)) continue;
    const after = order[k - 1] ?? null;
    if (after !== null && chosen.has(after)) runs.at(-1)!.ids.push(id);
    else runs.push({ after, ids: [id] });
  }
  return runs;
}
