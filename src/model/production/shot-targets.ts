// What shots are listed under: the scenes of a script, or the days and sheets of a schedule.

import { type Dict, dict, lookup } from "@model/data";
import { caseLanguage } from "@model/document/case-language";
import { capitalsOf } from "@model/document/letter-case";
import {
  type HoldsDocument,
  type NumberRecord,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { sceneNumberIn } from "@model/document/screenplay/scene-number";
import { boardDays, boardSheetIds, itemsOf, sheetById, sheetPlaces } from "@model/schedule/document";
import { dayLabelText, daySheetIds, sheetNumberText } from "@model/schedule/lookups";
import {
  type HoldsScripts,
  numberInSeries,
  scheduleSheets,
  scriptEpisode,
} from "@model/schedule/strip-lists";
import type { Sheet } from "@model/schedule/types";
import type { Breakdown } from "./breakdown";
import { groupBy } from "./group-by";
import { sceneOfShot, scriptShots, sheetShots, shotSubjectsText } from "./shots";
import type { Shot } from "./types";

export type ShotRow = {
  readonly "shot-id": ParagraphId;
  /** Its scene or sheet. */
  readonly "target-id": ParagraphId;
  readonly "target-heading": string;
  /** "12.3" is the third shot of scene 12. */
  readonly "shot-number": string;
  readonly "subjects-text": string;
};

export type ShotTarget = {
  readonly id: ParagraphId;
  readonly kind: ":scene" | ":day" | ":sheet" | ":no-scene";
  readonly heading: string;
  readonly rows: readonly ShotRow[];
  /** Of a day. */
  readonly "sheet-ids"?: readonly ParagraphId[];
};

function targetOf(
  state: HoldsDocument,
  head: Omit<ShotTarget, "rows">,
  number: string,
  shots: readonly Shot[],
): ShotTarget {
  const rows = shots.map((shot, index) => ({
    "shot-id": shot.id,
    "target-id": head.id,
    "target-heading": head.heading,
    "shot-number": `${number}.${index + 1}`,
    "subjects-text": shotSubjectsText(state, shot),
  }));
  return { ...head, rows };
}

const headingOf = (number: string, text: string): string => `${number} - ${text || "UNTITLED"}`;

/** Shots whose scene is gone come last, under the given heading. Those of an omitted scene come back with it. */
export function sceneTargets(
  state: HoldsDocument,
  breakdown: Breakdown,
  noScene: string,
  /** What the page shows at the scenes that have no number yet. */
  shownNumbers: Dict<ParagraphId, NumberRecord> = dict(),
): readonly ShotTarget[] {
  const scenes = orderParagraphs(state, null, [...breakdown["nav-items"].keys()]);
  const isAnyNumbered = scenes.some((scene) => scene["scene-number"]);
  const numberOf = (scene: Paragraph, position: number) => {
    const number = scene["scene-number"] ?? lookup(shownNumbers, scene.id);
    return number ? sceneNumberIn(state, number) : isAnyNumbered ? "?" : String(position + 1);
  };
  const shots = groupBy(scriptShots(state), (shot) => sceneOfShot(breakdown, shot));
  const targets = scenes.map((scene, position) => {
    const number = numberOf(scene, position);
    return targetOf(
      state,
      { id: scene.id, kind: ":scene", heading: headingOf(number, capitalsOf(scene, caseLanguage(state))) },
      number,
      shots.get(scene.id) ?? [],
    );
  });
  const omitted = new Set(orderParagraphs(state).map((each) => each["omitted-scene-id"]));
  const comesBack = ({ "scene-id": id }: Shot) => id && omitted.has(id) && paragraphById(state, id);
  const homeless = (shots.get(undefined) ?? []).filter((shot) => !comesBack(shot));
  return homeless.length > 0
    ? [...targets, targetOf(state, { id: "no-scene", kind: ":no-scene", heading: noScene }, "–", homeless)]
    : targets;
}

function sheetTarget(state: HoldsScripts, sheet: Sheet, place: number | undefined): ShotTarget {
  const episode = scriptEpisode(state, sheet["script-id"] ?? "") ?? sheet["episode-number"];
  const number = numberInSeries(state, sheetNumberText(sheet, place), episode);
  return targetOf(
    state,
    { id: sheet.id, kind: ":sheet", heading: headingOf(number, sheet["scene-heading"]?.toUpperCase() ?? "") },
    number,
    sheetShots(state, sheet.id),
  );
}

/** The days of a board, then each scene's sheet: the one that the board has, else the latest. */
export function scheduleTargets(
  state: HoldsScripts,
  boardId: ParagraphId | undefined,
  numberedDay: (number: number) => string,
): readonly ShotTarget[] {
  const onBoard = itemsOf(state, new Set(boardSheetIds(state, boardId)), sheetById);
  const sceneKey = (sheet: Sheet) => `${sheet["script-id"]} ${sheet["scene-id"] ?? sheet.id}`;
  const byScene = new Map([...scheduleSheets(state), ...onBoard].map((sheet) => [sceneKey(sheet), sheet]));
  const places = new Map(sheetPlaces(state).map(([{ id }, place]) => [id, place]));
  const sheets = new Map(
    [...byScene.values(), ...onBoard].map((sheet) => [
      sheet.id,
      sheetTarget(state, sheet, places.get(sheet.id)),
    ]),
  );
  const days = boardDays(state, boardId).map((day, index): ShotTarget => {
    const ids = daySheetIds(state, day.id);
    return {
      id: day.id,
      kind: ":day",
      heading: dayLabelText(day, index, numberedDay),
      "sheet-ids": ids,
      rows: ids.flatMap((id) => sheets.get(id)?.rows ?? []),
    };
  });
  return [...days, ...sheets.values()];
}

/** Without a target: those of all scenes, or of all days. */
export const shownRows = (
  targets: readonly ShotTarget[],
  target: ShotTarget | undefined,
): readonly ShotRow[] => target?.rows ?? targets.flatMap(({ kind, rows }) => (kind === ":sheet" ? [] : rows));
