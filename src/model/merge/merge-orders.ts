// Which paragraphs a merge leaves, and where.
import { lookup } from "@model/data";
import { headingLevel } from "@model/document/element-kinds";
import type { OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { BranchChanges, Versions } from "./changes";
import { type MergeAction, takesBranch, takesPlace } from "./decisions";
import { splitOff } from "./main-seams";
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
    }
  }

  function bringBack(id: ParagraphId): void {
    const [own, theirs] = [branch.homes.get(id), main.homes.get(id)];
    if (homes.has(id)) return;
    if (theirs) homes.set(id, theirs);
    else if (own) place(id, own);
  }

  for (const id of doubled) homes.delete(id);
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

  /** From 1 for the highest; 0 for what is no heading. */
  function levelOf(id: ParagraphId): number {
    const kind = lookup(versions.main.paragraphs, id)?.kind;
    return kind === ":scene" ? 1 : headingLevel(kind);
  }

  /** Whether a paragraph that is new behind a moved one, and before `next`, belongs to the same passage. */
  function goesOn(above: ParagraphId, id: ParagraphId, next: ParagraphId | undefined): boolean {
    if (next && changes.movedBehind.get(next) === above) return true;
    const level = levelOf(id) || Number.POSITIVE_INFINITY;
    for (let each: ParagraphId | undefined = above; each; each = changes.movedBehind.get(each))
      if (levelOf(each) > 0 && levelOf(each) < level) return true;
    return splitOff(versions, above).includes(id);
  }

  /** What the main draft has written in a passage goes along with that, by the paragraph that it stands behind. */
  function companions(
    key: OrderKey,
    isPlaced: (id: ParagraphId) => boolean,
  ): ReadonlyMap<ParagraphId, Order> {
    const order = idsAt(main, key);
    const inBase = new Set(idsAt(base, key));
    const found = new Map<ParagraphId, ParagraphId[]>();
    let above: ParagraphId | undefined;
    /** Where the base goes on. */
    let end = 0;
    for (const [k, id] of order.entries()) {
      if (inBase.has(id)) {
        above = changes.kinds.get(id) === ":move" && isPlaced(id) ? id : undefined;
        continue;
      }
      if (!above || isPlaced(id) || !homes.get(id)?.includes(key)) continue;
      while (end <= k || (end < order.length && !inBase.has(order[end]!))) end++;
      const next = order[end];
      const group = found.get(above);
      if (!goesOn(above, id, next)) {
        if (levelOf(id) > 0) above = undefined;
      } else if (group) group.push(id);
      else found.set(above, [id]);
    }
    return found;
  }

  function* mergedIds(key: OrderKey): Generator<undefined, Order> {
    const isPlaced = (id: ParagraphId) => Boolean(placed.get(id)?.includes(key));
    const travelling = companions(key, isPlaced);
    yield;
    const leaving = new Set([...travelling.values()].flat());
    const staying = idsAt(main, key).filter(
      (id) => homes.get(id)?.includes(key) && !isPlaced(id) && !leaving.has(id),
    );
    const [stays, inBranch] = [new Set(staying), new Set(idsAt(branch, key))];
    const inBase = new Map(idsAt(base, key).map((id, at) => [id, at]));
    const after = new Map<ParagraphId | null, ParagraphId[]>([[null, []]]);
    let run = after.get(null)!;
    // One whose move was discarded no longer stands beside its neighbours of the branch, but for what is new there.
    let beside: ParagraphId[] | undefined;
    for (const id of idsAt(branch, key)) {
      if (isPlaced(id)) {
        if (changes.kinds.get(id) !== ":insert") beside = undefined;
        (beside ?? run).push(id, ...(travelling.get(id) ?? []));
      } else if (stays.has(id)) {
        const own: ParagraphId[] = [];
        after.set(id, own);
        const hasMoved = changes.moves.get(key)?.has(id);
        beside = hasMoved ? own : undefined;
        if (!hasMoved) run = own;
      }
    }
    yield;
    const start = versions["partial?"] ? staying.findIndex((id) => inBase.has(id) || inBranch.has(id)) : 0;
    const from = start < 0 ? staying.length : start;
    const merged = staying.slice(0, from);
    let waiting: Order = after.get(null)!;
    for (const id of staying.slice(from)) {
      // What the branch took away stays before what it wrote there, as the comparison shows it, but not before a
      // returning line that it was behind.
      const isTakenAway = inBase.has(id) && !inBranch.has(id);
      const wasAbove = (other: ParagraphId) =>
        changes.kinds.get(other) !== ":move" && inBase.get(other)! < inBase.get(id)!;
      const first = isTakenAway ? waiting.findLastIndex(wasAbove) + 1 : waiting.length;
      for (const next of waiting.slice(0, first)) merged.push(next);
      waiting = isTakenAway ? waiting.slice(first) : (after.get(id) ?? []);
      merged.push(id);
    }
    return merged.concat(waiting);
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

function reachable(orders: Arrangement["orders"]): ReadonlySet<ParagraphId> {
  const held = new Map<ParagraphId | undefined, Order>();
  for (const { path, ids } of orders) held.set(ownerOf(path), (held.get(ownerOf(path)) ?? []).concat(ids));
  const found = new Set(held.get(undefined));
  for (const id of found) for (const child of held.get(id) ?? []) found.add(child);
  return found;
}
