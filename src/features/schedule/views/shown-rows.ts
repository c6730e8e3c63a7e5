// Which rows the tables show. Order and membership come from the document, so a change shows at once.
import type { State } from "@client/core/state/state";
import { lookup, values } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import type { ProductionTag } from "@model/production/types";
import { resourceUse, type ScheduleAnalysis } from "@model/schedule/derivation/result";
import {
  boardOrder,
  boardSettings,
  entryById,
  idsOf,
  inboxOrder,
  itemsOf,
  latestScriptEntries,
  rowById,
  scheduleItem,
  scheduleResources,
  sheetById,
  stripById,
  userSheetIds,
} from "@model/schedule/document";
import { isFromBreakdown, itemResourceIds } from "@model/schedule/resources";
import { type HoldsScripts, scheduleSheets } from "@model/schedule/strip-lists";
import type { Resource } from "@model/schedule/types";
import { rowTest } from "@model/schedule/views/filters";
import { type View, type ViewKind, viewInForce } from "@model/schedule/views/views";
import { scheduleTags, shownBoardId } from "../state";
import { type ActiveView, activeView, kindOfMode, rowsKindOf } from "./view-state";

type Ids = readonly ParagraphId[];

export type Viewing = HoldsScripts & {
  readonly boardId: ParagraphId | undefined;
  readonly analysis: ScheduleAnalysis | undefined;
  readonly tags: readonly ProductionTag[];
  readonly active: ActiveView;
};

export const viewingOf = (state: State): Viewing => ({
  document: state.document,
  scripts: state.scripts,
  boardId: shownBoardId(state),
  analysis: state.edit?.schedule?.analysis,
  tags: scheduleTags(state),
  active: activeView(state),
});

/** A kind that isn't the active one has its "Default". */
export function viewOf(viewing: Viewing, kind: ViewKind): View {
  const { mode, id, edits } = viewing.active;
  const place = { kind, boardId: viewing.boardId };
  return kind === kindOfMode(mode)
    ? viewInForce(viewing, { ...place, id }, edits)
    : viewInForce(viewing, place);
}

const testOf = (viewing: Viewing, kind: ViewKind) =>
  rowTest({ ...viewing, settings: boardSettings(viewing, viewing.boardId) }, viewOf(viewing, kind).filter);

export const shownBoardRows = (viewing: Viewing, kind: ":board" | ":calendar"): Ids =>
  idsOf(itemsOf(viewing, boardOrder(viewing, viewing.boardId), rowById).filter(testOf(viewing, kind)));

/** What is selected, without strips that a filter hides: nothing is done to them out of sight. */
export function selectedInSight(viewing: Viewing, selected: Ids | null | undefined): Ids | null | undefined {
  if (!selected?.some((id) => stripById(viewing, id))) return selected;
  const inSight = new Set([
    ...shownBoardRows(viewing, rowsKindOf(viewing.active.mode)),
    ...inboxOrder(viewing, viewing.boardId),
  ]);
  return selected.filter((id) => inSight.has(id) || !stripById(viewing, id));
}

export function shownSheets(viewing: Viewing): Ids {
  const version = entryById(viewing, viewing.active["entry-id"]);
  const sheets = version
    ? itemsOf(viewing, [...(version.sheets ?? []), ...userSheetIds(viewing)], sheetById)
    : scheduleSheets(viewing);
  return idsOf(sheets.filter(testOf(viewing, ":sheet")));
}

export type ResourceGroup = { readonly tag: ProductionTag; readonly ids: Ids };

/** What the scripts no longer have and the board doesn't need either, such as a role that was cut. */
function isCut(viewing: Viewing, latestIds: Ids, resource: Resource): boolean {
  const use = resourceUse(viewing.analysis, viewing.boardId ?? "", resource.id);
  return (
    isFromBreakdown(resource) &&
    !latestIds.some((id) => lookup(resource.snapshots, id)) &&
    use["strip-ids"].length === 0 &&
    !resource["held-days"]?.size
  );
}

/** An empty category is left out, unless it is the one that was asked for. */
export function shownResources(viewing: Viewing, kind: ":resource" | ":dood"): readonly ResourceGroup[] {
  const { "tag-id": tagId, "limit-item-id": limitId } = viewing.active;
  const needed = scheduleItem(viewing, limitId) && itemResourceIds(viewing, limitId);
  const latestIds = Array.from(values(latestScriptEntries(viewing)));
  const resources = scheduleResources(viewing)
    .filter((each) => kind === ":resource" || !isCut(viewing, latestIds, each))
    .filter(testOf(viewing, kind))
    .filter(({ id }) => needed?.has(id) ?? true);
  const enabled = viewing.tags.filter((tag) => !tag["disabled?"]);
  const asked = enabled.find(({ id }) => id === tagId);
  return (asked ? [asked] : enabled)
    .map((tag) => ({ tag, ids: idsOf(resources.filter((each) => each["tag-id"] === tag.id)) }))
    .filter(({ ids }) => asked || ids.length > 0);
}
