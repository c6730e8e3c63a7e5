// Which paragraphs a merge leaves, and where.
import { lookup } from "@model/data";
import type { OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { reachOf } from "./belonging";
import type { BranchChanges, Versions } from "./changes";
import { type MergeAction, takesBranch, takesPlace } from "./decisions";
import { dualReplacements } from "./duals";
import { splitOff, standingFor } from "./main-seams";
import { idsAt, type Order, type OrderKey, ownerOf, partsOf, placesIn } from "./places";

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
      !from.includes(key) || changes.moves.get(key)?.has(id) || !now.includes(key);
    const anew = all.filter((key) => to.includes(key) && isNew(key));
    place(id, all, anew);
  }

  /** Reworded by the branch and removed by the main draft: it returns with what belongs to it. */
  function restore(id: ParagraphId): void {
    place(id, branch.homes.get(id)!);
    for (const each of partsOf(lookup(versions.branch.paragraphs, id)!))
      if (branch.homes.has(each) && !homes.has(each) && changes.kinds.get(each) !== ":insert") restore(each);
  }

  for (const [id, kind] of changes.kinds) {
    const now = main.homes.get(id);
    if (kind === ":move" && now && !changes.contested.has(id)) {
      if (takesPlace(changes, actions, id)) move(id, now);
    } else if (takesBranch(actions.get(id))) {
      if (kind === ":insert") place(id, branch.homes.get(id)!);
      else if (kind === ":remove") homes.delete(id);
      else if (changes.contested.has(id)) restore(id);
      for (const head of changes.heads.get(id) ?? [])
        if (!homes.has(head) && branch.homes.has(head)) restore(head);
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
      if (path[3] === ":paragraph-order") bringBack(owner);
      else if (own && isHeld(own)) place(id, own);
      else if (theirs && isHeld(theirs)) {
        homes.set(id, theirs);
        placed.delete(id);
      }
    }

  /** By a line, what one side has written behind it that goes where the other has put it. */
  const followers = new Map<ParagraphId | null, Order>();
  const following = new Set<ParagraphId>();
  /** What holds old words, and what stands between them, begins nothing. */
  const rests = new Set(dualReplacements(versions.base, versions.main).flatMap(({ fresh }) => fresh));
  for (const id of changes.groups.keys()) if (changes.kinds.get(id) === ":insert") rests.add(id);
  const isPlaced = (id: ParagraphId) => Boolean(placed.get(id)?.length);
  for (const isOfMain of [true, false])
    for (const [above, run] of changes.companions[isOfMain ? "main" : "branch"]) {
      const going = run.filter((id) => homes.has(id) && isPlaced(id) !== isOfMain && !following.has(id));
      // What follows another one itself may be what that follows in the other draft.
      if (isPlaced(above) !== isOfMain || following.has(above) || !homes.has(above) || going.length === 0)
        continue;
      followers.set(above, going);
      const halves = splitOff(versions, above);
      for (const id of going.slice(0, going.findLastIndex((each) => halves.includes(each)) + 1))
        rests.add(id);
      for (const id of going) {
        homes.set(id, homes.get(above)!);
        following.add(id);
      }
    }

  const reach = (id: ParagraphId) =>
    rests.has(id)
      ? 0
      : reachOf(lookup(versions.main.paragraphs, id) ?? lookup(versions.branch.paragraphs, id));

  /** How many of those that wait belong more closely to the line above than this one. */
  function closer(waiting: Order, id: ParagraphId, winsTies: (next: ParagraphId) => boolean): number {
    const isLater = (next: ParagraphId) =>
      winsTies(next) ? reach(next) > reach(id) : reach(next) >= reach(id);
    const end = waiting.findIndex(isLater);
    return end < 0 ? waiting.length : end;
  }

  function* mergedIds(key: OrderKey): Generator<undefined, Order> {
    const isHere = (id: ParagraphId) => Boolean(placed.get(id)?.includes(key));
    const staying = idsAt(main, key).filter(
      (id) => homes.get(id)?.includes(key) && !isHere(id) && !following.has(id),
    );
    const [stays, inBranch] = [new Set(staying), new Set(idsAt(branch, key))];
    const inBase = new Map(idsAt(base, key).map((id, at) => [id, at]));
    const after = new Map<ParagraphId | null, ParagraphId[]>([[null, []]]);
    let run = after.get(null)!;
    // One whose move was discarded no longer stands beside its neighbours of the branch, but for what is new there.
    let beside: ParagraphId[] | undefined;
    for (const id of idsAt(branch, key)) {
      if (following.has(id)) continue;
      const here = isHere(id) ? [] : [id, ...standingFor(versions, id)].filter((each) => stays.has(each));
      if (isHere(id)) {
        const kind = changes.kinds.get(id);
        if (kind !== ":insert" && !(kind === ":move" && !takesPlace(changes, actions, id)))
          beside = undefined;
        (beside ?? run).push(id);
      } else if (changes.leftInMain.has(id)) {
        if (stays.has(id)) after.set(id, []);
      } else if (here.length > 0) {
        const own = after.get(here.at(-1)!) ?? [];
        for (const each of here) after.set(each, each === here.at(-1) ? own : []);
        const hasMoved = changes.moves.get(key)?.has(id);
        beside = hasMoved ? own : undefined;
        if (!hasMoved) run = own;
      }
    }
    yield;
    const start = versions["partial?"] ? staying.findIndex((id) => inBase.has(id) || inBranch.has(id)) : 0;
    const from = start < 0 ? staying.length : start;
    const isShared = (id: ParagraphId) =>
      after.has(id) && !changes.leftInMain.has(id) && !changes.moves.get(key)?.has(id);
    const merged = woven(staying.slice(from), after, (waiting, id) => {
      if (!inBase.has(id) || inBranch.has(id))
        return isShared(id) ? waiting.length : closer(waiting, id, isPlaced);
      // What the branch took away stays before what it wrote there, as the comparison shows it, but not before a
      // returning line that it was behind.
      const wasAbove = (other: ParagraphId) =>
        changes.kinds.get(other) !== ":move" && inBase.get(other)! < inBase.get(id)!;
      return Math.max(
        waiting.findLastIndex(wasAbove) + 1,
        closer(waiting, id, () => false),
      );
    });
    yield;
    return woven([...staying.slice(0, from), ...merged], followers, (waiting, id) =>
      base.homes.has(id) ? waiting.length : closer(waiting, id, isPlaced),
    );
  }

  const exists = (id: ParagraphId) =>
    lookup(versions.main.paragraphs, id) ?? lookup(versions.branch.paragraphs, id);
  const orders: { readonly path: OrderPath; readonly ids: Order }[] = [];
  for (const key of new Set([...main.orders.keys(), ...branch.orders.keys()])) {
    yield;
    orders.push({ path: pathOf(key), ids: (yield* mergedIds(key)).filter(exists) });
  }
  yield;
  return { orders, standing: reachable(orders) };
}

/** The order with what waits behind some of its members, of which `first` tells how many stand before the next one. */
function woven(
  order: Order,
  behind: ReadonlyMap<ParagraphId | null, Order>,
  first: (waiting: Order, id: ParagraphId) => number,
): Order {
  const merged: ParagraphId[] = [];
  const all = (id: ParagraphId | null): Order =>
    (behind.get(id) ?? []).flatMap((each) => (behind.has(each) ? [each, ...all(each)] : [each]));
  let waiting = all(null);
  for (const id of order) {
    const count = waiting.length > 0 ? first(waiting, id) : 0;
    for (const next of waiting.slice(0, count)) merged.push(next);
    merged.push(id);
    waiting = [...all(id), ...waiting.slice(count)];
  }
  return merged.concat(waiting);
}

function reachable(orders: Arrangement["orders"]): ReadonlySet<ParagraphId> {
  const held = new Map<ParagraphId | undefined, Order>();
  for (const { path, ids } of orders) held.set(ownerOf(path), (held.get(ownerOf(path)) ?? []).concat(ids));
  const found = new Set(held.get(undefined));
  for (const id of found) for (const child of held.get(id) ?? []) found.add(child);
  return found;
}
