// Readers go through the lists and skip what they don't know: a late edit can leave a remnant that stands in none.
import { dict, entries, lookup, mapValues, setIn } from "@model/data";
import { type Document, type HoldsDocument, type OrderPath, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type {
  Board,
  Day,
  Entry,
  Resource,
  Row,
  ScheduleItem,
  ScheduleLists,
  ScheduleSettings,
  ScriptEntries,
  Sheet,
  Strip,
} from "./types";

type MaybeId = ParagraphId | null | undefined;
type Ids = readonly ParagraphId[];
type OfKind<Kind> = Extract<ScheduleItem, { readonly kind: Kind }>;

export const schedulePath = (list: `:${Exclude<keyof ScheduleLists, "default-views">}`): OrderPath => [
  ":document",
  ":schedule",
  list,
];

export type BoardList = ":board-order" | ":inbox-order" | ":board-views" | ":dood-views" | ":calendar-views";

export const boardPath = (boardId: ParagraphId, list: BoardList): OrderPath => [
  ":document",
  ":paragraphs",
  boardId,
  list,
];

/** Where the document keeps the settings that boards inherit. */
export const settingsPath = [":format", ":schedule", ":settings"] as const;

export function scheduleItem(state: HoldsDocument, id: MaybeId): ScheduleItem | undefined {
  const paragraph = paragraphById(state, id);
  // Safe: the service lets nothing of another shape in under these kinds.
  return paragraph?.kind?.startsWith(":schedule/") ? (paragraph as unknown as ScheduleItem) : undefined;
}

const readerOf =
  <Kind extends ScheduleItem["kind"]>(kind: Kind) =>
  (state: HoldsDocument, id: MaybeId): OfKind<Kind> | undefined => {
    const item = scheduleItem(state, id);
    // Safe: the kind tells the type.
    return item?.kind === kind ? (item as OfKind<Kind>) : undefined;
  };

export const boardById = readerOf(":schedule/board");
export const dayById = readerOf(":schedule/day");
export const stripById = readerOf(":schedule/strip");
export const sheetById = readerOf(":schedule/sheet");
export const entryById = readerOf(":schedule/snapshot");
export const resourceById = readerOf(":schedule/resource");
export const groupById = readerOf(":schedule/group");

export function rowById(state: HoldsDocument, id: MaybeId): Row | undefined {
  const item = scheduleItem(state, id);
  const isRow =
    item?.kind === ":schedule/strip" || item?.kind === ":schedule/day" || item?.kind === ":schedule/banner";
  return isRow ? item : undefined;
}

/** The items of these ids that the reader finds, in their order. */
export function itemsOf<Item>(
  state: HoldsDocument,
  ids: Iterable<ParagraphId> | null | undefined,
  read: (state: HoldsDocument, id: ParagraphId) => Item | undefined,
): Item[] {
  const items: Item[] = [];
  for (const id of ids ?? []) {
    const item = read(state, id);
    if (item) items.push(item);
  }
  return items;
}

export const idsOf = (items: readonly { readonly id: ParagraphId }[]): Ids => items.map(({ id }) => id);

export const isStrip = (item: ScheduleItem | undefined): item is Strip => item?.kind === ":schedule/strip";

export const scheduleBoards = (state: HoldsDocument): readonly Board[] =>
  itemsOf(state, state.document?.schedule?.boards, boardById);

export const scheduleResources = (state: HoldsDocument): readonly Resource[] =>
  itemsOf(state, state.document?.schedule?.resources, resourceById);

/** Two schedulers can each make a main board at the same moment; the first counts. */
export const mainBoard = (state: HoldsDocument): Board | undefined =>
  scheduleBoards(state).find((board) => board["main?"]);

/** The board that was asked for while it is there, else the main one, else the first. */
export const boardToShow = (state: HoldsDocument, wantedId: MaybeId): Board | undefined =>
  boardById(state, wantedId) ?? mainBoard(state) ?? scheduleBoards(state)[0];

/** An update leaves the old board where it is. */
export function newestVersion(state: HoldsDocument, id: MaybeId): MaybeId {
  for (let board = boardById(state, id), seen = 0; board && seen < 1000; seen++) {
    const next = boardById(state, board["upgraded-to"]);
    if (!next) return board.id;
    board = next;
  }
  return id;
}

/** The newest version in the board's place, once an update has replaced it. */
export function replacementOf(state: HoldsDocument, id: MaybeId): ParagraphId | undefined {
  const newest = newestVersion(state, id);
  return newest && newest !== id ? newest : undefined;
}

/** The schedule without the boards that an update has replaced. */
export function withoutOldBoards<State extends HoldsDocument>(state: State): State {
  const current = scheduleBoards(state).filter((board) => !boardById(state, board["upgraded-to"]));
  return setIn(state, schedulePath(":boards"), idsOf(current));
}

export const boardOrder = (state: HoldsDocument, boardId: MaybeId): Ids =>
  boardById(state, boardId)?.["board-order"] ?? [];
export const inboxOrder = (state: HoldsDocument, boardId: MaybeId): Ids =>
  boardById(state, boardId)?.["inbox-order"] ?? [];

/** The inbox first; omitted strips too. */
export const boardStrips = (state: HoldsDocument, boardId: MaybeId): readonly Strip[] =>
  itemsOf(state, [...inboxOrder(state, boardId), ...boardOrder(state, boardId)], stripById);

export const boardStripIds = (state: HoldsDocument, boardId: MaybeId): Ids =>
  idsOf(boardStrips(state, boardId));

/** A sheet comes once for each of its strips. */
export const boardSheetIds = (state: HoldsDocument, boardId: MaybeId): Ids =>
  boardStrips(state, boardId).flatMap((strip) => strip["sheet-id"] ?? []);

export const boardDays = (state: HoldsDocument, boardId: MaybeId): readonly Day[] =>
  itemsOf(state, boardOrder(state, boardId), dayById);

export const boardDayIds = (state: HoldsDocument, boardId: MaybeId): Ids => idsOf(boardDays(state, boardId));

type DayGroup = { readonly "day-id": ParagraphId; readonly "board-order": Ids };

/** Each day with its strips and banners. What stands before the first day is in none. */
export function boardDayGroups(state: HoldsDocument, boardId: MaybeId): readonly DayGroup[] {
  const groups: { "day-id": ParagraphId; "board-order": ParagraphId[] }[] = [];
  for (const { id, kind } of itemsOf(state, boardOrder(state, boardId), rowById)) {
    if (kind === ":schedule/day") groups.push({ "day-id": id, "board-order": [] });
    else groups.at(-1)?.["board-order"].push(id);
  }
  return groups;
}

export type RowPlace = {
  readonly board: Board;
  readonly list: ":board-order" | ":inbox-order";
  readonly path: OrderPath;
  readonly order: Ids;
  readonly index: number;
};

/** The list in which a day, strip or banner stands now. */
export function placeOfRow(state: HoldsDocument, id: MaybeId): RowPlace | undefined {
  const row = rowById(state, id);
  if (!row) return undefined;
  const named = boardById(state, row["board-id"]);
  for (const board of named ? [named] : scheduleBoards(state)) {
    for (const list of [":board-order", ":inbox-order"] as const) {
      const order = lookup(board, list) ?? [];
      const index = order.indexOf(row.id);
      if (index >= 0) return { board, list, path: boardPath(board.id, list), order, index };
    }
  }
  return undefined;
}

/** The strips and banners of a day, omitted ones too. */
export const dayStripIds = (state: HoldsDocument, dayId: MaybeId): Ids =>
  boardDayGroups(state, placeOfRow(state, dayId)?.board.id).find((group) => group["day-id"] === dayId)?.[
    "board-order"
  ] ?? [];

/** The strips that are shot on a day. */
export const shotStrips = (state: HoldsDocument, dayId: MaybeId): readonly Strip[] =>
  itemsOf(state, dayStripIds(state, dayId), stripById).filter((strip) => !strip["omitted?"]);

const scheduleSettingKeys = [
  "working-days",
  "day-offs",
  "base-minutes-per-page",
  "shooting-date",
  "day-length",
  "day-start",
] as const satisfies readonly (keyof ScheduleSettings)[];

export const documentSettings = (state: HoldsDocument) => state.document?.format?.schedule?.settings ?? {};

/** The document's settings with these laid over them; what is null or missing hides nothing. */
export function settingsInForce(
  state: HoldsDocument,
  own: ScheduleSettings | null | undefined,
): ScheduleSettings {
  const inherited: ScheduleSettings = documentSettings(state);
  const pairs = scheduleSettingKeys.map((key) => [key, own?.[key] ?? inherited[key] ?? null] as const);
  return Object.fromEntries(pairs.filter(([, value]) => value !== null));
}

export const boardSettings = (state: HoldsDocument, boardId: MaybeId): ScheduleSettings =>
  settingsInForce(state, boardById(state, boardId)?.settings);

/** The published versions of a script, oldest first. */
export const scriptVersions = (state: HoldsDocument, scriptId: string): readonly Entry[] =>
  itemsOf(state, lookup(state.document?.scripts, scriptId)?.["entry-order"], entryById);

/** For a schedule from a file, which may name versions that it doesn't hold. */
export const withKnownVersions = (document: Document): Document =>
  document.scripts
    ? {
        ...document,
        scripts: mapValues(document.scripts, (_, scriptId) => ({
          "entry-order": scriptVersions({ document }, scriptId).map(({ id }) => id),
        })),
      }
    : document;

export const latestScriptEntries = (state: HoldsDocument): ScriptEntries =>
  dict(
    Array.from(entries(state.document?.scripts)).flatMap(([scriptId, script]) =>
      script["entry-order"].slice(-1).map((entryId) => [scriptId, entryId] as const),
    ),
  );

export const userSheetIds = (state: HoldsDocument): Ids => state.document?.schedule?.["user-sheets"] ?? [];

const pushTime = (entry: Entry): number => entry["pushed-at"]?.getTime() ?? 0;

const entriesInPushOrder = (state: HoldsDocument, ids: Iterable<ParagraphId>): readonly Entry[] =>
  itemsOf(state, ids, entryById).sort((a, b) => pushTime(a) - pushTime(b));

export const sheetsInPushOrder = (state: HoldsDocument, entryIds: Iterable<ParagraphId>): Ids =>
  entriesInPushOrder(state, entryIds).flatMap((entry) => entry.sheets ?? []);

/** Every version of every script, oldest first. */
export const allEntries = (state: HoldsDocument): readonly Entry[] =>
  entriesInPushOrder(
    state,
    Array.from(entries(state.document?.scripts)).flatMap(([, script]) => script["entry-order"]),
  );

/** The sheets of all versions, and those made by hand. */
export const everySheet = (state: HoldsDocument): readonly Sheet[] =>
  itemsOf(
    state,
    [...allEntries(state).flatMap((entry) => entry.sheets ?? []), ...userSheetIds(state)],
    sheetById,
  );

/** The sheets of each script's latest version, and those made by hand. */
export const allSheetIds = (state: HoldsDocument): Ids => [
  ...Array.from(entries(latestScriptEntries(state))).flatMap(([, id]) => entryById(state, id)?.sheets ?? []),
  ...userSheetIds(state),
];

/** The sheets that this one continues, the nearest first. */
export function earlierSheetIds(state: HoldsDocument, sheetId: ParagraphId): Ids {
  const chain = new Set([sheetId]);
  for (const id of chain) {
    const previous = sheetById(state, id)?.["previous-sheet-id"];
    if (previous) chain.add(previous);
  }
  return [...chain].slice(1);
}

/**
 * The sheet with the others of its scene that are in use: those of versions published since, and those that a board still
 * has. Publishing leaves the boards alone, and what is typed for a scene counts in all of them.
 */
export function sheetsInUse(state: HoldsDocument, sheet: Sheet): readonly Sheet[] {
  const boards = scheduleBoards(withoutOldBoards(state));
  const planned = new Set(boards.flatMap(({ id }) => boardSheetIds(state, id)));
  const earlier = earlierSheetIds(state, sheet.id).filter((id) => planned.has(id));
  const chain = new Set([sheet.id]);
  // A sheet always comes after the one that it continues.
  const later = everySheet(state).filter(({ id, "previous-sheet-id": previousId }) => {
    const isLater = Boolean(previousId && chain.has(previousId));
    if (isLater) chain.add(id);
    return isLater;
  });
  return [sheet, ...itemsOf(state, earlier, sheetById), ...later];
}

/** How many splits lie between the strip and the one that it was first part of. */
export function splitDepth(state: HoldsDocument, strip: Strip): number {
  if (!strip["split-from"]) return 0;
  const chain = new Set([strip.id]);
  for (const id of chain) {
    const parent = stripById(state, id)?.["split-from"];
    if (parent) chain.add(parent);
  }
  return chain.size - 1;
}

/** The name of a resource or group; nothing when it is blank. */
export const plainLabel = (item: Pick<Resource, "content"> | undefined): string | undefined =>
  item?.content?.t.trim() || undefined;

/** Each sheet with its place among those that came with it, from 1. */
export const sheetPlaces = (state: HoldsDocument): readonly (readonly [Sheet, number])[] =>
  [...allEntries(state).map(({ sheets }) => sheets), userSheetIds(state)].flatMap((ids) =>
    itemsOf(state, ids, sheetById).map((sheet, index) => [sheet, index + 1] as const),
  );
