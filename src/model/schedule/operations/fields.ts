// Typed values become stored ones here, so that nothing of a wrong shape is ever sent.
import { equal, getIn, keywordOf, lookup, setOf } from "@model/data";
import type { HoldsDocument } from "@model/document/paragraph";
import { fieldPath } from "@model/document/paragraph-text";
import { type Field, isRichText, type ParagraphId } from "@model/document/rich-text";
import { asTyped } from "@model/operations/making/paragraph-ops";
import { fieldOf } from "@model/operations/pairs/field-pairs";
import { toIsoDate } from "../dates";
import { scheduleAnalysis } from "../derivation/derive";
import { derivedOf } from "../derivation/result";
import {
  boardById,
  boardDays,
  boardSettings,
  boardStripIds,
  documentSettings,
  isStrip,
  itemsOf,
  mainBoard,
  scheduleBoards,
  scheduleItem,
  settingsPath,
  sheetById,
  sheetsInUse,
  shotStrips,
  stripById,
  withoutOldBoards,
} from "../document";
import { dayWeather } from "../lookups";
import { needsOf, resourceIndexOf, travelMinutes } from "../resources";
import type { Day, IsoDate, SettingKey, Sheet, Strip } from "../types";
import {
  DEFAULT_TRAVEL_MINUTES,
  parseClock,
  parseCount,
  parseDuration,
  parsePageCount,
  stripSetupMinutes,
  withEstimate,
} from "../values";
import { keyPath, type Ops, setDocumentPathsOps, setFieldsOps, setPathsOps } from "./basics";
import { movingTimeOps } from "./resource-links";
import { previousStrip, stripsOfSheet } from "./rows";

/** What a typed text should have been. */
export type Expected = "duration" | "number" | "pages" | "date";

export type Edit = { readonly ops: Ops } | { readonly expected: Expected };

type Format = Expected | "clock" | "text" | "words" | "rich-text" | "whole-number";

const formatsOf = (format: Format, names: string) =>
  names.split(" ").map((name) => [`:${name}`, format] as const);

/** By the last key of the field. */
const formats = new Map<string, Format>([
  ...formatsOf("duration", "setup-time shoot-duration travel-time"),
  ...formatsOf("clock", "start length crew-call sunrise sunset day-start day-length base-minutes-per-page"),
  ...formatsOf("number", "screen-time"),
  ...formatsOf("whole-number", "shots quantity"),
  ...formatsOf("pages", "pages"),
  ...formatsOf("date", "shooting-date"),
  ...formatsOf("words", "scene-synopsis scene-heading synopsis note"),
  ...formatsOf("text", "time ie script-day strip-number high low conditions"),
  ...formatsOf("text", "address role department contact-id call-sheet-template-id availability-status"),
  ...formatsOf("rich-text", "content label notes description call-at pickup-at hmw-at blk-rhs-at remarks"),
]);

type Reading = { readonly value: unknown } | { readonly expected: Expected };

const orExpected = (value: unknown, expected: Expected): Reading =>
  value === undefined ? { expected } : { value };

/** Nothing typed gives undefined, which takes the value away. */
function read(format: Format, typed: unknown): Reading {
  if (format === "rich-text") return { value: isRichText(typed) ? typed : { t: String(typed ?? "") } };
  if (typed === null || typed === undefined || typed === "") return { value: undefined };
  switch (format) {
    case "text":
    case "words":
      return { value: String(typed) };
    case "duration":
      return orExpected(parseDuration(typed), format);
    case "clock":
      return orExpected(parseClock(typed), "duration");
    case "number":
      return orExpected(parseCount(typed), format);
    case "whole-number":
      return orExpected(Number.isInteger(parseCount(typed)) ? parseCount(typed) : undefined, "number");
    case "date":
      // Safe: what is no date gives none.
      return orExpected(toIsoDate(typed as IsoDate), format);
    case "pages": {
      const count = parsePageCount(typed);
      return count.status === ":invalid"
        ? { expected: format }
        : { value: count.status === ":ok" ? count["line-count"] : undefined };
    }
  }
}

/** The sets between which the company moves to reach a strip. */
export function travelSets(state: HoldsDocument, stripId: ParagraphId) {
  const [left, reached] = [previousStrip(state, stripId)?.id, stripId].map((id) => needsOf(state, id).set);
  return left && reached ? { left, reached } : undefined;
}

/** How often the company goes this way, on all days of all versions that are in use. They share its time. */
export function countMoves(
  state: HoldsDocument,
  { left, reached }: NonNullable<ReturnType<typeof travelSets>>,
): number {
  const index = resourceIndexOf(state);
  const days = scheduleBoards(withoutOldBoards(state)).flatMap(({ id }) => boardDays(state, id));
  return days.reduce((count, day) => {
    const sets = shotStrips(state, day.id).map((strip) => needsOf(state, strip.id, index).set?.id);
    return count + sets.filter((id, place) => id === reached.id && sets[place - 1] === left.id).length;
  }, 0);
}

/** What is typed on a strip of the main schedule in these fields becomes its sheet's too, while that has nothing else. */
const seededFields: readonly unknown[] = [
  ":setup-time",
  ":time",
  ":screen-time",
  ":shots",
  ":ie",
  ":shoot-duration",
];

/** The sheets of the scene that have the same in this field: another time that was typed for a newer version stays. */
function sceneSheets(state: HoldsDocument, sheet: Sheet, field: Field): readonly Sheet[] {
  const typedOn = (each: Sheet) => getIn(each, fieldPath(field)) ?? null;
  return sheetsInUse(state, sheet).filter((each) => equal(typedOn(each), typedOn(sheet)));
}

function stripOps(state: HoldsDocument, strip: Strip, field: Field, value: unknown): Ops {
  const sheet = seededFields.includes(field) ? sheetById(state, strip["sheet-id"]) : undefined;
  // Safe: the list above names fields of both.
  const [own, before] = [sheet, strip].map((each) => lookup(each, field as ":shots") ?? undefined);
  // A correction follows, unless other pieces of the scene have their value from the sheet.
  const isGiven =
    own === before && stripsOfSheet(state, sheet?.id ?? "", strip["board-id"] ?? "").length === 1;
  // All versions share what their sheets say: what one tries out on a copy stays there.
  const main = mainBoard(state)?.id;
  const isTrial =
    strip["board-id"] !== main &&
    sheet !== undefined &&
    sheetsInUse(state, sheet).some((each) => stripsOfSheet(state, each.id, main).length > 0);
  const isSeeded = !isTrial && (own === undefined || isGiven);
  // Emptied, the strip would go on showing the number of its sheet.
  const isHidden = value === undefined && !isSeeded && typeof own === "number" && (before || own) === own;
  if (field === ":page-lines") {
    const shot = [boardSettings(state, strip["board-id"]), sheetById(state, strip["sheet-id"])] as const;
    // Safe: a count of pages is read as a number, or nothing.
    const next = withEstimate(strip, shot, shot, { "page-lines": value as number | undefined });
    return setFieldsOps(strip, next);
  }
  const ops = setPathsOps(strip, [[field, isHidden ? 0 : value]]);
  if (ops.length === 0 || !isSeeded || !sheet) return ops;
  return [...ops, ...sceneSheets(state, sheet, field).flatMap((each) => setPathsOps(each, [[field, value]]))];
}

/** The strips of a sheet follow it, but for those on which something else was typed. */
function followingStripsOps(state: HoldsDocument, sheet: Sheet, field: Field, value: unknown): Ops {
  const isPlanned = field === ":page-lines" || field === ":shoot-duration";
  // Safe: the list names fields of both.
  const before = seededFields.includes(field) ? (lookup(sheet, field as ":shots") ?? undefined) : undefined;
  if (!isPlanned && before === undefined) return [];
  const changed = isPlanned ? { ...sheet, [field.slice(1)]: value } : sheet;
  return scheduleBoards(state).flatMap(({ id }) => {
    const settings = boardSettings(state, id);
    return stripsOfSheet(state, sheet.id, id).flatMap((strip) => {
      if (isPlanned) return setFieldsOps(strip, withEstimate(strip, [settings, sheet], [settings, changed]));
      return lookup(strip, field as ":shots") === before ? setPathsOps(strip, [[field, value]]) : [];
    });
  });
}

/** What is typed takes the place of a forecast for another date. */
function weatherOps(state: HoldsDocument, day: Day, field: Field, value: unknown): Ops {
  const current = dayWeather(day, derivedOf(scheduleAnalysis(state), day.id).date);
  const old = current === day.weather ? [] : Object.keys(day.weather ?? {});
  const cleared = old.map((name) => [keyPath(":weather", keywordOf(name)), null] as const);
  return setPathsOps(day, [...cleared.filter(([key]) => !equal(key, field)), [field, value]]);
}

/** Stores what was typed into a cell of any item. A column that holds no value of its own writes nothing. */
export function editField(state: HoldsDocument, id: ParagraphId, column: Field, typed: unknown): Edit {
  const item = scheduleItem(state, id);
  const path = fieldPath(column);
  // A call sheet's cells name the text inside a field.
  const keys =
    path.length === 2 && path[1] === ":t" && formats.get(path[0]!) === "rich-text" ? path.slice(0, 1) : path;
  // An empty text stays, and hides what the resource says for all days. Undoing brings that back with null.
  if (item && keys[0] === ":cast-calls" && keys.length === 3)
    return { ops: setPathsOps(item, [[fieldOf(keys), typed === null ? null : String(typed ?? "")]]) };
  const format = keys[0] === ":department-notes" && keys.length === 2 ? "words" : formats.get(keys.at(-1)!);
  if (!item || !format) return { ops: [] };
  const reading = read(format, typed);
  if ("expected" in reading) return reading;
  const { value } = reading;
  const field = fieldOf(keys);
  if (field === ":travel-time") {
    const sets = travelSets(state, id);
    return {
      ops: sets ? movingTimeOps(sets.reached, sets.left.id, typeof value === "number" ? value : null) : [],
    };
  }
  if (item.kind === ":schedule/day" && keys[0] === ":weather")
    return { ops: weatherOps(state, item, field, value) };
  const stored = field === ":pages" ? ":page-lines" : field;
  const ops = isStrip(item)
    ? stripOps(state, item, stored, value)
    : item.kind === ":schedule/sheet"
      ? sceneSheets(state, item, stored).flatMap((sheet) => [
          ...setPathsOps(sheet, [[stored, value]]),
          ...followingStripsOps(state, sheet, stored, value),
        ])
      : setPathsOps(item, [[stored, value]]);
  return { ops: format === "words" ? asTyped(ops) : ops };
}

export function toggleTravelOps(state: HoldsDocument, stripId: ParagraphId): Ops {
  const sets = travelSets(state, stripId);
  if (!sets || sets.left === sets.reached) return [];
  return movingTimeOps(
    sets.reached,
    sets.left.id,
    travelMinutes(sets.left, sets.reached) > 0 ? 0 : DEFAULT_TRAVEL_MINUTES,
  );
}

const USUAL_SETUP_MINUTES = 60;

export function toggleSetupOps(state: HoldsDocument, stripId: ParagraphId): Ops {
  const strip = stripById(state, stripId);
  const minutes = stripSetupMinutes(sheetById(state, strip?.["sheet-id"]), strip);
  return setFieldsOps(strip, { "setup-time": minutes > 0 ? 0 : USUAL_SETUP_MINUTES });
}

/** A setting as a control gives it, as it is stored. */
function readSetting(key: SettingKey, typed: unknown): Reading {
  const format = formats.get(key);
  return format ? read(format, typed) : { value: typed ?? undefined };
}

/** The planned strips whose estimates change with the minutes that a page takes, on a board or in the document. */
function estimatesOps(state: HoldsDocument, boardId: ParagraphId | null | undefined, minutes?: number): Ops {
  const name = "base-minutes-per-page";
  return scheduleBoards(state)
    .filter((board) => (boardId ? board.id === boardId : typeof board.settings?.[name] !== "number"))
    .flatMap(({ id }) => {
      const before = boardSettings(state, id);
      const now = { ...before, [name]: minutes ?? (boardId ? documentSettings(state)[name] : undefined) };
      return itemsOf(state, boardStripIds(state, id), stripById).flatMap((strip) => {
        const sheet = sheetById(state, strip["sheet-id"]);
        return setFieldsOps(strip, withEstimate(strip, [before, sheet], [now, sheet]));
      });
    });
}

/** Sets one of a board's settings, or without a board one of the document's. */
export function editSetting(
  state: HoldsDocument,
  boardId: ParagraphId | null | undefined,
  key: SettingKey,
  typed: unknown,
): Edit {
  const reading = readSetting(key, typed);
  if ("expected" in reading) return reading;
  const { value } = reading;
  return {
    ops: [
      ...(boardId
        ? setPathsOps(boardById(state, boardId), [[keyPath(":settings", key), value]])
        : setDocumentPathsOps(state, [[keyPath(...settingsPath, key), value]])),
      // Safe: a length of time is read as minutes, or nothing.
      ...(key === ":base-minutes-per-page" ? estimatesOps(state, boardId, value as number | undefined) : []),
    ],
  };
}

/** Acts on the board's own list; without one, the document's applies again. */
export function toggleDayOffOps(state: HoldsDocument, boardId: ParagraphId, date: IsoDate): Ops {
  const board = boardById(state, boardId);
  const dates = board?.settings?.["day-offs"] ?? setOf<IsoDate>();
  const toggled = dates.has(date) ? dates.delete(date) : dates.add(date);
  return setPathsOps(board, [[keyPath(":settings", ":day-offs"), toggled.size > 0 ? toggled : null]]);
}
