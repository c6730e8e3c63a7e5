/*
 * Turns a document's schedule into derived tables and, on later runs, tells only which entries
 * differ from the run before. A run gathers the resources, then the sheets, then each board's
 * input, and keeps an earlier object when what it was made from is unchanged. That reuse lets
 * `changesOf` skip by identity whatever was kept; the rest is compared with the last result
 * through `equal`. The changes are then merged into the held result, so `last` and `result` have
 * to move together.
 */
import { type Dict, dict, entries, equal, lookup, putAll, remove } from "@model/data";
import type { Document, HoldsDocument } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import {
  boardSettings,
  itemsOf,
  rowById,
  scheduleBoards,
  scheduleResources,
  sheetPlaces,
  splitDepth,
  stripById,
} from "../document";
import { indexResources, type ResourceIndex, sheetNeeds } from "../resources";
import type { Banner, Board, Strip } from "../types";
import {
  type BoardInput,
  type BoardResult,
  boardDerivation,
  type KnownSheet,
  type StripInput,
} from "./board";
import { emptyScheduleAnalysis, type ScheduleAnalysis } from "./result";
import { sheetDerivation } from "./sheet";

type Tables = Omit<ScheduleAnalysis, "sheet-ids">;
type WithGone<Table> = Table extends Dict<infer Key, infer Value> ? Dict<Key, Value | null> : never;

/** The entries that differ from the last result, each whole; null for one that is gone. */
export type ScheduleChanges = { readonly [Name in keyof Tables]?: WithGone<Tables[Name]> } & {
  readonly "sheet-ids"?: ScheduleAnalysis["sheet-ids"];
};

function withChanges<Key, Value>(
  table: Dict<Key, Value>,
  changes: Dict<Key, Value | null> | undefined,
): Dict<Key, Value> {
  // Returns the very same table when nothing changed, so its identity survives the merge.
  if (!changes) return table;
  const [kept, gone]: [[Key, Value][], Key[]] = [[], []];
  for (const [key, value] of entries(changes)) {
    if (value === null) gone.push(key);
    else kept.push([key, value]);
  }
  // With a and b in the table and changes of a: null and c: 3, c is put in first and then a is
  // removed, which leaves b and c.
  return gone.reduce((left, key) => remove(left, key), putAll(table, kept));
}

/**
 * An empty `sheet-ids` list still replaces the old one, because `??` falls back only on null and
 * undefined.
 */
export const mergeScheduleChanges = (
  before: ScheduleAnalysis,
  changes: ScheduleChanges,
): ScheduleAnalysis => ({
  "sheet-ids": changes["sheet-ids"] ?? before["sheet-ids"],
  paragraphs: withChanges(before.paragraphs, changes.paragraphs),
  scenes: withChanges(before.scenes, changes.scenes),
  tags: withChanges(before.tags, changes.tags),
  boards: withChanges(before.boards, changes.boards),
  dates: withChanges(before.dates, changes.dates),
  resources: withChanges(before.resources, changes.resources),
});

/** Gathers what differs in one table. */
class Differences<Key, Value> {
  private readonly found: [Key, Value | null][] = [];
  constructor(private readonly before: Dict<Key, Value>) {}

  set(key: Key, value: Value | undefined): void {
    // An undefined value means that the entry is gone. It is stored as null, which `withChanges`
    // later reads as a removal.
    if (!equal(lookup(this.before, key), value)) this.found.push([key, value ?? null]);
  }
  /** The part of the table that had the old keys is now this. */
  replace<Own>(oldKeys: Iterable<Own>, now: ReadonlyMap<Own, Value>, keyOf: (own: Own) => Key): void {
    // Without this pass, entries of a deleted board or resource would stay in the result, since
    // the second loop sees only what exists now.
    for (const own of oldKeys) if (!now.has(own)) this.set(keyOf(own), undefined);
    for (const [own, value] of now) this.set(keyOf(own), value);
  }
  replaceAll(now: ReadonlyMap<Key, Value>): void {
    this.replace(
      Array.from(entries(this.before), ([key]) => key),
      now,
      (key) => key,
    );
  }
  get changes(): Dict<Key, Value | null> | undefined {
    return this.found.length > 0 ? dict(this.found) : undefined;
  }
}

/**
 * Compares items by identity and in order: [a, b] and [b, a] differ, and so does a list holding an
 * equal copy of a.
 */
const isSameList = <T>(a: readonly T[], b: readonly T[]) =>
  a.length === b.length && a.every((item, k) => item === b[k]);

type Sheets = ReadonlyMap<ParagraphId, KnownSheet>;

/**
 * `before` may be passed only if it was built with this same `resources`, because the kept `needs`
 * were worked out from that index.
 */
function indexSheets(state: HoldsDocument, resources: ResourceIndex, before: Sheets | undefined): Sheets {
  const sheets = new Map<ParagraphId, KnownSheet>();
  for (const [sheet, index] of sheetPlaces(state)) {
    const known = before?.get(sheet.id);
    // The index counts too: a sheet that moves from place 3 to place 4 gets a new entry although
    // its paragraph is the same object.
    const isSame = known?.sheet === sheet && known.index === index;
    sheets.set(sheet.id, isSame ? known : { sheet, index, needs: sheetNeeds(resources, sheet) });
  }
  // Handing back the old map itself lets `changesOf` tell with one identity check that no sheet
  // was added, removed, moved or edited.
  return before && isSameList([...before.values()], [...sheets.values()]) ? before : sheets;
}

function boardInput(
  state: HoldsDocument,
  board: Board,
  resources: ResourceIndex,
  sheets: Sheets,
): BoardInput {
  const inputOf = (strip: Strip): StripInput => ({
    kind: "strip",
    strip,
    known: sheets.get(strip["sheet-id"] ?? ""),
    depth: splitDepth(state, strip),
  });
  const unplaced: (StripInput | Banner)[] = itemsOf(state, board["inbox-order"], stripById).map(inputOf);
  const days: BoardInput["days"][number][] = [];
  // `items` is first the same array as `unplaced`, so rows that stand before the first day join
  // the inbox strips. Each day then starts a new array, which is already in `days` while it fills.
  // An inbox of s1 and an order of s2, day, s3 give s1 and s2 unplaced, and s3 on the day.
  let items = unplaced;
  for (const row of itemsOf(state, board["board-order"], rowById)) {
    if (row.kind === ":schedule/day") {
      items = [];
      days.push({ day: row, items });
    } else items.push(row.kind === ":schedule/strip" ? inputOf(row) : row);
  }
  return { board, settings: boardSettings(state, board.id), resources, unplaced, days };
}

function tagsOf({ all }: ResourceIndex) {
  const tags = new Map<string, { "resource-ids": ParagraphId[] }>();
  for (const { id, "tag-id": tagId } of all) {
    if (tagId) tags.set(tagId, { "resource-ids": [...(tags.get(tagId)?.["resource-ids"] ?? []), id] });
  }
  return tags;
}

/**
 * A later sheet of the same scene overwrites an earlier one. The map runs from the oldest version
 * to the newest and then to the sheets made by hand, so the last of these wins.
 */
function scenesOf(sheets: Sheets) {
  const scenes = new Map<ParagraphId, { "sheet-id": ParagraphId }>();
  for (const [id, { sheet }] of sheets)
    if (sheet["scene-id"]) scenes.set(sheet["scene-id"], { "sheet-id": id });
  return scenes;
}

/** All that a board's result depends on, beside the document's settings. */
function groundsOf({ board, resources, unplaced, days }: BoardInput): readonly unknown[] {
  // A strip adds its sheet entry and split depth besides itself, so the board is derived anew when
  // its sheet is edited or a strip further up its chain of splits changes. A banner adds only its
  // duration, so other edits to it keep the board's result.
  const grounds: unknown[] = [board, resources];
  const add = (items: BoardInput["unplaced"]) => {
    for (const item of items)
      if (item.kind === "strip") grounds.push(item.strip, item.known, item.depth);
      else grounds.push(item["shoot-duration"]);
  };
  add(unplaced);
  for (const { day, items } of days) {
    grounds.push(day);
    add(items);
  }
  return grounds;
}

type KeptBoard = BoardResult & { readonly grounds: readonly unknown[] };

type Run = {
  readonly document: Document | null | undefined;
  readonly resources: ResourceIndex;
  readonly sheets: Sheets;
  readonly boards: ReadonlyMap<ParagraphId, KeptBoard>;
};

/** Derives a schedule again and again. What stands on paragraphs that are the same objects as before is kept. */
export class ScheduleDerivation {
  private last: Run | undefined;
  private result = emptyScheduleAnalysis;

  get analysis(): ScheduleAnalysis {
    return this.result;
  }

  /** Brings `analysis` up to date and tells what has changed in it. */
  run(state: HoldsDocument): ScheduleChanges {
    // Documents are told apart by identity, so an edit has to make a new document object. Checking
    // `last` first lets the first run through even when the document is undefined.
    if (this.last && this.last.document === state.document) return {};
    const run = this.derive(state);
    // Has to come before the two assignments below, because it compares the new run with the old
    // `last` and `result`.
    const changes = this.changesOf(run);
    this.last = run;
    this.result = mergeScheduleChanges(this.result, changes);
    return changes;
  }

  private derive(state: HoldsDocument): Run {
    const { last } = this;
    const { document } = state;
    const all = scheduleResources(state);
    // Keeping the old index matters beyond its cost: sheets, boards and tags all check its
    // identity to decide whether they can be kept.
    const resources = last && isSameList(last.resources.all, all) ? last.resources : indexResources(all);
    const sheets = indexSheets(state, resources, resources === last?.resources ? last.sheets : undefined);
    const boards = new Map<ParagraphId, KeptBoard>();
    for (const board of scheduleBoards(state)) {
      const input = boardInput(state, board, resources, sheets);
      // The inherited settings live in the document's format and reach the board through
      // `boardSettings`, so the format is one of the grounds as well.
      const grounds = [document?.format, ...groundsOf(input)];
      const known = last?.boards.get(board.id);
      boards.set(
        board.id,
        known && isSameList(known.grounds, grounds) ? known : { ...boardDerivation(input), grounds },
      );
    }
    return { document, resources, sheets, boards };
  }

  private changesOf({ resources, sheets, boards }: Run): ScheduleChanges {
    const { last, result } = this;
    const paragraphs = new Differences(result.paragraphs);
    const summaries = new Differences(result.boards);
    const dates = new Differences(result.dates);
    const uses = new Differences(result.resources);
    const staleSheets = new Set<ParagraphId>();
    // Takes the ids of both runs, so that a board that was removed is visited and its entries are
    // recorded as gone.
    for (const id of new Set([...(last?.boards.keys() ?? []), ...boards.keys()])) {
      const [old, now] = [last?.boards.get(id), boards.get(id)];
      if (old === now) continue;
      paragraphs.replace(old?.paragraphs.keys() ?? [], now?.paragraphs ?? new Map(), (key) => key);
      uses.replace(old?.resources.keys() ?? [], now?.resources ?? new Map(), (key) => [id, key] as const);
      summaries.set(id, now?.summary);
      dates.set(id, now && dict(now.dates));
      // Sheets of the old result count too: one whose last strip left the board appears only
      // there, yet its strip and board lists must shrink.
      for (const each of [old, now])
        for (const sheetId of each?.sheets.keys() ?? []) staleSheets.add(sheetId);
    }

    const scenes = new Differences(result.scenes);
    const tags = new Differences(result.tags);
    const sheetIds = sheets === last?.sheets ? result["sheet-ids"] : [...sheets.keys()];
    const isBoardOrderSame = isSameList([...(last?.boards.keys() ?? [])], [...boards.keys()]);
    if (sheets !== last?.sheets || !isBoardOrderSame) {
      scenes.replaceAll(scenesOf(sheets));
      // A new board order makes every sheet stale, even if each board was kept, because a sheet
      // lists its boards and strips in that order.
      for (const id of new Set([...result["sheet-ids"], ...sheetIds]))
        if (!isBoardOrderSame || sheets.get(id) !== last?.sheets.get(id)) staleSheets.add(id);
    }
    for (const id of staleSheets) {
      // A sheet that no longer exists gives undefined here, which removes its derived fields.
      const known = sheets.get(id);
      paragraphs.set(id, known && sheetDerivation(known, boards));
    }
    if (resources !== last?.resources) tags.replaceAll(tagsOf(resources));
    return {
      paragraphs: paragraphs.changes,
      boards: summaries.changes,
      dates: dates.changes,
      resources: uses.changes,
      scenes: scenes.changes,
      tags: tags.changes,
      "sheet-ids": isSameList(sheetIds, result["sheet-ids"]) ? undefined : sheetIds,
    };
  }
}

/**
 * Shared by all callers of `scheduleAnalysis`, so repeated calls with the same document cost only
 * an identity check.
 */
const own = new ScheduleDerivation();

/** The whole result for the document as it is now, for whoever can't wait for the analyzer. */
export function scheduleAnalysis(state: HoldsDocument): ScheduleAnalysis {
  own.run(state);
  return own.analysis;
}
