import { InvariantError, indexByPosition, remembered } from "@model/data";
import type { OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";

/** A place right after an id, null for the front. */
export type Place = {
  readonly path: OrderPath;
  readonly after: ParagraphId | null;
  /** Removed ids between the two. */
  readonly gone?: readonly ParagraphId[] | undefined;
  /** Removed ids that stood below what comes back here. */
  readonly below?: readonly ParagraphId[] | undefined;
};

/** Ids that leave one place for another. An insertion has no place they come from, a removal none they go to. */
export type Rearrangement = {
  readonly ids: readonly ParagraphId[];
  readonly from?: Place;
  readonly to?: Place;
};

const FRONT = "\0front";
const GAP = "\0gap";
const isMarker = (item: string): boolean => item.charCodeAt(0) === 0;

type Order = { readonly path: OrderPath; readonly items: readonly string[] };

const LONG = 32;
const membersOf = remembered((items: readonly string[]) => new Set(items));

/** A pasted text is asked for each of its paragraphs. */
const holds = (items: readonly string[], id: string): boolean =>
  items.length < LONG ? items.includes(id) : membersOf(items).has(id);

const keyOf = (path: OrderPath): string => path.join("\0");
export const samePath = (a: OrderPath, b: OrderPath): boolean => a === b || keyOf(a) === keyOf(b);

/**
 * What two operations know of the orders that they change: stretches of ids, with gaps between them where
 * nothing is known and nothing happens. Ids only ever move or go to a place right after a known one, so an
 * arrangement can be worked out here as exactly as in the whole document.
 */
export class KnownOrders {
  private constructor(private readonly orders: ReadonlyMap<string, Order>) {}

  /** What holds before either of the rearrangements. */
  static before(...rearrangements: readonly Rearrangement[]): KnownOrders {
    const known = new Map<
      string,
      { path: OrderPath; next: Map<string, string>; previous: Map<string, string> }
    >();
    const learn = ({ path, after }: Place, ids: readonly string[]) => {
      const key = keyOf(path);
      const order = known.get(key) ?? { path, next: new Map(), previous: new Map() };
      known.set(key, order);
      let previous: string = after ?? FRONT;
      if (!order.previous.has(previous)) order.previous.set(previous, "");
      for (const id of ids) {
        const isNew = !order.next.has(previous) && !order.previous.get(id);
        if (!isNew && order.next.get(previous) !== id) {
          throw new InvariantError("Operations disagree about an order", { path, previous, id });
        }
        order.next.set(previous, id);
        order.previous.set(id, previous);
        previous = id;
      }
    };
    for (const { ids, from, to } of rearrangements) {
      if (from) learn(from, ids);
      if (to) learn(to, []);
    }
    const orders = new Map<string, Order>();
    for (const [key, { path, next, previous }] of known) {
      const heads = Array.from(previous.keys()).filter((item) => !previous.get(item) && item !== FRONT);
      const items: string[] = [];
      for (const head of [FRONT, ...heads]) {
        if (items.length > 0) items.push(GAP + items.length);
        for (let item: string | undefined = head; item !== undefined; item = next.get(item)) items.push(item);
      }
      orders.set(key, { path, items });
    }
    return new KnownOrders(orders);
  }

  private at(path: OrderPath): readonly string[] {
    return this.orders.get(keyOf(path))?.items ?? [FRONT];
  }
  private with(path: OrderPath, items: readonly string[]): KnownOrders {
    return new KnownOrders(new Map(this.orders).set(keyOf(path), { path, items }));
  }

  has(path: OrderPath, id: ParagraphId | null): boolean {
    return holds(this.at(path), id ?? FRONT);
  }
  /** The last of the ids that stands there. */
  lastOf(path: OrderPath, ids: readonly ParagraphId[]): ParagraphId | undefined {
    return ids[lastAmong(ids, this.at(path))];
  }
  /** The order in which the id stands, the given one if it does. */
  pathOf(id: ParagraphId, path?: OrderPath): OrderPath | undefined {
    if (path && this.has(path, id)) return path;
    for (const order of this.orders.values()) if (holds(order.items, id)) return order.path;
    return undefined;
  }
  /** The nearest id before this one for which the condition holds, null for the front. */
  before(path: OrderPath, id: ParagraphId, isWanted: (id: ParagraphId) => boolean): ParagraphId | null {
    const items = this.at(path);
    for (let k = items.indexOf(id) - 1; k >= 0; k--) {
      const item = items[k]!;
      if (item === FRONT) return null;
      if (isMarker(item)) break;
      if (isWanted(item)) return item;
    }
    throw new InvariantError("Nothing is known before the paragraph", { path, id });
  }

  without(ids: Iterable<ParagraphId>): KnownOrders {
    const removed = new Set<string>(ids);
    const orders = new Map(this.orders);
    for (const [key, { path, items }] of orders) {
      if (items.some((item) => removed.has(item))) {
        orders.set(key, { path, items: items.filter((item) => !removed.has(item)) });
      }
    }
    return new KnownOrders(orders);
  }
  withAfter({ path, after }: Place, ids: readonly ParagraphId[]): KnownOrders {
    const items = this.at(path);
    const at = items.indexOf(after ?? FRONT) + 1;
    if (at === 0) throw new InvariantError("Insert target element not found", { element: after, path });
    return this.with(path, [...items.slice(0, at), ...ids, ...items.slice(at)]);
  }
  after({ ids, from, to }: Rearrangement): KnownOrders {
    let orders: KnownOrders = this;
    if (from) {
      const removed = new Set<string>(ids);
      orders = orders.with(
        from.path,
        orders.at(from.path).filter((item) => !removed.has(item)),
      );
    }
    return to ? orders.withAfter(to, ids) : orders;
  }

  /**
   * The steps from this arrangement to the other. Where there is a choice, the given ids are the ones that move.
   */
  stepsTo(goal: KnownOrders, preferred: ReadonlySet<string>): readonly Rearrangement[] {
    const steps: Rearrangement[] = [];
    let current: KnownOrders = this;
    const take = (step: Rearrangement) => {
      steps.push(step);
      current = current.after(step);
    };
    for (const { path, items } of this.orders.values()) {
      const gone = new Set(items.filter((item) => !isMarker(item) && goal.pathOf(item) === undefined));
      for (const run of runsOf(items, (item) => gone.has(item))) {
        const after = current.before(path, run[0]!, () => true);
        take({ ids: run, from: { path, after } });
      }
    }
    const staying = new Set<string>();
    for (const { path, items } of goal.orders.values()) {
      for (const item of stayingItems(current.at(path), items, preferred))
        staying.add(`${keyOf(path)}\0${item}`);
    }
    for (const { path, items } of goal.orders.values()) {
      const key = keyOf(path);
      for (let k = 0; k < items.length; k++) {
        const item = items[k]!;
        if (staying.has(`${key}\0${item}`)) continue;
        const before = items[k - 1]!;
        const after = before === FRONT ? null : before;
        const from = current.pathOf(item, path);
        if (!from) {
          const ids = [item];
          while (items[k + 1] && !staying.has(`${key}\0${items[k + 1]}`) && !current.pathOf(items[k + 1]!)) {
            ids.push(items[++k]!);
          }
          take({ ids, to: { path, after } });
          continue;
        }
        const source = current.at(from);
        let at = source.indexOf(item);
        const previous = source[at - 1]!;
        if (previous === before && samePath(from, path)) continue;
        const ids = [item];
        while (items[k + 1] && !staying.has(`${key}\0${items[k + 1]}`) && source[at + 1] === items[k + 1]) {
          ids.push(items[++k]!);
          at++;
        }
        take({ ids, from: { path: from, after: previous === FRONT ? null : previous }, to: { path, after } });
      }
    }
    return steps;
  }
}

type Item = { readonly id: ParagraphId };

/** Whether one of them is in both. Only the shorter list is gathered: the other may be a whole text. */
export function haveCommon(a: readonly Item[], b: readonly Item[]): boolean {
  const [few, many] = a.length < b.length ? [a, b] : [b, a];
  const ids = new Set(few.map(({ id }) => id));
  return ids.size > 0 && many.some(({ id }) => ids.has(id));
}

/** Where the last id stands that is among the others; -1 without one. A whole text may have gone and come back. */
export function lastAmong(ids: readonly ParagraphId[], others: readonly string[] = []): number {
  if (others.length === 0) return -1;
  const known = new Set(others);
  return ids.findLastIndex((id) => known.has(id));
}

export function without(ids: readonly ParagraphId[], others: readonly string[] = []): readonly ParagraphId[] {
  const left = new Set(others);
  return ids.filter((id) => !left.has(id));
}

/** The stretches of neighbours for which the condition holds. */
export function runsOf(items: readonly string[], isWanted: (item: string) => boolean): readonly string[][] {
  const runs: string[][] = [];
  let isOpen = false;
  for (const item of items) {
    const isIn = isWanted(item);
    if (isIn && isOpen) runs.at(-1)!.push(item);
    else if (isIn) runs.push([item]);
    isOpen = isIn;
  }
  return runs;
}

/** Items that need not move: the most that stand in the same order in both, gaps always among them. */
function stayingItems(
  current: readonly string[],
  goal: readonly string[],
  preferred: ReadonlySet<string>,
): readonly string[] {
  const places = indexByPosition(current);
  const staying: string[] = [];
  let stretch: string[] = [];
  let from = -1;
  for (const item of goal) {
    if (!isMarker(item)) {
      stretch.push(item);
      continue;
    }
    const to = places.get(item)!;
    staying.push(...longestRising(stretch, places, from, to, preferred), item);
    stretch = [];
    from = to;
  }
  staying.push(...longestRising(stretch, places, from, current.length, preferred));
  return staying;
}

function longestRising(
  items: readonly string[],
  places: ReadonlyMap<string, number>,
  from: number,
  to: number,
  preferred: ReadonlySet<string>,
): readonly string[] {
  const candidates = items.filter((item) => {
    const place = places.get(item);
    return place !== undefined && place > from && place < to && !preferred.has(item);
  });
  const isRising = candidates.every(
    (item, k) => k === 0 || places.get(candidates[k - 1]!)! < places.get(item)!,
  );
  if (isRising) return candidates;
  // The last item of the best series of each length, and what stands before each item in its series.
  const lasts: string[] = [];
  const before = new Map<string, string | undefined>();
  for (const item of candidates) {
    const place = places.get(item)!;
    let length = lasts.length;
    while (length > 0 && places.get(lasts[length - 1]!)! >= place) length--;
    before.set(item, lasts[length - 1]);
    lasts[length] = item;
  }
  const series: string[] = [];
  for (let item = lasts.at(-1); item !== undefined; item = before.get(item)) series.unshift(item);
  return series;
}
