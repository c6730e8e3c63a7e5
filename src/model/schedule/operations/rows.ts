// Days, strips and banners on a board. Lists and places come from the document, never from a derived result.
import { newId } from "@model/data";
import type { HoldsDocument } from "@model/document/paragraph";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import {
  allSheetIds,
  boardById,
  boardDayGroups,
  boardOrder,
  boardPath,
  boardSettings,
  boardStrips,
  dayById,
  dayStripIds,
  idsOf,
  inboxOrder,
  isStrip,
  itemsOf,
  placeOfRow,
  type RowPlace,
  rowById,
  schedulePath,
  sheetById,
  stripById,
} from "../document";
import type { Banner, Day, Sheet, Strip } from "../types";
import { complexityWithPages, estimatedMinutes, withEstimate } from "../values";
import { appendOps, insertOps, moveOps, type Ops, removeOps, setFieldsOps } from "./basics";

type Ids = readonly ParagraphId[];
type List = RowPlace["list"];

export const newStripParagraph = (sheetId: ParagraphId, boardId: ParagraphId): Strip => ({
  id: newId(),
  kind: ":schedule/strip",
  "sheet-id": sheetId,
  "board-id": boardId,
});

export const newDayParagraph = (boardId: ParagraphId): Day => ({
  id: newId(),
  kind: ":schedule/day",
  "board-id": boardId,
  label: emptyRichText,
});

export const appendDayOps = (state: HoldsDocument, boardId: ParagraphId): Ops =>
  boardById(state, boardId)
    ? appendOps(state, boardPath(boardId, ":board-order"), [newDayParagraph(boardId)])
    : [];

function scheduledPlace(state: HoldsDocument, id: ParagraphId): RowPlace | undefined {
  const place = placeOfRow(state, id);
  return place?.list === ":board-order" ? place : undefined;
}

/** What follows the row goes to a new day. */
export function dayBreakOps(state: HoldsDocument, rowId: ParagraphId): Ops {
  const place = scheduledPlace(state, rowId);
  return place ? insertOps(place.path, rowId, [newDayParagraph(place.board.id)]) : [];
}

export function addBannerOps(state: HoldsDocument, nextId: ParagraphId, id: ParagraphId = newId()): Ops {
  const place = scheduledPlace(state, nextId);
  if (!place) return [];
  const banner: Banner = {
    id,
    kind: ":schedule/banner",
    "board-id": place.board.id,
    content: { t: "Banner" },
  };
  return insertOps(place.path, place.order[place.index - 1], [banner]);
}

/** Its strips go to the day before it, or to the inbox; its banners go with it. */
export function deleteDayOps(state: HoldsDocument, dayId: ParagraphId): Ops {
  const [day, place] = [dayById(state, dayId), scheduledPlace(state, dayId)];
  if (!day || !place) return [];
  const rows = itemsOf(state, dayStripIds(state, dayId), rowById);
  const boardId = place.board.id;
  const isFirst = boardDayGroups(state, boardId)[0]?.["day-id"] === dayId;
  // Without the day its strips stand at the end of the one before it, so they need no move.
  const unscheduled = isFirst ? idsOf(rows.filter(isStrip)) : [];
  return [
    ...moveOps(
      unscheduled,
      place.path,
      boardPath(boardId, ":inbox-order"),
      inboxOrder(state, boardId).at(-1),
    ),
    ...removeOps(place.path, [day, ...rows.filter((row) => !isStrip(row))]),
  ];
}

/** Puts rows of both lists, in the order given, after a row that isn't among them. */
export function placeRowsOps(
  state: HoldsDocument,
  boardId: ParagraphId,
  ids: Ids,
  list: List,
  after: ParagraphId | null,
): Ops {
  const inbox = new Set(inboxOrder(state, boardId));
  const runs: { readonly from: List; readonly ids: ParagraphId[] }[] = [];
  for (const id of ids) {
    const from = inbox.has(id) ? ":inbox-order" : ":board-order";
    if (runs.at(-1)?.from === from) runs.at(-1)!.ids.push(id);
    else runs.push({ from, ids: [id] });
  }
  return runs.flatMap((run, k) =>
    moveOps(
      run.ids,
      boardPath(boardId, run.from),
      boardPath(boardId, list),
      runs[k - 1]?.ids.at(-1) ?? after,
    ),
  );
}

export type DropTarget = {
  readonly "board-id": ParagraphId;
  readonly list: List;
  /** The rows land after this one; without it at the front. */
  readonly "to-id"?: ParagraphId | null;
  /** At the end of the day that `to-id` names, or without one at the end of the list. */
  readonly "append?"?: boolean;
};

/** The index of the last row of the day in which this index lies; the rows before the first day count as one. */
function endOfDay(state: HoldsDocument, order: Ids, index: number): number {
  const nextDay = order.findIndex((id, k) => k > index && dayById(state, id));
  return (nextDay < 0 ? order.length : nextDay) - 1;
}

/** Moves dragged rows. A day takes its items along and lands after the target's day; only strips enter the inbox. */
export function dropRowsOps(
  state: HoldsDocument,
  draggedIds: Iterable<ParagraphId>,
  target: DropTarget,
): Ops {
  const { "board-id": boardId, list, "to-id": toId } = target;
  const given = [...draggedIds];
  const dayIds = given.filter((id) => dayById(state, id));
  const isInbox = list === ":inbox-order";
  if (isInbox && dayIds.length > 0) return [];
  const dragged = new Set([...given, ...dayIds.flatMap((id) => dayStripIds(state, id))]);
  const all = [...boardOrder(state, boardId), ...inboxOrder(state, boardId)];
  const ids = all.filter((id) => dragged.has(id) && (isInbox ? stripById : rowById)(state, id));
  const order = (isInbox ? inboxOrder : boardOrder)(state, boardId);
  const index = toId ? order.indexOf(toId) : target["append?"] ? order.length - 1 : -1;
  if (toId && (index < 0 || dragged.has(toId))) return [];

  const last = dayIds.length > 0 || (toId && target["append?"]) ? endOfDay(state, order, index) : index;
  const moved = new Set(ids);
  const anchor = order.findLastIndex((id, k) => k <= last && !moved.has(id));
  const isThere = ids.every((id, k) => order[anchor + 1 + k] === id);
  return isThere ? [] : placeRowsOps(state, boardId, ids, list, order[anchor] ?? null);
}

/** A strip goes to the end of the inbox; a banner has no place there and is removed. */
export function unscheduleOps(state: HoldsDocument, id: ParagraphId): Ops {
  const [row, place] = [rowById(state, id), scheduledPlace(state, id)];
  if (!row || !place) return [];
  if (row.kind === ":schedule/banner") return removeOps(place.path, [row]);
  return dropRowsOps(state, [id], { "board-id": place.board.id, list: ":inbox-order", "append?": true });
}

/** The piece needs what the strip needs now, also on another set. What is linked to one of them later stays there. */
export function splitStripOps(state: HoldsDocument, stripId: ParagraphId): Ops {
  const [strip, place] = [stripById(state, stripId), placeOfRow(state, stripId)];
  if (!strip?.["sheet-id"] || !place) return [];
  const {
    tags,
    "linked-resource-ids": linked,
    "unassigned-resource-ids": unassigned,
    "override-set-resource-id": setId,
  } = strip;
  const piece: Strip = {
    ...newStripParagraph(strip["sheet-id"], place.board.id),
    "split-from": stripId,
    ...(tags !== undefined && { tags }),
    ...(linked && { "linked-resource-ids": linked }),
    ...(unassigned && { "unassigned-resource-ids": unassigned }),
    ...(setId && { "override-set-resource-id": setId }),
  };
  return insertOps(place.path, stripId, [piece]);
}

/** The piece that it was split from gets its pages and its time back, where both have their own. */
function joinedPiece(state: HoldsDocument, { "split-from": parentId, ...piece }: Strip): Ops {
  const parent = stripById(state, parentId);
  if (!parent) return [];
  const [settings, sheet] = [boardSettings(state, parent["board-id"]), sheetById(state, parent["sheet-id"])];
  const sum = (name: "page-lines" | "shoot-duration") =>
    parent[name] && piece[name] ? { [name]: parent[name] + piece[name] } : {};
  const joined = withEstimate(parent, [settings, sheet], [settings, sheet], sum("page-lines"));
  const isEstimated = joined["shoot-duration"] !== parent["shoot-duration"];
  // Planned before the split, it still has the time of the whole scene. What was typed for it, its sheet has, too.
  const isWhole =
    parent["shoot-duration"] === estimatedMinutes(settings, complexityWithPages(sheet, joined)) &&
    parent["shoot-duration"] !== sheet?.["shoot-duration"];
  return setFieldsOps(parent, isEstimated || isWhole ? joined : { ...joined, ...sum("shoot-duration") });
}

/** The pieces that were split from this one then hang from its parent. */
export function deleteSplitOps(state: HoldsDocument, stripId: ParagraphId): Ops {
  const [strip, place] = [stripById(state, stripId), placeOfRow(state, stripId)];
  if (!strip?.["split-from"] || !place) return [];
  const pieces = boardStrips(state, place.board.id).filter(
    (each) => each["split-from"] === stripId && each !== strip,
  );
  return [
    ...joinedPiece(state, strip),
    ...removeOps(place.path, [strip]),
    ...pieces.flatMap((piece) => setFieldsOps(piece, { "split-from": strip["split-from"] })),
  ];
}

export const omitStripOps = (strip: Strip | undefined, isOmitted: boolean): Ops =>
  setFieldsOps(strip, { "omitted?": isOmitted || undefined });

export const stripsOfSheet = (
  state: HoldsDocument,
  sheetId: ParagraphId,
  boardId: ParagraphId | undefined,
): readonly Strip[] => boardStrips(state, boardId).filter((strip) => strip["sheet-id"] === sheetId);

/** A scene that no script has, with its strip at the end of the inbox. */
export function manualStripOps(state: HoldsDocument, boardId: ParagraphId, accountId: string | undefined) {
  if (!boardById(state, boardId)) return undefined;
  // A scene without a number goes by its place.
  const bases = itemsOf(state, allSheetIds(state), sheetById).map(
    (sheet, place) => sheet["scene-number"]?.base ?? place + 1,
  );
  const origin = { "manually-created?": true, "origin-board-id": boardId, "created-by": accountId };
  const sheet: Sheet = {
    ...origin,
    id: newId(),
    kind: ":schedule/sheet",
    "scene-number": { base: Math.max(0, ...bases) + 1 },
    "scene-heading": "",
    synopsis: "",
    "scene-line-count": 0,
    "complexity-score": { pages: 0 },
    "episode-number": 1,
    "shot-list": [],
  };
  const strip = { ...newStripParagraph(sheet.id, boardId), ...origin };
  const ops: Ops = [
    ...appendOps(state, schedulePath(":user-sheets"), [sheet]),
    ...appendOps(state, boardPath(boardId, ":inbox-order"), [strip]),
  ];
  return { "sheet-id": sheet.id, "strip-id": strip.id, ops };
}

/** The strip that is shot right before this one on its day. */
export function previousStrip(state: HoldsDocument, stripId: ParagraphId): Strip | undefined {
  const place = scheduledPlace(state, stripId);
  const before = itemsOf(state, place?.order.slice(0, place.index), rowById);
  const dayStart = before.findLastIndex(({ kind }) => kind === ":schedule/day");
  return dayStart < 0
    ? undefined
    : before
        .slice(dayStart)
        .filter(isStrip)
        .findLast((strip) => !strip["omitted?"]);
}
