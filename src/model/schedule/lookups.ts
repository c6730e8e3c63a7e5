// What the papers that are made from a schedule ask of it: call sheets, sides, shot lists, filters.
import { entries, lookup, size, type ValueSet } from "@model/data";
import type { HoldsDocument } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { formatSceneNumber } from "@model/document/screenplay/scene-number";
import { tagOfKind } from "@model/production/tags";
import type { ProductionTag, TagId } from "@model/production/types";
import type { Derived, ScheduleAnalysis } from "./derivation/result";
import {
  dayById,
  dayStripIds,
  documentSettings,
  isStrip,
  itemsOf,
  rowById,
  scheduleItem,
  sheetById,
  shotStrips,
} from "./document";
import type { Day, DayNotice, IsoDate, KeyContact, Sheet, Strip, Weather } from "./types";

type MaybeId = ParagraphId | null | undefined;

/** Publishing has written the number as its script shows it. */
export const sceneNumberText = (sheet: Sheet | undefined): string =>
  sheet?.["scene-number"] ? formatSceneNumber(sheet["scene-number"], null) : "";

/** The number of its scene, else its place, from 1. */
export const sheetNumberText = (sheet: Sheet | undefined, place: number | undefined): string =>
  sceneNumberText(sheet) || String(place ?? "");

/**
 * A strip's own number, else that of its scene, else the place of its sheet, from 1. A piece of a split strip has a
 * letter after it: b at the first split.
 */
export const stripNumber = (strip: Strip, sheet: Sheet | undefined, place: number, splitDepth: number) => ({
  number: strip["strip-number"] ?? sheetNumberText(sheet, place),
  letter: splitDepth > 0 ? String.fromCharCode(97 + splitDepth) : "",
});

export const sheetSceneNumberLabel = (sheet: Sheet): string =>
  sceneNumberText(sheet) || (sheet["manually-created?"] ? "Manual" : "–");

/** "[12]", or "[2 - 12]" with the episode. */
export function stripNumberLabel(
  item: { readonly "strip-number"?: string | null; readonly "episode-number"?: number | null },
  withEpisode: boolean,
): string {
  const episode = withEpisode ? item["episode-number"] : undefined;
  return `[${typeof episode === "number" ? `${episode} - ` : ""}${item["strip-number"] ?? ""}]`;
}

/** The sheet that a row of a table stands for. */
export function sheetOfRow(state: HoldsDocument, id: MaybeId): Sheet | undefined {
  const item = scheduleItem(state, id);
  return sheetById(state, item?.kind === ":schedule/strip" ? item["sheet-id"] : id);
}

/** What a heading says of a day, as "Day 3 of 12 - Monday, March 15, 2027" in the writer's language. */
export type DayHeading = Pick<Derived, "day-number" | "total-days" | "date">;

export const dayHeading = ({ "day-number": number, "total-days": total, date }: Derived): DayHeading => ({
  "day-number": number,
  "total-days": total,
  date,
});

const numberedDay = (number: number): string => `Day ${number}`;

/** The day's own title, else its number. */
export const dayLabelText = (day: Day | undefined, index: number, numbered = numberedDay): string =>
  day?.label?.t.trim() || day?.content?.t.trim() || numbered(index + 1);

const daySheets = (state: HoldsDocument, dayId: MaybeId): readonly Sheet[] =>
  itemsOf(
    state,
    shotStrips(state, dayId).flatMap((strip) => strip["sheet-id"] ?? []),
    sheetById,
  );

export type SceneRef = {
  readonly "scene-id": ParagraphId;
  readonly "snapshot-id": string;
  readonly "script-id": string;
};

/** One for each strip that is shot on the day and comes from a script. */
export const daySceneRefs = (state: HoldsDocument, dayId: MaybeId): readonly SceneRef[] =>
  daySheets(state, dayId).flatMap(({ "scene-id": scene, "snapshot-id": snapshot, "script-id": script }) =>
    scene && snapshot && script ? [{ "scene-id": scene, "snapshot-id": snapshot, "script-id": script }] : [],
  );

export const daySheetIds = (state: HoldsDocument, dayId: MaybeId): readonly ParagraphId[] => [
  ...new Set(daySheets(state, dayId).map(({ id }) => id)),
];

export const dayDepartmentNotes = (state: HoldsDocument, dayId: MaybeId) =>
  Array.from(entries(dayById(state, dayId)?.["department-notes"])).flatMap(([name, note]) =>
    note ? [{ name, note }] : [],
  );

export const dayNotice = (state: HoldsDocument, dayId: MaybeId): DayNotice =>
  dayById(state, dayId)?.notice ?? {};

/** Whether more goes with this day than its place on the board: banners, or what its call sheet says. */
export function dayHoldsMore(state: HoldsDocument, dayId: MaybeId): boolean {
  const { title, message } = dayNotice(state, dayId);
  const { note, "cast-calls": calls, "call-sheet-template-id": ownSheet } = dayById(state, dayId) ?? {};
  return Boolean(
    title ||
      message ||
      note ||
      ownSheet ||
      dayDepartmentNotes(state, dayId).length ||
      (calls && size(calls)) ||
      itemsOf(state, dayStripIds(state, dayId), rowById).some((row) => !isStrip(row)),
  );
}

export const daySettingOrDefault = (state: HoldsDocument, dayId: MaybeId): unknown =>
  dayById(state, dayId)?.["day-setting"] ?? documentSettings(state)["day-setting"];

export const dayKeyContacts = (state: HoldsDocument, dayId: MaybeId): readonly KeyContact[] =>
  dayById(state, dayId)?.["key-contacts"] ?? state.document?.format?.schedule?.["key-contacts"] ?? [];

/** Nothing when the forecast was fetched for another date than the day has now. */
export const dayWeather = (day: Day | undefined, date: IsoDate | undefined): Weather =>
  day?.weather && (day.weather.date ?? date) === date ? day.weather : {};

export const dashIfBlank = (text: string | null | undefined): string => text || "-";

export const setCategoryTag = <Tag extends Pick<ProductionTag, "kind">>(
  tags: readonly Tag[],
): Tag | undefined => tagOfKind(tags, ":tag/set");

/** The chosen resources under their categories, both in the order shown. */
export function tagFilterGroups(
  tags: readonly ProductionTag[],
  byTag: ScheduleAnalysis["tags"] | undefined,
  selected: ValueSet<ParagraphId>,
): readonly (readonly [TagId, readonly ParagraphId[]])[] {
  return tags
    .filter((tag) => !tag["disabled?"])
    .map(
      ({ id }) =>
        [id, (lookup(byTag, id)?.["resource-ids"] ?? []).filter((each) => selected.has(each))] as const,
    )
    .filter(([, ids]) => ids.length > 0);
}

export const tagFilterResourceIds = (...args: Parameters<typeof tagFilterGroups>): readonly ParagraphId[] =>
  tagFilterGroups(...args).flatMap(([, ids]) => ids);

export const nextShootDay = (dayIds: readonly ParagraphId[], position: number): ParagraphId | undefined =>
  dayIds[position + 1];

/** The last day when this one isn't among them. */
export function previousShootDay(
  dayIds: readonly ParagraphId[],
  dayId: ParagraphId,
): ParagraphId | undefined {
  const position = dayIds.indexOf(dayId);
  return position < 0 ? dayIds.at(-1) : dayIds[position - 1];
}
