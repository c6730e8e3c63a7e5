import { reachOf, SCENE_REACH } from "@model/document/element-kinds";
import { mainOrder, type Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { opOrderPath } from "../applying/document-operations";
import type { TransformOptions } from "../text/transform-text";
import type { DocumentOperation } from "../types";
import {
  haveCommon,
  KnownOrders,
  lastAmong,
  type Place,
  type Rearrangement,
  runsOf,
  samePath,
  without,
} from "./known-orders";
import { keptTogether, withoutOrigin } from "./origins";

type Kind = ":insert-paragraphs-after" | ":remove-paragraphs-after" | ":paragraphs/move";
type Insertion = Extract<DocumentOperation, readonly [":insert-paragraphs-after", unknown]>;
export type ArrangingOperation = Extract<DocumentOperation, readonly [Kind, unknown]>;
type Move = Required<Rearrangement>;

export const isArranging = (operation: DocumentOperation): operation is ArrangingOperation =>
  operation[0] === ":insert-paragraphs-after" ||
  operation[0] === ":remove-paragraphs-after" ||
  operation[0] === ":paragraphs/move";

export function rearrangementOf([kind, params]: ArrangingOperation): Rearrangement {
  if (kind === ":paragraphs/move") {
    return {
      ids: params["paragraph-ids"],
      from: {
        path: params["from-path"]?.length ? params["from-path"] : mainOrder,
        after: params["from-id"] ?? null,
      },
      to: { path: params["to-path"]?.length ? params["to-path"] : mainOrder, after: params["to-id"] ?? null },
    };
  }
  const ids = params.paragraphs.map(({ id }) => id);
  const { "after-paragraph-id": after = null, "gone-above": gone, "gone-below": below } = params;
  const place = { path: opOrderPath(params), after, gone, below };
  return kind === ":insert-paragraphs-after" ? { ids, to: place } : { ids, from: place };
}

const isMove = <Some extends Rearrangement>(change: Some): change is Some & Move =>
  Boolean(change.from && change.to);

export const samePlace = (a: Place, b: Place): boolean => a.after === b.after && samePath(a.path, b.path);

/**
 * A schedule's days and banners never follow a strip off the board, whether they are new or on the move. Nor does a scene
 * follow the one above it out of the text, as into the stash.
 */
function isBoundToOrder([kind, params]: ArrangingOperation): boolean {
  if (kind === ":paragraphs/move") return params["to-path"]?.at(-1) === ":board-order";
  const isInText = samePath(opOrderPath(params), mainOrder);
  return params.paragraphs.some(
    ({ kind }) =>
      kind === ":schedule/day" || kind === ":schedule/banner" || (isInText && reachOf(kind) >= SCENE_REACH),
  );
}

type Change = Rearrangement & {
  readonly isBound: boolean;
  /** Of what is put at one place, new text comes first, then what has to stay there, then what is undone. */
  readonly rank: number;
  /** It goes along with the paragraph above it, also when that ends a block. */
  readonly follows: boolean;
};

const changeOf = (operation: ArrangingOperation, undoes: boolean, stays = false): Change => ({
  ...rearrangementOf(operation),
  isBound: stays || isBoundToOrder(operation),
  rank: undoes || operation[1]["undo?"] ? 2 : operation[1]["revived?"] || "goes-on?" in operation[1] ? 1 : 0,
  follows: operation[0] === ":paragraphs/move" && Boolean(operation[1]["follows?"]),
});

/** How the paragraphs stand once both operations have taken place, `a` first. */
function arrangementAfter(before: KnownOrders, a: Change, b: Change, undoes: boolean): KnownOrders {
  const orders = before.after(a);
  if (isMove(b)) {
    const staysBehind = a.isBound && !samePath(b.from.path, b.to.path);
    if (isMove(a)) return moveAfterMove(orders, a, b, staysBehind);
    return a.to ? moveAfterInsertion(orders, a.ids, a.to, b, staysBehind) : moveAfterRemoval(orders, a, b);
  }
  if (!b.to) return orders.without(b.ids);
  const ids = b.ids.filter((id) => !orders.pathOf(id));
  if (ids.length < b.ids.length && !a.from) {
    if (samePlace(a.to!, b.to)) return filledIn(orders, b.ids, ids, b.to);
    // Who takes back a removal knows where all of it stood, and not who has some of it back for somebody's sake.
    const others = without(a.ids, b.ids);
    if (others.length < a.ids.length && (undoes || (a.rank === 1 && b.rank === 2)))
      return arrangementAfter(before, { ...a, ids: others }, b, undoes);
  }
  const { path, after, gone } = b.to;
  const back = gone && orders.lastOf(path, gone);
  if (back) return orders.withAfter({ path, after: back }, ids);
  if (!a.from && samePlace(a.to!, b.to)) return besideEachOther(orders, a, { ...b, ids });
  if (orders.has(path, after)) return orders.withAfter(b.to, ids);
  // The new paragraphs follow the one they were put after, or stay where it was removed.
  const newPath = b.isBound ? undefined : orders.pathOf(after!);
  return newPath
    ? orders.withAfter({ path: newPath, after }, ids)
    : orders.withAfter({ path, after: before.before(path, after!, (id) => orders.has(path, id)) }, ids);
}

/** Part of a block is back at the place already. The missing ids go behind their neighbours in the block. */
function filledIn(
  orders: KnownOrders,
  block: readonly ParagraphId[],
  missing: readonly ParagraphId[],
  { path, after }: Place,
): KnownOrders {
  const isMissing = new Set(missing);
  return runsOf(block, (id) => isMissing.has(id)).reduce(
    (filled, run) => filled.withAfter({ path, after: block[block.indexOf(run[0]!) - 1] ?? after }, run),
    orders,
  );
}

/**
 * Both are put after one paragraph. They stand as what was removed between that and them did. Otherwise the later one
 * comes first, unless it only comes back: others wrote on right behind what was left.
 */
function besideEachOther(orders: KnownOrders, a: Change, b: Change): KnownOrders {
  const [goneAboveA, gone] = [a.to!.gone ?? [], b.to!.gone ?? []];
  const behind = (after: ParagraphId | undefined) => ({ path: a.to!.path, after: after ?? null });
  const first = lastAmong(b.ids, goneAboveA) + 1;
  if (first > 0)
    return orders.withAfter(behind(a.ids.at(-1)), b.ids.slice(first)).withAfter(b.to!, b.ids.slice(0, first));
  const [nearestToA, nearest] = [goneAboveA.at(-1), gone.at(-1)];
  const isAbove = ({ below }: Place, ids: readonly ParagraphId[]) => lastAmong(ids, below) >= 0;
  const isBelow =
    isAbove(a.to!, [...b.ids, ...gone]) ||
    (!isAbove(b.to!, [...a.ids, ...goneAboveA]) &&
      (a.rank === b.rank
        ? nearest && !goneAboveA.includes(nearest) && (!nearestToA || gone.includes(nearestToA))
        : a.rank < b.rank));
  return orders.withAfter(isBelow ? behind(a.ids.at(-1)) : b.to!, b.ids);
}

/** What has gone between the new place's paragraph and the place, after the other operation. */
function goneAbove(
  { path, after: above, gone = [] }: Place,
  other: Rearrangement,
  after: ParagraphId | null,
): readonly ParagraphId[] {
  const isAway = !other.to || !samePath(path, other.to.path);
  const removed = other.from && isAway && samePath(path, other.from.path) ? other : undefined;
  const at = above ? (removed?.ids.indexOf(above) ?? -1) : -1;
  const order = [...(at < 0 ? [] : [removed!.from!.after, ...removed!.ids.slice(0, at)]), above, ...gone];
  const known = order.indexOf(after);
  // It follows the other one's paragraphs, which stand below some of what has gone themselves.
  if (known < 0) return without(gone, other.to?.gone);
  // Safe: only the first can be the front.
  return order.slice(known + 1) as ParagraphId[];
}

/** What comes back tells those who bring back more what was removed below it. */
function tellingBelow(
  operations: readonly DocumentOperation[],
  own: Change,
  { ids, from, to }: Change,
): readonly DocumentOperation[] {
  if (own.from || own.rank < 2 || !from || to || !samePath(own.to!.path, from.path)) return operations;
  const { after, below = [] } = own.to!;
  const place = [from.after, ...ids].indexOf(after);
  const more = place < 0 ? [] : without(ids.slice(place), below);
  const last = operations.at(-1);
  if (more.length === 0 || last?.[0] !== ":insert-paragraphs-after") return operations;
  return operations.with(-1, [last[0], { ...last[1], "gone-below": [...below, ...more] }]);
}

/** Moves the ids; a target among them leaves everything where it is. */
const moveTo = (orders: KnownOrders, ids: readonly ParagraphId[], to: Place): KnownOrders =>
  to.after !== null && ids.includes(to.after) ? orders : orders.without(ids).withAfter(to, ids);

const insertedAfter = (ids: readonly ParagraphId[], after: ParagraphId, more: readonly ParagraphId[]) =>
  ids.flatMap((id) => (id === after ? [id, ...more] : [id]));

function moveAfterInsertion(
  orders: KnownOrders,
  inserted: readonly ParagraphId[],
  at: Place,
  { ids, from, to }: Move,
  staysBehind: boolean,
): KnownOrders {
  if (samePlace(at, to)) {
    const first = lastAmong(ids, at.gone) + 1;
    const after = without(inserted, ids).at(-1) ?? to.after;
    const below = moveTo(orders, ids.slice(first), { path: to.path, after });
    return moveTo(below, ids.slice(0, first), to);
  }
  // What was put inside the moved block travels with it.
  const isInside = !staysBehind && at.after !== null && samePath(at.path, from.path);
  return moveTo(orders, isInside ? insertedAfter(ids, at.after!, inserted) : ids, to);
}

function moveAfterRemoval(orders: KnownOrders, removal: Rearrangement, { ids, from, to }: Move): KnownOrders {
  const removed = new Set(removal.ids);
  const isGone = ({ path, after }: Place) =>
    after !== null && removed.has(after) && samePath(path, removal.from!.path);
  const left = ids.filter((id) => !removed.has(id));
  if (left.length === 0 || (isGone(to) && (left.length < ids.length || isGone(from)))) return orders;
  return moveTo(orders, left, isGone(to) ? removal.from! : to);
}

/** Two moves: what only one side moved goes where it wanted; of what both moved, the larger or later block wins. */
function moveAfterMove(
  orders: KnownOrders,
  a: Move & Change,
  b: Move & Change,
  staysBehind: boolean,
): KnownOrders {
  const [movedByA, movedByB] = [new Set(a.ids), new Set(b.ids)];
  const sharedCount = a.ids.filter((id) => movedByB.has(id)).length;
  const isSameSet = sharedCount === a.ids.length && sharedCount === b.ids.length;
  if (isSameSet && samePlace(a.to, b.to) && samePlace(a.from, b.from)) return orders;

  const target = b.to.after;
  const isTargetMoved = target !== null && movedByA.has(target) && samePath(a.from.path, b.to.path);
  const isTargetNear = samePath(a.to.path, b.to.path) && (b.follows || target !== a.ids.at(-1));
  // A place after a block that has gone is the place where the block stood.
  const to = isTargetMoved && !isTargetNear ? a.from : b.to;

  const into = a.to.after;
  if (
    !staysBehind &&
    into !== null &&
    movedByB.has(into) &&
    (a.follows || into !== b.ids.at(-1)) &&
    samePath(a.to.path, b.from.path)
  ) {
    const own = b.ids.filter((id) => !movedByA.has(id));
    return moveTo(orders, insertedAfter(own, into, a.ids), isTargetMoved ? a.from : b.to);
  }
  if (sharedCount === 0) return moveTo(orders, b.ids, to);
  if (samePlace(a.to, b.to)) {
    let [arranged, after] = [orders, target];
    for (const id of b.ids) {
      if (!movedByA.has(id)) arranged = moveTo(arranged, [id], { path: b.to.path, after });
      after = id;
    }
    return arranged;
  }
  if (isSameSet || (isTargetMoved && isTargetNear)) return moveTo(orders, b.ids, to);

  const [first] = a.ids;
  if (!movedByB.has(first!) || (first === b.ids[0] && a.ids.length > b.ids.length)) {
    const start = b.ids.findIndex((id) => !movedByA.has(id));
    return start < 0 ? orders : moveTo(orders, b.ids.slice(start), to);
  }
  const end = a.ids.findIndex((id) => !movedByB.has(id));
  const shared = end < 0 ? a.ids : a.ids.slice(0, end);
  const returned = moveTo(orders, shared, a.from);
  return isTargetMoved ? returned : moveTo(returned, b.ids, to);
}

/** The operations that take the steps, as close to the original one as can be. */
export function operationsFor(
  steps: readonly Rearrangement[],
  original: ArrangingOperation,
  paragraphs: ReadonlyMap<ParagraphId, Paragraph>,
  other?: Rearrangement,
): readonly DocumentOperation[] {
  const [kind, params] = original;
  const own = rearrangementOf(original);
  return steps.map(({ ids, from, to }): DocumentOperation => {
    const isSame =
      ids.length === own.ids.length &&
      ids.every((id, k) => id === own.ids[k]) &&
      (from ? own.from !== undefined && samePlace(from, own.from) : !own.from) &&
      (to ? own.to !== undefined && samePlace(to, own.to) : !own.to);
    if (isSame) return original;
    if (from && to) {
      return [
        ":paragraphs/move",
        {
          ...(kind === ":paragraphs/move" ? params : {}),
          "paragraph-ids": ids,
          "from-path": from.path,
          "from-id": from.after,
          "to-path": to.path,
          "to-id": to.after,
        },
      ];
    }
    const place = (from ?? to)!;
    const { "gone-above": _, ...arranged }: Insertion[1] = {
      ...(kind === ":paragraphs/move" ? {} : params),
      paragraphs: ids.map((id) => paragraphs.get(id)!),
      path: place.path,
      "after-paragraph-id": place.after,
    };
    const gone = other && !isMove(own) ? goneAbove((own.from ?? own.to)!, other, place.after) : [];
    const placed = gone.length > 0 ? { ...arranged, "gone-above": gone } : arranged;
    if (!from) return [":insert-paragraphs-after", placed];
    const elsewhere = steps.flatMap((step) => (step.ids === ids ? [] : step.ids));
    return withoutOrigin([":remove-paragraphs-after", placed], elsewhere);
  });
}

export type TransformedPair = readonly [
  base: readonly DocumentOperation[],
  operation: readonly DocumentOperation[],
];

const isNewText = (operation: ArrangingOperation): operation is Insertion =>
  operation[0] === ":insert-paragraphs-after" &&
  !(["undo?", "revived?", "goes-on?", "gone-above", "gone-below"] as const).some(
    (name) => operation[1][name],
  );

/** Both write on behind one paragraph: the later one comes first. So it goes for each line of a long text. */
function writtenBeside(a: ArrangingOperation, b: ArrangingOperation): TransformedPair | undefined {
  if (!isNewText(a) || !isNewText(b)) return undefined;
  const [kind, params] = a;
  const { paragraphs, "after-paragraph-id": after } = b[1];
  const last = paragraphs.at(-1);
  const isOnePlace = (after ?? null) === (params["after-paragraph-id"] ?? null);
  if (!last || !isOnePlace || !samePath(opOrderPath(params), opOrderPath(b[1]))) return undefined;
  if (params.paragraphs.length === 0 || haveCommon(params.paragraphs, paragraphs)) return undefined;
  return [[[kind, { ...params, path: opOrderPath(params), "after-paragraph-id": last.id }]], [b]];
}

/**
 * Two operations that add, remove or move paragraphs, each as it applies after the other; `a` came first. When `b`
 * undoes a step, what `a` has moved since stays there.
 */
export function transformArrangements(
  a: ArrangingOperation,
  b: ArrangingOperation,
  { "undoes?": undoes = false, "stays?": stays = false }: TransformOptions = {},
): TransformedPair {
  const beside = undoes ? undefined : writtenBeside(a, b);
  if (beside) return beside;
  const [changeA, changeB] = [changeOf(a, false), changeOf(b, undoes, stays)];
  if (areApart(changeA, changeB)) return [[a], [b]];
  const before = KnownOrders.before(changeA, changeB);
  // What its writer has only brought back goes along.
  const isSpared = (id: ParagraphId) =>
    undoes && isMove(changeA) && isMove(changeB) && !a[1]["revived?"] && changeA.ids.includes(id);
  const left = { ...changeB, ids: changeB.ids.filter((id) => !isSpared(id)) };
  const goal = left.ids.length > 0 ? arrangementAfter(before, changeA, left, undoes) : before.after(changeA);
  const paragraphs = new Map(
    [b, a].flatMap(([kind, params]) =>
      kind === ":paragraphs/move"
        ? []
        : params.paragraphs.map((paragraph) => [paragraph.id, paragraph] as const),
    ),
  );
  const stepsOfA = operationsFor(
    before.after(changeB).stepsTo(goal, new Set(changeA.ids)),
    a,
    paragraphs,
    changeB,
  );
  const stepsOfB = operationsFor(
    before.after(changeA).stepsTo(goal, new Set(changeB.ids)),
    b,
    paragraphs,
    changeA,
  );
  return [
    a[0] === ":remove-paragraphs-after" && !undoes
      ? keptTogether(a, stepsOfA)
      : tellingBelow(stepsOfA, changeA, changeB),
    tellingBelow(stepsOfB, changeB, changeA),
  ];
}

/** Most edits of co-writers happen in different places and need no look at the orders. */
function areApart(a: Rearrangement, b: Rearrangement): boolean {
  const touched = (change: Rearrangement): readonly string[] => [
    ...change.ids,
    ...[change.from, change.to].flatMap((place) => (place ? [place.after ?? place.path.join("\0")] : [])),
  ];
  const touchedByA = new Set(touched(a));
  return !touched(b).some((id) => touchedByA.has(id));
}
