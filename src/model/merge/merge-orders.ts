// Which paragraphs a merge leaves, and where.
import { lookup } from "@model/data";
import type { OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { BranchChanges, Versions } from "./changes";
import { type MergeAction, takesBranch, takesPlace } from "./decisions";
import { type Entry, reachIn, threeWayOrder } from "./one-order";
import { type Order, type OrderKey, ownerOf, partsOf, placesIn } from "./places";

export type Arrangement = {
  /** Those of paragraphs that are gone may be among them. */
  readonly orders: readonly { readonly path: OrderPath; readonly ids: Order }[];
  readonly standing: ReadonlySet<ParagraphId>;
};

/** `needed` names paragraphs that have to be there whatever was decided, `doubled` those that must not. */
export function* arrange(
  versions: Versions,
  changes: BranchChanges,
  actions: ReadonlyMap<ParagraphId, MergeAction>,
  needed: Iterable<ParagraphId>,
  doubled: Order,
): Generator<undefined, Arrangement> {
  const [base, main, branch] = [placesIn(versions.base), placesIn(versions.main), placesIn(versions.branch)];
  const pathOf = (key: OrderKey) => (branch.orders.get(key) ?? main.orders.get(key))!.path;
  const homes = new Map(main.homes);
  /** Paragraphs that take the branch's place in these orders. */
  const placed = new Map<ParagraphId, readonly OrderKey[]>();

  function place(id: ParagraphId, all: readonly OrderKey[], anew = all): void {
    homes.set(id, all);
    placed.set(id, anew);
  }

  function move(id: ParagraphId, now: readonly OrderKey[]): void {
    const [from, to] = [base.homes.get(id)!, branch.homes.get(id)!];
    const all = from.every((key) => to.includes(key))
      ? [...now, ...to.filter((key) => !from.includes(key) && !now.includes(key))]
      : to;
    const isNew = (key: OrderKey) =>
      !from.includes(key) || changes.moves.branch.get(key)?.has(id) || !now.includes(key);
    const anew = all.filter((key) => to.includes(key) && isNew(key));
    place(id, all, anew);
  }

  const isDoubled = new Set(doubled);
  const isMissing = (id: ParagraphId) => branch.homes.has(id) && !homes.has(id) && !isDoubled.has(id);

  /** Reworded by the branch and removed by the main draft: it returns with what belongs to it. */
  function restore(id: ParagraphId): void {
    place(id, branch.homes.get(id)!);
    for (const each of partsOf(lookup(versions.branch.paragraphs, id)!))
      if (isMissing(each) && changes.kinds.get(each) !== ":insert") restore(each);
  }

  for (const [id, kind] of changes.kinds) {
    const now = main.homes.get(id);
    if (kind === ":move" && now && !changes.contested.has(id)) {
      if (takesPlace(changes, actions, id)) move(id, now);
    } else if (takesBranch(actions.get(id))) {
      if (kind === ":insert") place(id, branch.homes.get(id)!);
      else if (kind === ":remove") homes.delete(id);
      else if (changes.contested.has(id)) restore(id);
      for (const each of changes.returning.get(id) ?? [])
        if (!homes.has(each) && branch.homes.has(each)) restore(each);
    }
  }

  function bringBack(id: ParagraphId): void {
    const [own, theirs] = [branch.homes.get(id), main.homes.get(id)];
    if (homes.has(id)) return;
    if (theirs) homes.set(id, theirs);
    else if (own) place(id, own);
  }

  for (const id of doubled) {
    homes.delete(id);
    placed.delete(id);
  }
  for (const id of needed) bringBack(id);
  const isHeld = (keys: readonly OrderKey[] = []) =>
    keys.some((key) => homes.has(ownerOf(pathOf(key)) ?? ""));
  // A note or stash item is there as long as anything is in it. Alternates go with their paragraph, which is another
  // one in each draft where one of them has made a dual dialogue or joined two lines.
  for (const [id, keys] of homes)
    for (const path of keys.map(pathOf)) {
      const owner = ownerOf(path);
      if (!owner || homes.has(owner)) continue;
      const [own, theirs] = [branch.homes.get(id), main.homes.get(id)];
      if (path[3] === ":paragraph-order") {
        if (!main.homes.has(owner) && branch.homes.has(owner)) restore(owner);
        else bringBack(owner);
      } else if (own && isHeld(own)) place(id, own);
      else if (theirs && isHeld(theirs)) {
        homes.set(id, theirs);
        placed.delete(id);
      }
    }

  /** By a line, what one side has written behind it that goes where the other has put it. */
  const followers = new Map<ParagraphId, Order>();
  const leaders = new Map<ParagraphId, ParagraphId>();
  const follows = (id: ParagraphId | undefined, other: ParagraphId): boolean =>
    id !== undefined && (id === other || follows(leaders.get(id), other));
  const isPlaced = (id: ParagraphId) => Boolean(placed.get(id)?.length);
  for (const isOfMain of [true, false])
    for (const [above, run] of [...changes.companions[isOfMain ? "main" : "branch"]].toReversed()) {
      if (isPlaced(above) !== isOfMain || homes.get(above)?.length !== 1) continue;
      // What goes along may be what the line itself follows in the other draft.
      const isGoing = (id: ParagraphId) =>
        homes.has(id) && isPlaced(id) !== isOfMain && !leaders.has(id) && !follows(above, id);
      followers.set(above, run.filter(isGoing));
      for (const id of followers.get(above)!) leaders.set(id, above);
    }
  const withFollowers = (id: ParagraphId): Order => [id, ...(followers.get(id) ?? []).flatMap(withFollowers)];
  const reach = (id: ParagraphId) => reachIn(versions, changes, id);

  const isInBoth = (id: ParagraphId) => main.homes.has(id) && branch.homes.has(id);

  /** The order that the review shows, of which each paragraph keeps the place that was decided. */
  function* mergedIds(key: OrderKey): Generator<undefined, Order> {
    const rows = threeWayOrder(versions, changes, pathOf(key));
    yield;
    const apart = new Set(rows.flatMap(({ id, isDuplicate }) => (isDuplicate ? [id] : [])));
    const isHere = ({ id, isDuplicate }: Entry) =>
      homes.get(id)?.includes(key) &&
      (!apart.has(id) || (placed.get(id)?.includes(key) ?? false) !== (isDuplicate ?? false));
    const merged: ParagraphId[] = [];
    let waiting: Order = [];
    for (const row of rows) {
      if (leaders.has(row.id) || !isHere(row)) continue;
      const isCloser = (id: ParagraphId) =>
        isPlaced(id) ? reach(id) <= reach(row.id) : reach(id) < reach(row.id);
      const later = isInBoth(row.id) ? -1 : waiting.findIndex((id) => !isCloser(id));
      const count = later < 0 ? waiting.length : later;
      merged.push(...waiting.slice(0, count));
      waiting = waiting.slice(count);
      const [id, ...own] = withFollowers(row.id);
      merged.push(id!);
      waiting = [...own, ...waiting];
    }
    return merged.concat(waiting);
  }

  const orders: { readonly path: OrderPath; readonly ids: Order }[] = [];
  for (const key of new Set([...main.orders.keys(), ...branch.orders.keys()])) {
    yield;
    orders.push({ path: pathOf(key), ids: yield* mergedIds(key) });
  }
  yield;
  return { orders, standing: reachable(orders) };
}

function reachable(orders: Arrangement["orders"]): ReadonlySet<ParagraphId> {
  const held = new Map<ParagraphId | undefined, Order>();
  for (const { path, ids } of orders) held.set(ownerOf(path), (held.get(ownerOf(path)) ?? []).concat(ids));
  const found = new Set(held.get(undefined));
  for (const id of found) for (const child of held.get(id) ?? []) found.add(child);
  return found;
}
