import { isHidden } from "@client/core/state/page-mask";
import type { State } from "@client/core/state/state";
import { writersPlaces } from "@client/editing/focus/back-to-text";
import { dict, keys, keywordOf, lookup, values } from "@model/data";
import { paragraphById } from "@model/document/paragraph";
import { allRichTextKeys } from "@model/document/paragraph-parts";
import { isUnsearched } from "@model/merge/shown-part";
import type { PathOperation } from "@model/operations/types";
import {
  type ContainerType,
  commentsContainer,
  listedIds,
  type SearchParent,
  searchParents,
} from "@model/search/containers";
import type { Searched } from "@model/search/matching";
import { type Hit, hitRecord, hitsPath, type Row, type SearchIndex, searchOf, searchOps } from "./state";

const commentsParent: SearchParent = {
  title: "Comments",
  "order-path": [":comments"],
  "container-type": commentsContainer.type,
  "fixed?": true,
  icon: commentsContainer.icon,
};

/** The paragraph or comment with this id. */
export function searchedById(state: State, id: string): Searched | undefined {
  const comment = lookup(state.comments, id);
  return comment ? { kind: ":comment", content: comment.content } : paragraphById(state, id);
}

export function hitsIn(state: State, id: string): readonly Hit[] {
  const offsets = hitRecord(state, id)?.["offsets-by-key"];
  return allRichTextKeys.flatMap((key) => (offsets?.[key] ?? []).map((offset) => ({ id, key, offset })));
}

function commentIds(state: State): readonly string[] {
  const found = [...values(state.comments)].filter(({ id }) => hitRecord(state, id));
  return found.sort((a, b) => Number(a["inserted-at"]) - Number(b["inserted-at"])).map(({ id }) => id);
}

function rowsOf(state: State, parent: SearchParent): readonly Row[] {
  // The alternates of a line are out of sight with it.
  if (isHidden(state, parent["paragraph-id"] ?? "")) return [];
  const { hits } = searchOf(state);
  const rows: Row[] = [];
  for (const id of parent === commentsParent ? commentIds(state) : listedIds(state, parent)) {
    const offsets = lookup(hits, id)?.["offsets-by-key"];
    if (!offsets || isHidden(state, id)) continue;
    const count = allRichTextKeys.reduce((sum, key) => sum + (offsets[key]?.length ?? 0), 0);
    if (count > 0) rows.push({ id, count, parent });
  }
  return rows;
}

const countOf = (rows: readonly Row[]): number => rows.reduce((sum, { count }) => sum + count, 0);

export function buildIndex(state: State): SearchIndex {
  const { "active-tab": tab, "board-first?": isBoardFirst } = searchOf(state);
  const rank = (parent: SearchParent) => (isBoardFirst && parent["container-type"] === ":board" ? 0 : 1);
  const parts = state.edit?.draft?.info?.["excerpt-config"];
  const parents = [commentsParent, ...searchParents(state, state["env-info"]?.app)].filter(
    (parent) => !isUnsearched(parts, parent["container-type"]),
  );
  const all = parents.sort((a, b) => rank(a) - rank(b)).flatMap((parent) => rowsOf(state, parent));
  const counts = new Map<ContainerType, number>();
  for (const { parent, count } of all)
    counts.set(parent["container-type"], (counts.get(parent["container-type"]) ?? 0) + count);
  const rows = tab ? all.filter(({ parent }) => parent["container-type"] === tab) : all;
  return { rows, "hit-count": countOf(rows), "tab-counts": dict(counts), "total-count": countOf(all) };
}

export type Place = { readonly hit: Hit; readonly row: Row; readonly position: number };

/** Positions wrap around at both ends. */
export function placeAt(state: State, index: SearchIndex, wanted: number): Place | undefined {
  const total = index["hit-count"];
  const position = ((wanted % total) + total) % total;
  let rest = position;
  for (const row of index.rows) {
    const hit = rest < row.count ? hitsIn(state, row.id)[rest] : undefined;
    if (hit) return { hit, row, position };
    rest -= row.count;
  }
  return undefined;
}

export function firstPositionIn({ rows }: Pick<SearchIndex, "rows">, id: string): number | undefined {
  const at = rows.findIndex((row) => row.id === id);
  return at < 0 ? undefined : countOf(rows.slice(0, at));
}

/** The next hit from where the writer is, or the one before. Both wrap around in that text or list. */
export function positionFromHere(state: State, index: SearchIndex, isBack = false): number {
  const parents = [...new Set(index.rows.map(({ parent }) => parent))];
  for (const { "paragraph-id": id, pos } of writersPlaces(state)) {
    const parent = parents.find((each) => listedIds(state, each).includes(id));
    if (!parent) continue;
    const ids = listedIds(state, parent);
    const above = new Set(ids.slice(0, ids.indexOf(id)));
    const rows = index.rows.filter((row) => row.parent === parent);
    // One that the caret touches is the next.
    const caret = Number(pos?.offset) - (isBack ? 0 : (searchOf(state).term?.length ?? 0));
    const passed = hitsIn(state, id).findLastIndex(
      ({ key, offset }) => keywordOf(key) === (pos?.field ?? ":content") && offset < caret,
    );
    const before = countOf(rows.filter((row) => above.has(row.id))) + passed + 1;
    const count = countOf(rows);
    return firstPositionIn(index, rows[0]!.id)! + ((before + (isBack ? count - 1 : 0)) % count);
  }
  return 0;
}

/** The current hit; when that has gone, the one that has moved up into its position. */
export function currentPlace(state: State, index: SearchIndex): Place | undefined {
  const { current, selected = 0 } = searchOf(state);
  const first = current ? firstPositionIn(index, current.id) : undefined;
  if (!current || first === undefined) return placeAt(state, index, selected);
  const within = hitsIn(state, current.id).findIndex(
    ({ key, offset }) => key === current.key && offset === current.offset,
  );
  return placeAt(state, index, within < 0 ? selected : first + within);
}

export const selectedMark = ({ key, offset }: Hit) => ({ field: keywordOf(key), offset });

/** Stores the index, and marks this hit and no other as the current one. */
export function indexOps(
  state: State,
  index: SearchIndex,
  place: Place | undefined,
): readonly PathOperation[] {
  const { current } = searchOf(state);
  const markPath = (id: string) => [...hitsPath(id), ":selected"];
  return [
    ...searchOps({
      filtered: index,
      "stale?": false,
      current: place?.hit ?? null,
      selected: place?.position ?? 0,
    }),
    ...(current && hitRecord(state, current.id) ? [{ p: markPath(current.id), set: null }] : []),
    ...(place ? [{ p: markPath(place.hit.id), set: selectedMark(place.hit) }] : []),
  ];
}

/** The stored index, unless edits have outrun it. Nothing while a search is still on its way. */
export function freshIndex(state: State): SearchIndex | undefined {
  const { filtered, "stale?": isStale } = searchOf(state);
  return filtered ? (isStale ? buildIndex(state) : filtered) : undefined;
}

export const allCommentIds = (state: State): readonly string[] => [...keys(state.comments)];
