import { equal } from "@model/data";
import type { HoldsDocument } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { boardPath, inboxOrder, sheetById, stripById } from "../document";
import { locationKey, needsOf, resourceIndexOf } from "../resources";
import { dayRank } from "../values";
import { moveOps, type Ops } from "./basics";

type Ids = readonly ParagraphId[];
type SortKey = readonly (number | undefined)[];

/** For each strip the lowest number among the sets of its location, then the number of its own set. */
export function stripSetSortKeys(state: HoldsDocument, stripIds: Ids): ReadonlyMap<ParagraphId, SortKey> {
  const index = resourceIndexOf(state);
  const sets = new Map(stripIds.map((id) => [id, needsOf(state, id, index).set]));
  const lowest = new Map<string, number>();
  for (const set of new Set(sets.values())) {
    const number = set?.["int-id"];
    if (set && typeof number === "number")
      lowest.set(locationKey(set), Math.min(number, lowest.get(locationKey(set)) ?? number));
  }
  return new Map(
    Array.from(sets, ([id, set]) => [
      id,
      [set && lowest.get(locationKey(set)), set?.["int-id"] ?? undefined],
    ]),
  );
}

/** What is missing comes first. */
function compareSortKeys(a: SortKey, b: SortKey): number {
  const at = a.findIndex((value, k) => value !== b[k]);
  return at < 0 ? 0 : (a[at] ?? Number.NEGATIVE_INFINITY) < (b[at] ?? Number.NEGATIVE_INFINITY) ? -1 : 1;
}

const placeRanks: { readonly [kind: string]: number } = { int: 0, ext: 2 };

/** By location and set, inside before outside, day before night, short before long, the larger cast first. */
function autoSortedStrips(state: HoldsDocument, stripIds: Ids): Ids {
  const index = resourceIndexOf(state);
  const setKeys = stripSetSortKeys(state, stripIds);
  const keyOf = (id: ParagraphId): SortKey => {
    const strip = stripById(state, id);
    const parts = sheetById(state, strip?.["sheet-id"])?.["scene-parts"];
    const cast = needsOf(state, id, index).resources.filter((each) => each["tag-kind"] === ":tag/cast");
    return [
      ...setKeys.get(id)!,
      placeRanks[parts?.["scene/ie-kind"] ?? ""] ?? 1,
      dayRank(parts?.["scene/time-of-day"]),
      strip?.["shoot-duration"] || undefined,
      -cast.length,
    ];
  };
  const keys = new Map(stripIds.map((id) => [id, keyOf(id)]));
  return stripIds.toSorted((a, b) => compareSortKeys(keys.get(a)!, keys.get(b)!));
}

/** Brings the inbox into this order; nothing when it has it. */
export function reorderInboxOps(state: HoldsDocument, boardId: ParagraphId, sorted: Ids): Ops {
  const path = boardPath(boardId, ":inbox-order");
  return equal(sorted, inboxOrder(state, boardId)) ? [] : moveOps(sorted, path, path, null);
}

export const sortInboxOps = (state: HoldsDocument, boardId: ParagraphId): Ops =>
  reorderInboxOps(state, boardId, autoSortedStrips(state, inboxOrder(state, boardId)));
