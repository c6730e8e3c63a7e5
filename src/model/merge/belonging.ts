// What belongs to a line: the rest of it, then of its speech, of its scene and of its chapter. That stands right behind
// it, before whatever begins anew, and goes where it goes.
import { indexOfId, lookup } from "@model/data";
import { reachOf, SCENE_REACH } from "@model/document/element-kinds";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { BranchChanges, Moves, Versions } from "./changes";
import { homeOf, type Order, type Places, placesIn } from "./places";

const MOST = reachOf(":start-act");

/** What one side moved or removed: by each such paragraph the one above it, if that went with it. */
export type Left = ReadonlyMap<ParagraphId, ParagraphId | undefined>;

/**
 * They went together if they are neighbours now and all that stood between them has left, too, whatever came there, or
 * both gone.
 */
export function leftTogether(base: Places, now: Places, hasLeft: (id: ParagraphId) => boolean): Left {
  const neighbours = (places: Places, isMeant: (id: ParagraphId) => boolean) => {
    const found = new Map<ParagraphId, ParagraphId>();
    for (const { ids } of places.orders.values()) {
      let above: ParagraphId | undefined;
      for (const id of ids) {
        // Of two that stand in two orders, each may follow the other.
        if (!isMeant(id) || places.homes.get(id)!.length > 1) continue;
        if (above && hasLeft(id) && hasLeft(above)) found.set(id, above);
        above = id;
      }
    }
    return found;
  };
  const after = neighbours(now, (id) => base.homes.has(id));
  const gone = neighbours(base, (id) => !now.homes.has(id) || !hasLeft(id));
  /** By what moved, its place in the base. A stretch ends where something has stayed. */
  const places = new Map<ParagraphId, { readonly stretch: number; readonly at: number }>();
  let stretch = 0;
  for (const { ids } of base.orders.values()) {
    stretch++;
    for (const [at, id] of ids.entries()) {
      if (!now.homes.has(id) || base.homes.get(id)!.length > 1) continue;
      if (hasLeft(id)) places.set(id, { stretch, at });
      else stretch++;
    }
  }
  const aboveOf = (id: ParagraphId) => {
    if (!now.homes.has(id)) return gone.get(id);
    const above = after.get(id);
    const [from, to] = [places.get(above ?? ""), places.get(id)];
    return from && to && from.stretch === to.stretch && from.at < to.at ? above : undefined;
  };
  return new Map([...base.homes.keys()].filter(hasLeft).map((id) => [id, aboveOf(id)]));
}

/** The cue and the headings over a place behind `above`, as far as they left with that; the nearest first. */
function* headsOver(
  base: Document,
  left: Left,
  above: ParagraphId | undefined,
  reach: number,
): Generator<ParagraphId, void> {
  let most = reach;
  for (let id = above; id && most < MOST; id = left.get(id)) {
    const own = reachOf(lookup(base.paragraphs, id)?.kind);
    if (own <= most) continue;
    most = own;
    yield id;
  }
}

/** Tells the removed speech, scene or chapter that a removed paragraph is of. */
export function removedPassages(base: Document, left: Left): (id: ParagraphId) => Order {
  const reach = (id: ParagraphId) => reachOf(lookup(base.paragraphs, id)?.kind);
  const known = new Map<ParagraphId, Order>();
  return (id) => {
    const head = [...headsOver(base, left, id, reach(id))].at(-1) ?? id;
    const order = homeOf(placesIn(base), id)?.ids ?? [];
    const start = indexOfId(order, head);
    const isOver = (each: ParagraphId, k: number) =>
      k > start && (left.get(each) !== order[k - 1] || reach(each) >= reach(head));
    if (!known.has(head)) {
      const end = order.findIndex(isOver);
      known.set(head, order.slice(start, end < 0 ? undefined : end));
    }
    return known.get(head)!;
  };
}

/** By each paragraph that moved, all that moved with it as one: a chapter, a scene, or neighbouring lines. */
export function movedPassages({ base, branch }: Versions, left: Left, kinds: BranchChanges["kinds"]) {
  const passages = new Map<ParagraphId, ParagraphId[]>();
  const reach = (id: ParagraphId) => reachOf(lookup(branch.paragraphs, id)?.kind);
  /** Without its new heading, a moved line would be one of another scene. */
  function newHeading(id: ParagraphId): ParagraphId | undefined {
    const order = homeOf(placesIn(branch), id)?.ids ?? [];
    let at = indexOfId(order, id) - 1;
    while (at >= 0 && kinds.get(order[at]!) === ":insert" && reach(order[at]!) < SCENE_REACH) at--;
    return kinds.get(order[at] ?? "") === ":insert" ? order[at] : undefined;
  }
  for (const [id, above] of left) {
    if (kinds.get(id) !== ":move") continue;
    const host = reach(id) >= SCENE_REACH ? headsOver(base, left, above, reach(id)).next().value : above;
    const heading = host || reach(id) >= SCENE_REACH ? undefined : newHeading(id);
    const passage = passages.get(host ?? heading ?? "") ?? (heading ? [heading] : []);
    passage.push(id);
    for (const each of heading ? [heading, id] : [id]) passages.set(each, passage);
  }
  return passages;
}

type Side = {
  /** What stands elsewhere in the other draft, or not at all. */
  readonly apart: Left;
  /** What this side moved itself. */
  readonly moves: Moves;
  /** What this side cut off a line. */
  readonly restOf: (id: ParagraphId) => Order;
};

/**
 * What one side has written behind such lines and belongs to them, by the line, and what it cut off any line, with all
 * that stands between.
 */
export function writtenBehind(
  { base, ...versions }: Versions,
  side: "main" | "branch",
  { apart, moves, restOf }: Side,
): { readonly companions: ReadonlyMap<ParagraphId, Order>; readonly rests: Order } {
  const own = versions[side];
  const [here, there] = [placesIn(own), placesIn(versions[side === "main" ? "branch" : "main"])];
  const old = placesIn(base).homes;
  const reach = (id: ParagraphId) =>
    reachOf((lookup(own.paragraphs, id) ?? lookup(base.paragraphs, id))?.kind);

  const strayed = new Set([...moves.values()].flatMap((ids) => [...ids]));
  /** Whether a line that is below `above` here went with it, whatever this side took out between them. */
  function isWith(above: ParagraphId, id: ParagraphId | undefined): boolean {
    let before = apart.get(id ?? "");
    while (before && before !== above && (!here.homes.has(before) || strayed.has(before)))
      before = apart.get(before);
    return before === above;
  }

  /** Whether one that is new behind `above` is of the same passage. The order goes on at `end`. */
  function belongs(above: ParagraphId, id: ParagraphId, ids: Order, end: number): boolean {
    const isInside = isWith(above, ids[end]);
    if (isInside && there.homes.has(above)) return true;
    if (headsOver(base, apart, above, reach(id)).next().done) return false;
    let next = end;
    while (!isInside && next < ids.length && (apart.has(ids[next]!) || !old.has(ids[next]!))) next++;
    return isInside || next === ids.length || reach(ids[next]!) > reach(id);
  }

  const companions = new Map<ParagraphId, Order>();
  const rests: ParagraphId[] = [];
  for (const [key, { path, ids }] of here.orders) {
    if (path.at(-1) !== ":paragraph-order") continue;
    const cameHere = (id: ParagraphId) => moves.get(key)?.has(id) || !old.get(id)!.includes(key);
    // What the other side took out of a passage that it moved may stay after all.
    const isNew = (id: ParagraphId, above: ParagraphId) =>
      !old.has(id) ||
      (there.homes.has(above) &&
        (!there.homes.has(id) || ((cameHere(id) || apart.has(id)) && !isWith(above, id))));
    for (const [k, above] of ids.entries()) {
      const next = ids[k + 1];
      if (!old.has(above) || !next || !isNew(next, above)) continue;
      const halves = restOf(above);
      if (halves.length === 0 && !apart.has(above)) continue;
      let end = k + 2;
      while (end < ids.length && isNew(ids[end]!, above)) end++;
      const run = ids.slice(k + 1, end);
      let count = run.findLastIndex((id) => halves.includes(id)) + 1;
      rests.push(...run.slice(0, count));
      if (!apart.has(above)) continue;
      while (count < run.length && belongs(above, run[count]!, ids, end)) count++;
      if (count > 0) companions.set(above, run.slice(0, count));
    }
  }
  return { companions, rests };
}
