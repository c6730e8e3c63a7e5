// What the tables, the inspector and the papers show of a strip or sheet, one value for each column.
import { type Keyword, lookup } from "@model/data";
import { pageEighthsLabel } from "@model/document/screenplay/page-eighths";
import { isInside, sceneSetName } from "@model/document/screenplay/scene-heading";
import { capitalised, titleCase } from "@model/document/text-patterns";
import { type Derived, derivedOf, type ScheduleAnalysis } from "./derivation/result";
import { plainLabel, sheetById } from "./document";
import { sheetNumberText } from "./lookups";
import { type HoldsScripts, scriptEpisode } from "./strip-lists";
import type { Resource, ScheduleSettings, Sheet, Strip } from "./types";
import {
  complexityWithPages,
  estimatedMinutes,
  stripLineCount,
  stripSetupMinutes,
  stripShootDuration,
  stripShotCount,
  type TimeOfDayClass,
  timeOfDayClass,
} from "./values";

export type SlugKey = readonly [place: ":int" | ":ext", time: TimeOfDayClass];

export type RowValues = {
  /** With the letter of a split. */
  readonly "strip-number": string;
  readonly sheet: string;
  readonly "episode-number": number | undefined;
  readonly ie: string | undefined;
  readonly set: string | undefined;
  readonly time: string | undefined;
  readonly "script-day": string | undefined;
  readonly "setup-time": number;
  /** An estimate until somebody types it. */
  readonly "shoot-duration": number;
  readonly "estimated-time": number | undefined;
  readonly "screen-time": number | undefined;
  readonly shots: number;
  /** "2 3/8", " 3/8" or "3". */
  readonly pages: string;
  readonly cast: string | undefined;
  readonly synopsis: string | undefined;
  readonly "slug-key": SlugKey | undefined;
  readonly "line-count": number;
  /** The number as it is typed, without the letter. */
  readonly "bare-number": string;
};

/** A sheet, or with `strip` one of its strips. `derived` belongs to the strip where there is one. */
export type Scene = {
  readonly sheet: Sheet | undefined;
  readonly sheetDerived: Derived;
  readonly strip?: Strip;
  readonly derived: Derived;
  /** Its script may have been numbered anew since the sheet was published. */
  readonly episode: number | undefined;
};

/** Scripts write the names of cast and sets in capitals, lists don't. */
export const hasTitleCase = (resource: Resource | undefined): boolean =>
  resource?.["tag-kind"] === ":tag/cast" || resource?.["tag-kind"] === ":tag/set";

export function resourceName(resource: Resource | undefined): string {
  const name = plainLabel(resource) ?? "";
  return hasTitleCase(resource) ? titleCase(name) : name;
}

function slugKeyOf(place: string | undefined, time: string | undefined): SlugKey | undefined {
  const timeClass = timeOfDayClass(time);
  return place !== undefined && timeClass ? [isInside(place) ? ":int" : ":ext", timeClass] : undefined;
}

export function rowValues(
  settings: ScheduleSettings,
  { sheet, sheetDerived, strip, derived, episode }: Scene,
): RowValues {
  const parts = sheet?.["scene-parts"];
  const place = strip?.ie ?? sheet?.ie ?? parts?.["scene/ie"] ?? undefined;
  const time = strip?.time ?? sheet?.time ?? parts?.["scene/time-of-day"] ?? undefined;
  const sheetNumber = sheetNumberText(sheet, sheetDerived["sheet-index"]);
  const number = strip?.["strip-number"] ?? sheetNumber;
  const lines = stripLineCount(sheet, strip);
  return {
    "strip-number": `${number}${derived["split-letter"] ?? ""}`,
    "bare-number": number,
    sheet: sheetNumber,
    "episode-number": episode ?? sheet?.["episode-number"] ?? undefined,
    ie: place && capitalised(place),
    set: derived["set-name"] ?? sheetDerived["set-name"] ?? ((parts && sceneSetName(parts)) || undefined),
    time: time && capitalised(time),
    "script-day": strip?.["script-day"] ?? sheet?.["script-day"] ?? undefined,
    "setup-time": stripSetupMinutes(sheet, strip),
    "shoot-duration": stripShootDuration(settings, sheet, strip),
    "estimated-time": estimatedMinutes(settings, complexityWithPages(sheet, strip)),
    "screen-time": strip?.["screen-time"] ?? sheet?.["screen-time"] ?? undefined,
    shots: stripShotCount(sheet, strip),
    pages: pageEighthsLabel(lines, { "ascii?": true }) ?? "",
    "line-count": lines,
    cast: (derived["cast-ids"] ?? sheetDerived["cast-ids"])?.join(", "),
    synopsis: strip?.["scene-synopsis"] ?? sheet?.["scene-synopsis"] ?? sheet?.synopsis ?? undefined,
    "slug-key": slugKeyOf(place, time),
  };
}

export function sceneOf(
  state: HoldsScripts,
  analysis: ScheduleAnalysis | undefined,
  item: Strip | Sheet,
): Scene {
  const derived = derivedOf(analysis, item.id);
  const sheet = item.kind === ":schedule/sheet" ? item : sheetById(state, item["sheet-id"]);
  const episode = scriptEpisode(state, sheet?.["script-id"] ?? "");
  if (item.kind === ":schedule/sheet") return { sheet, sheetDerived: derived, derived, episode };
  return { sheet, sheetDerived: derivedOf(analysis, sheet?.id), strip: item, derived, episode };
}

export const columnValue = (values: RowValues, column: Keyword): string | number | undefined =>
  // Safe: a column that has no value gives nothing.
  lookup(values, column as ":cast" | ":shots");
