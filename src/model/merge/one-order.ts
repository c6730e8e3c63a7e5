// The orders of both drafts as one: the review shows it, and the merge leaves of it what was decided.
import { indexByPosition, lookup, remembered } from "@model/data";
import { reachOf } from "@model/document/element-kinds";
import type { OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { BranchChanges, Versions } from "./changes";
import { idsAt, type Order, orderKey, placesIn } from "./places";

/** A row of the comparison. A paragraph that stands apart on the two sides has a second row, its duplicate. */
export type Entry = {
  readonly id: ParagraphId;
  readonly path: OrderPath;
  readonly inMain: boolean;
  readonly inBranch: boolean;
  readonly isDuplicate?: boolean;
};

/** How much begins with a paragraph. The rest of a line begins nothing. */
export function reachIn(
  versions: Versions,
  { rests }: Pick<BranchChanges, "rests">,
  id: ParagraphId,
): number {
  const { base, main, branch } = versions;
  return rests.has(id)
    ? 0
    : reachOf([main, branch, base].map(({ paragraphs }) => lookup(paragraphs, id)).find(Boolean)?.kind);
}

/**
 * What stays keeps the places of the base, also where one side has removed it. Behind it stands what came there. Of
 * two at one place the one that belongs more closely to the line above comes first; of equals the branch's insertions,
 * the main draft's, and then what moved.
 */
export function threeWayOrder(versions: Versions, changes: BranchChanges, path: OrderPath): readonly Entry[] {
  const key = orderKey(path);
  const idsOf = (version: "base" | "main" | "branch") => idsAt(placesIn(versions[version]), key);
  const [base, main, branch] = [idsOf("base"), idsOf("main"), idsOf("branch")];
  const positions = indexByPosition(base);
  const reach = (id: ParagraphId) => reachIn(versions, changes, id);
  const lastMoved = remembered((group: Order) =>
    group.reduce(
      (last, id) => (changes.kinds.get(id) === ":move" ? Math.max(last, positions.get(id) ?? -1) : last),
      -1,
    ),
  );
  /** Where the base has each paragraph, or the last one before it that stays or was taken away there. */
  const placesOf = (order: Order, moved: ReadonlySet<ParagraphId> | undefined, start = 0) => {
    const staying = new Set(order.filter((id) => positions.has(id) && !moved?.has(id)));
    let at = -2;
    // What holds the words of others stands where the first of them stood, and what stands for a scene behind that.
    const isBehind = (id: ParagraphId, next: ParagraphId) => {
      const group = changes.groups.get(id);
      return group ? lastMoved(group) > at : reach(next) <= reach(id);
    };
    const isBehindNext = (id: ParagraphId, next = base[at + 1]) =>
      next !== undefined && !staying.has(next) && isBehind(id, next);
    const places = order.map((id, k) => {
      const stays = staying.has(id);
      if (stays) at = positions.get(id)!;
      else if (k === start) at = -1;
      while (!stays && at > -2 && isBehindNext(id)) at++;
      return [id, { at, stays }] as const;
    });
    return new Map(places);
  };
  const inBranch = placesOf(branch, changes.moves.branch.get(key));
  // A partial copy knows nothing of what stands above its stretch.
  const isHeld = (id: ParagraphId) => positions.has(id) || inBranch.has(id);
  const start = versions["partial?"] ? main.findIndex(isHeld) : 0;
  const inMain = placesOf(main, changes.moves.main.get(key), start < 0 ? main.length : start);
  const shown = new Set<ParagraphId>();

  function isBranchFirst(x: ParagraphId, y: ParagraphId): boolean {
    const [theirs, own] = [inMain.get(x)!, inBranch.get(y)!];
    if (theirs.at !== own.at) return own.at < theirs.at;
    if (theirs.stays || own.stays) return own.stays;
    const isShared = (id: ParagraphId) =>
      !shown.has(id) && [inMain, inBranch].every((places) => places.get(id)?.at === own.at);
    if (isShared(x) !== isShared(y)) return isShared(x);
    const closer = reach(x) - reach(y);
    return closer === 0 ? !positions.has(y) || positions.has(x) : closer > 0;
  }

  const entries: Entry[] = [];
  let [m, b] = [0, 0];
  while (m < main.length || b < branch.length) {
    const [x, y] = [main[m], branch[b]];
    if (y && (!x || x === y || isBranchFirst(x, y))) {
      // Both wordings of a conflict must be seen together.
      entries.push({ id: y, path, inMain: x === y || changes.conflicts.has(y), inBranch: true });
      shown.add(y);
      if (x === y) m++;
      b++;
    } else {
      entries.push({
        id: x!,
        path,
        inMain: true,
        inBranch: false,
        ...(inBranch.has(x!) && { isDuplicate: true }),
      });
      m++;
    }
  }
  return entries;
}
