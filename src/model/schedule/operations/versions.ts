import { dict, entries, lookup, newId, put, values } from "@model/data";
import { formatDateShort } from "@model/document/dates";
import { derivedId } from "@model/document/new-paragraph";
import type { HoldsDocument } from "@model/document/paragraph";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import { calendarDateOf } from "../dates";
import {
  type BoardList,
  boardById,
  boardPath,
  boardSettings,
  boardSheetIds,
  boardStripIds,
  boardStrips,
  earlierSheetIds,
  entryById,
  everySheet,
  groupById,
  idsOf,
  isStrip,
  itemsOf,
  latestScriptEntries,
  mainBoard,
  placeOfRow,
  scheduleBoards,
  scheduleItem,
  schedulePath,
  settingsInForce,
  sheetById,
  sheetsInPushOrder,
  splitDepth,
  stripById,
} from "../document";
import type { Board, IsoDate, ScheduleItem, ScheduleSettings, ScriptEntries, Sheet, Strip } from "../types";
import { withEstimate } from "../values";
import { appendOps, insertOps, keyPath, type Ops, setFieldsOps, setPathsOps } from "./basics";
import { newDayParagraph, newStripParagraph } from "./rows";

export type MadeBoard = { readonly "board-id": ParagraphId; readonly ops: Ops };

export type NewBoard = {
  readonly name?: string | null;
  readonly "main?"?: boolean;
  readonly settings?: ScheduleSettings;
  /** The latest of every script when missing. */
  readonly entries?: ScriptEntries;
};

const emptyLists = {
  "board-order": [],
  "inbox-order": [],
  "board-views": [],
  "dood-views": [],
  "calendar-views": [],
};

/** What somebody has assigned to a strip by hand. */
const assignedByHand = ({
  "linked-resource-ids": linked,
  "unassigned-resource-ids": unassigned,
  "override-set-resource-id": set,
}: Strip): Partial<Strip> => ({
  ...(linked && { "linked-resource-ids": linked }),
  ...(unassigned && { "unassigned-resource-ids": unassigned }),
  ...(set && { "override-set-resource-id": set }),
});

/** A board with one day, and a strip in its inbox for each sheet of its versions. The first one is the main one. */
export function appendBoardOps(
  state: HoldsDocument,
  wanted: NewBoard,
  now: Date,
  text = (_key: string, english: string) => english,
): MadeBoard {
  const count = scheduleBoards(state).length;
  const isMain = wanted["main?"] || count === 0;
  const scriptEntries = wanted.entries ?? latestScriptEntries(state);
  // Two schedulers who set up a schedule at once make the same first version: the plan must not go on in two places.
  const [seed] = count === 0 ? Array.from(values(scriptEntries)) : [];
  const firstId = (from: ParagraphId, what: string) => (seed ? derivedId(from, what) : newId());
  const usualName = isMain
    ? text("schedule/main-schedule", "Main Schedule")
    : `${text("board", "Board")} ${count + 1}`;
  const board: Board = {
    ...emptyLists,
    id: firstId(seed ?? "", ":first-board"),
    kind: ":schedule/board",
    label: { t: wanted.name?.trim() || usualName },
    "created-at": now,
    "view-order": [],
    settings: settingsInForce(state, wanted.settings),
    "script-entries": scriptEntries,
    ...(isMain && { "main?": true }),
  };
  // Each publishing makes other sheets of the same scenes.
  const sceneOf = (sheetId: ParagraphId | null | undefined) => {
    const sheet = sheetById(state, sheetId);
    return sheet?.["scene-id"] ? sceneKey(sheet) : sheetId;
  };
  const planned = new Map(
    boardStrips(state, mainBoard(state)?.id)
      .filter((strip) => !strip["split-from"])
      .map((strip) => [sceneOf(strip["sheet-id"]), assignedByHand(strip)]),
  );
  const strips = sheetsInPushOrder(state, values(scriptEntries)).map((id) => ({
    ...newStripParagraph(id, board.id),
    ...planned.get(sceneOf(id)),
    id: firstId(id, ":first-strip"),
  }));
  const day = { ...newDayParagraph(board.id), id: firstId(board.id, ":first-day") };
  return {
    "board-id": board.id,
    ops: [
      ...appendOps(state, schedulePath(":boards"), [board]),
      ...insertOps(boardPath(board.id, ":inbox-order"), null, strips),
      ...insertOps(boardPath(board.id, ":board-order"), null, [day]),
    ],
  };
}

/** Gives a board the strips of a script that it doesn't have yet. */
export function addScriptOps(
  state: HoldsDocument,
  boardId: ParagraphId,
  scriptId: string,
  entryId: ParagraphId,
): Ops {
  const board = boardById(state, boardId);
  const sheetIds = entryById(state, entryId)?.sheets ?? [];
  if (!board || sheetIds.length === 0 || lookup(board["script-entries"], scriptId)) return [];
  const strips = sheetIds.map((id) => newStripParagraph(id, boardId));
  return [
    ...setPathsOps(board, [[keyPath(":script-entries", scriptId), entryId]]),
    ...appendOps(state, boardPath(boardId, ":inbox-order"), strips),
  ];
}

/** An item for another board: it, and what it names of the old one, have new ids. */
function copyScheduleParagraph(
  item: ScheduleItem,
  boardId: ParagraphId,
  ids: ReadonlyMap<ParagraphId, ParagraphId>,
): ScheduleItem {
  const copy = { ...item, id: ids.get(item.id)!, ...("board-id" in item && { "board-id": boardId }) };
  if (!isStrip(copy)) return copy;
  const renamed = (id: ParagraphId | null | undefined) => (id ? (ids.get(id) ?? id) : undefined);
  return { ...copy, "split-from": renamed(copy["split-from"]), "group-id": renamed(copy["group-id"]) };
}

const boardLists: readonly BoardList[] = [
  ":inbox-order",
  ":board-order",
  ":board-views",
  ":dood-views",
  ":calendar-views",
];

type Copying = {
  readonly fields: Partial<Board>;
  readonly after: ParagraphId | undefined;
  readonly changeStrip?: (strip: Strip) => Strip;
  readonly addedSheetIds?: readonly ParagraphId[];
  /** The id of a copy, or of the strip that a sheet gets. */
  readonly idFrom: (id: ParagraphId) => ParagraphId;
};

/** A new board with copies of all that the old one holds: rows, groups and saved views. */
function copyBoardOps(state: HoldsDocument, old: Board, copying: Copying): MadeBoard {
  const { "main?": _, "upgraded?": __, "upgraded-to": ___, ...kept } = old;
  const { idFrom } = copying;
  const board: Board = { ...kept, ...emptyLists, ...copying.fields, id: idFrom(old.id) };
  const lists = boardLists.map((list) => [list, itemsOf(state, lookup(old, list), scheduleItem)] as const);
  const items = lists.flatMap(([, each]) => each);
  const groups = itemsOf(
    state,
    new Set(items.filter(isStrip).flatMap((strip) => strip["group-id"] ?? [])),
    groupById,
  );
  const ids = new Map([...items, ...groups].map(({ id }) => [id, idFrom(id)]));
  const copyOf = (item: ScheduleItem) =>
    copyScheduleParagraph(isStrip(item) ? (copying.changeStrip?.(item) ?? item) : item, board.id, ids);
  const added = (copying.addedSheetIds ?? []).map((id) => ({
    ...newStripParagraph(id, board.id),
    id: idFrom(id),
  }));
  return {
    "board-id": board.id,
    ops: [
      ...insertOps(schedulePath(":boards"), copying.after, [board]),
      ...appendOps(state, schedulePath(":groups"), groups.map(copyOf)),
      ...lists.flatMap(([list, each]) =>
        insertOps(boardPath(board.id, list), null, [
          ...each.map(copyOf),
          ...(list === ":inbox-order" ? added : []),
        ]),
      ),
    ],
  };
}

/** The second version of a name gets a number: two updates of one day would look the same in the menu. */
function freeLabel(state: HoldsDocument, wanted: string): RichText {
  const taken = new Set(scheduleBoards(state).map(({ label }) => label?.t));
  let name = wanted;
  for (let count = 2; taken.has(name); count++) name = `${wanted} (${count})`;
  return { t: name };
}

export function duplicateBoardOps(
  state: HoldsDocument,
  boardId: ParagraphId,
  now: Date,
): MadeBoard | undefined {
  const board = boardById(state, boardId);
  const label = freeLabel(state, `${board?.label?.t ?? ""} copy`.trim());
  return (
    board &&
    copyBoardOps(state, board, {
      fields: { label, "created-at": now },
      after: boardId,
      idFrom: () => newId(),
    })
  );
}

/** Episodes that began as copies of one another share the ids of their scenes. */
const sceneKey = (sheet: Sheet): string => `${sheet["script-id"]} ${sheet["scene-id"]}`;

/** For each old sheet that lives on, the new one; and the new sheets that continue none. */
function matchSheets(state: HoldsDocument, oldSheets: readonly Sheet[], newSheets: readonly Sheet[]) {
  const oldIds = new Set(oldSheets.map(({ id }) => id));
  const byScene = new Map(oldSheets.map((sheet) => [sceneKey(sheet), sheet.id]));
  const continued = new Map<ParagraphId, ParagraphId>();
  const added: ParagraphId[] = [];
  for (const sheet of newSheets) {
    const oldId = sheet["scene-id"]
      ? byScene.get(sceneKey(sheet))
      : earlierSheetIds(state, sheet.id).find((id) => oldIds.has(id));
    if (oldId) continued.set(oldId, sheet.id);
    else added.push(sheet.id);
  }
  return { oldIds, continued, added };
}

/** Two who update a board at once make the same new one. */
export const idOnNextBoard = (old: Board, id: ParagraphId): ParagraphId => derivedId(id, old.id);

/** What a strip or sheet was on earlier versions, the latest first. */
export function earlierIds(state: HoldsDocument, id: ParagraphId): readonly ParagraphId[] {
  const strip = stripById(state, id);
  if (!strip) return earlierSheetIds(state, id);
  const ids = [id];
  let boardId = strip["board-id"];
  while (boardId) {
    const old = scheduleBoards(state).find((board) => board["upgraded-to"] === boardId);
    const earlier =
      old && boardStripIds(state, old.id).find((each) => idOnNextBoard(old, each) === ids.at(-1));
    if (!earlier) break;
    ids.push(earlier);
    boardId = old.id;
  }
  return ids.slice(1);
}

/** What has taken the place of an item of a board, or of a sheet, in the latest version; the item itself while nothing has. */
export function latestId(state: HoldsDocument, id: ParagraphId): ParagraphId {
  const old = placeOfRow(state, id)?.board;
  const next = sheetById(state, id)
    ? everySheet(state).find((sheet) => sheet["previous-sheet-id"] === id)?.id
    : old?.["upgraded-to"] && scheduleItem(state, idOnNextBoard(old, id))?.id;
  return next ? latestId(state, next) : id;
}

/** The same for a saved view. Those of sheets and resources belong to no board. */
export function latestViewId(state: HoldsDocument, id: ParagraphId): ParagraphId {
  const old = scheduleBoards(state).find((board) =>
    boardLists.some((list) => lookup(board, list)?.includes(id)),
  );
  const next = old?.["upgraded-to"] && scheduleItem(state, idOnNextBoard(old, id))?.id;
  return next ? latestViewId(state, next) : id;
}

/** What stands on a board for a strip of another one: what updates made of it, else the same piece of its scene. */
export function stripOnBoard(
  state: HoldsDocument,
  boardId: ParagraphId,
  id: ParagraphId,
): ParagraphId | undefined {
  const strip = stripById(state, id);
  if (!strip) return undefined;
  for (let each = strip; ; ) {
    if (each["board-id"] === boardId) return each.id;
    const old = boardById(state, each["board-id"]);
    const next = old?.["upgraded-to"] && stripById(state, idOnNextBoard(old, each.id));
    if (!next) break;
    each = next;
  }
  const pieceOf = (each: Strip) => {
    const sheet = sheetById(state, each["sheet-id"]);
    const scene = sheet?.["scene-id"]
      ? sceneKey(sheet)
      : [each["sheet-id"], ...earlierSheetIds(state, sheet?.id ?? "")].at(-1);
    return `${scene} ${splitDepth(state, each)}`;
  };
  const piece = pieceOf(strip);
  return boardStrips(state, boardId).find((each) => pieceOf(each) === piece)?.id;
}

export type Upgrade = {
  readonly "board-id": ParagraphId;
  /** Without both, every script is brought to its latest version. */
  readonly "script-id"?: string;
  readonly "entry-id"?: ParagraphId;
};

/**
 * Puts a board with the same plan on newer versions before the old one, which stays under a dated name. The strip of
 * a scene that is gone stays where it was, omitted. Nothing when no version would change.
 */
export function upgradeBoardOps(
  state: HoldsDocument,
  upgrade: Upgrade,
  now: Date,
  today: IsoDate,
): MadeBoard | undefined {
  const { "script-id": scriptId, "entry-id": entryId } = upgrade;
  const old = boardById(state, upgrade["board-id"]);
  if (!old || (entryId && !entryById(state, entryId)?.sheets?.length)) return undefined;
  const current = old["script-entries"] ?? dict<string, ParagraphId>();
  const wanted = scriptId && entryId ? put(current, scriptId, entryId) : latestScriptEntries(state);
  const changed = Array.from(entries(wanted)).filter(([script, entry]) => lookup(current, script) !== entry);
  if (changed.length === 0) return undefined;

  const sheetsOf = (entryIds: readonly ParagraphId[]) =>
    itemsOf(state, sheetsInPushOrder(state, entryIds), sheetById);
  const sheets = sheetsOf(changed.flatMap(([script]) => lookup(current, script) ?? []));
  // An earlier upgrade left these omitted, since their scenes were gone. A scene may have come back.
  const goneSheets = itemsOf(state, boardSheetIds(state, old.id), sheetById).filter(
    (sheet) =>
      sheet["scene-id"] && !sheets.includes(sheet) && changed.some(([id]) => id === sheet["script-id"]),
  );
  const goneIds = new Set(idsOf(goneSheets));
  const { oldIds, continued, added } = matchSheets(
    state,
    [...goneSheets, ...sheets],
    sheetsOf(changed.map(([, entry]) => entry)),
  );
  const settings = boardSettings(state, old.id);
  const changeStrip = (strip: Strip): Strip => {
    const sheetId = strip["sheet-id"] ?? "";
    const [before, next] = [sheetById(state, sheetId), sheetById(state, continued.get(sheetId))];
    if (next) {
      // What was typed stays, but for what somebody has typed on the later version since.
      const isEarlier = earlierSheetIds(state, sheetId).includes(next.id);
      const [first, other] = isEarlier ? [before, next] : [next, before];
      const duration = first?.["shoot-duration"] ?? other?.["shoot-duration"];
      const now = [settings, { ...next, "shoot-duration": duration }] as const;
      return withEstimate(strip, [settings, before], now, {
        "sheet-id": next.id,
        ...(goneIds.has(sheetId) && { "omitted?": false }),
      });
    }
    return oldIds.has(sheetId) ? { ...strip, "omitted?": true } : strip;
  };
  const boards = state.document?.schedule?.boards ?? [];
  const isMain = Boolean(old["main?"]);
  /** A scene's sheet in the first version that has the scene. */
  const firstSheetId = (id: ParagraphId): ParagraphId => {
    const sheet = sheetById(state, id);
    const isSame = (each: Sheet) => sceneKey(each) === sceneKey(sheet!);
    return (sheet?.["scene-id"] && everySheet(state).find(isSame)?.id) || id;
  };
  const made = copyBoardOps(state, old, {
    fields: { "script-entries": wanted, "created-at": now, ...(isMain && { "main?": true }) },
    after: boards[boards.indexOf(old.id) - 1],
    changeStrip,
    addedSheetIds: added,
    // Also when only one of them knows of the latest publishing.
    idFrom: (id) => idOnNextBoard(old, firstSheetId(id)),
  });
  const retired = setFieldsOps(old, {
    label: freeLabel(state, `${old.label?.t ?? ""} - ${formatDateShort(calendarDateOf(today))}`),
    "upgraded?": true,
    "upgraded-to": made["board-id"],
    ...(isMain && { "main?": false }),
  });
  return { ...made, ops: [...made.ops, ...retired] };
}
