import { compareNames, type Keyword } from "@model/data";
import type { HoldsDocument } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { scheduleAnalysis } from "../derivation/derive";
import { boardSettings, idsOf, inboxOrder, itemsOf, stripById } from "../document";
import { stripSetSortKeys } from "../operations/sorting";
import { columnValue, type RowValues, rowValues, sceneOf } from "../row-values";
import type { StripSort } from "../tables";

type Key = readonly (string | number | undefined)[];

/** A column goes from rising to falling to off, and keeps its rank meanwhile. */
export function cycledSort(sort: StripSort, column: Keyword): StripSort {
  const at = sort.findIndex(([each]) => each === column);
  if (at < 0) return [...sort, [column, ":asc"]];
  return sort[at]![1] === ":asc" ? sort.with(at, [column, ":desc"]) : sort.toSpliced(at, 1);
}

/** 2, 10, 10a, then what has no number. */
function stripNumberKey(text: string): Key {
  const [, number, rest = ""] = /^(\d+(?:\.\d+)?)?(.*)$/s.exec(text.trim()) ?? [];
  return [number === undefined ? Number.POSITIVE_INFINITY : Number(number), rest.trim().toLowerCase()];
}

function keyOf(values: RowValues, column: Keyword): Key {
  if (column === ":strip-number") return stripNumberKey(values["strip-number"]);
  return [column === ":pages" ? values["line-count"] : columnValue(values, column)];
}

/** What is missing comes first. */
function compareKeys(a: Key, b: Key): number {
  const at = a.findIndex((value, k) => value !== b[k]);
  if (at < 0) return 0;
  const [one, other] = [a[at], b[at]];
  if (typeof one === "string" && typeof other === "string") return compareNames(one, other);
  return one === undefined || (other !== undefined && one < other) ? -1 : 1;
}

export function sortedInbox(
  state: HoldsDocument,
  boardId: ParagraphId,
  sort: StripSort,
): readonly ParagraphId[] {
  const strips = itemsOf(state, inboxOrder(state, boardId), stripById);
  const [analysis, settings] = [scheduleAnalysis(state), boardSettings(state, boardId)];
  const setKeys = stripSetSortKeys(state, idsOf(strips));
  const keyed = strips.map((strip) => {
    const values = rowValues(settings, sceneOf(state, analysis, strip));
    const keys = sort.map(([column]) => (column === ":set" ? setKeys.get(strip.id)! : keyOf(values, column)));
    return { id: strip.id, keys };
  });
  return idsOf(
    keyed.sort((a, b) => {
      const orders = sort.map(
        ([, way], k) => compareKeys(a.keys[k]!, b.keys[k]!) * (way === ":asc" ? 1 : -1),
      );
      return orders.find((order) => order !== 0) ?? 0;
    }),
  );
}
