/*
 * Joins what a sheet needs by itself with what the boards make of its strips. `sheetDerivation`
 * collects the sheet's uses board by board, in the order of the map, and the helpers above it
 * regroup those uses by resource.
 */
import { dict } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { commonAvailability } from "../resources";
import { type BoardResult, type KnownSheet, needsFields, type SheetUse } from "./board";
import type { DerivedSheet } from "./result";

function grouped(
  pairs: readonly (readonly [ParagraphId, ParagraphId])[],
): readonly [ParagraphId, ParagraphId[]][] {
  // Sets drop repeats and keep the order of first meeting: the pairs r1-s1, r1-s2, r1-s1 give r1
  // with s1 and s2.
  const groups = new Map<ParagraphId, Set<ParagraphId>>();
  for (const [key, id] of pairs) groups.set(key, (groups.get(key) ?? new Set<ParagraphId>()).add(id));
  return Array.from(groups, ([key, ids]) => [key, [...ids]]);
}

function stripOnlyResources({ needs }: KnownSheet, uses: readonly SheetUse[]) {
  // A strip that shares the sheet's own list can add nothing, so it is passed over before the
  // slower search through the resources.
  const pairs = uses
    .filter((use) => use.needs.resources !== needs.resources)
    .flatMap((use) =>
      use.needs.resources
        .filter((each) => !needs.resources.includes(each))
        .map(({ id }) => [id, use["strip-id"]] as const),
    );
  return pairs.length > 0 ? dict(grouped(pairs)) : undefined;
}

function unavailableDays(uses: readonly SheetUse[]) {
  // The `!` relies on a rule: a use that names unavailable resources must stand on a day.
  const pairs = uses.flatMap((use) => use.unavailable.map((id) => [id, use["day-id"]!] as const));
  if (pairs.length === 0) return undefined;
  return dict(grouped(pairs).map(([id, days]) => [id, { "unavailable-days": days }] as const));
}

/** A sheet with what all boards make of it. */
export function sheetDerivation(
  known: KnownSheet,
  boards: ReadonlyMap<ParagraphId, BoardResult>,
): DerivedSheet {
  const boardIds: ParagraphId[] = [];
  const uses: SheetUse[] = [];
  for (const [id, board] of boards) {
    const found = board.sheets.get(known.sheet.id);
    if (!found) continue;
    boardIds.push(id);
    uses.push(...found);
  }
  // Two strips on one day give its id once, and strips on no day give none.
  const dayIds = [...new Set(uses.map((use) => use["day-id"]))].filter((id) => id !== undefined);
  return Object.assign(needsFields(known.needs), {
    "sheet-index": known.index,
    "strip-ids": uses.map((use) => use["strip-id"]),
    "day-ids": dayIds,
    "board-ids": boardIds,
    "strip-resources": stripOnlyResources(known, uses),
    resources: unavailableDays(uses),
    "resources-days": dayIds.length > 0 ? commonAvailability(known.needs.resources) : undefined,
    "unschedulable-resources?": uses.some((use) => use.isUnschedulable) || undefined,
  });
}
