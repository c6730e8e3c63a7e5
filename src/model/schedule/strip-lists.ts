// Sheets and strips in the orders in which lists and pickers show them.
import { compareNames, type Dict, entries, lookup, remembered, size } from "@model/data";
import type { Document, HoldsDocument } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import {
  boardDayGroups,
  boardOrder,
  dayById,
  entryById,
  inboxOrder,
  itemsOf,
  latestScriptEntries,
  scriptVersions,
  sheetById,
  sheetPlaces,
  splitDepth,
  stripById,
  userSheetIds,
} from "./document";
import {
  dayLabelText,
  sheetNumberText,
  sheetSceneNumberLabel,
  stripNumber,
  stripNumberLabel,
} from "./lookups";
import { needsOf, resourceIndexOf } from "./resources";
import type { Sheet, Strip } from "./types";

type ScriptRecord = {
  readonly title?: string | null;
  readonly info?: { readonly episode?: number | string | null };
};

/** A schedule with the records of its scripts, as far as they are known. */
export type HoldsScripts = HoldsDocument & { readonly scripts?: Dict<string, ScriptRecord | null> };

const LAST = Number.MAX_SAFE_INTEGER;

/** People type the episode, so it may be a text. */
export function episodeNumberOf(episode: unknown): number | undefined {
  const number = typeof episode === "string" && /^\d+$/.test(episode.trim()) ? Number(episode) : episode;
  return typeof number === "number" && Number.isInteger(number) && number >= 0 && number < 100_000
    ? number
    : undefined;
}

export function scriptEpisode(state: HoldsScripts, scriptId: string): number | undefined {
  const firstSheet = sheetById(state, scriptVersions(state, scriptId).at(-1)?.sheets?.[0]);
  return (
    episodeNumberOf(lookup(state.scripts, scriptId)?.info?.episode) ??
    firstSheet?.["episode-number"] ??
    undefined
  );
}

/** Whoever may not open the script knows it as it was called when it was last published. */
export const scriptTitle = (state: HoldsScripts, scriptId: string): string =>
  (
    lookup(state.scripts, scriptId)?.title ??
    scriptVersions(state, scriptId).at(-1)?.["script-title"] ??
    ""
  ).trim();

/** Whether two scripts of the schedule have scenes of the same number. */
const sharesNumbers = remembered((document: Document): boolean => {
  if (size(document.scripts) < 2) return false;
  const owners = new Map<string, string | null | undefined>();
  return sheetPlaces({ document }).some(([sheet, place]) => {
    const number = sheetNumberText(sheet, place);
    const owner = owners.get(number);
    owners.set(number, sheet["script-id"]);
    return Boolean(owner && sheet["script-id"] && owner !== sheet["script-id"]);
  });
});

/** "12", or "2-12" with the episode where that alone wouldn't tell the scene. */
export const numberInSeries = (
  { document }: HoldsDocument,
  number: string,
  episode: number | null | undefined,
): string =>
  document && typeof episode === "number" && sharesNumbers(document) ? `${episode}-${number}` : number;

/** By episode, those without one last, then by title. */
export function scriptIdsInEpisodeOrder(state: HoldsScripts): readonly string[] {
  const title = (id: string) => scriptTitle(state, id).toLowerCase();
  const episode = (id: string) => scriptEpisode(state, id) ?? LAST;
  return Array.from(entries(state.document?.scripts), ([id]) => id).sort(
    (a, b) => episode(a) - episode(b) || compareNames(title(a), title(b)) || a.localeCompare(b),
  );
}

function sheetsInEpisodeOrder(state: HoldsScripts): readonly Sheet[] {
  const latest = latestScriptEntries(state);
  return scriptIdsInEpisodeOrder(state).flatMap((id) =>
    itemsOf(state, entryById(state, lookup(latest, id))?.sheets, sheetById),
  );
}

/** The sheets of each script's latest version, then those made by hand. */
export const scheduleSheets = (state: HoldsScripts): readonly Sheet[] => [
  ...sheetsInEpisodeOrder(state),
  ...itemsOf(state, userSheetIds(state), sheetById),
];

type StripPosition = {
  readonly "board-id": ParagraphId;
  readonly "day-id": ParagraphId | null;
  readonly "day-label": string;
  readonly "day-position": number;
  readonly "position-in-day": number;
  readonly "inbox?": boolean;
};

/** Where the strips of a board stand, in that order: the days, then all that are on none. */
function stripPositions(state: HoldsDocument, boardId: ParagraphId): ReadonlyMap<Strip, StripPosition> {
  const positions = new Map<Strip, StripPosition>();
  const add = (
    ids: readonly ParagraphId[],
    dayId: ParagraphId | null,
    label: string,
    dayPosition: number,
  ) => {
    for (const [index, id] of ids.entries()) {
      const strip = stripById(state, id);
      if (!strip || positions.has(strip)) continue;
      positions.set(strip, {
        "board-id": boardId,
        "day-id": dayId,
        "day-label": label,
        "day-position": dayPosition,
        "position-in-day": index,
        "inbox?": dayId === null,
      });
    }
  };
  for (const [index, { "day-id": id, "board-order": ids }] of boardDayGroups(state, boardId).entries())
    add(ids, id, dayLabelText(dayById(state, id), index), index);
  add([...inboxOrder(state, boardId), ...boardOrder(state, boardId)], null, "Inbox", LAST);
  return positions;
}

function sheetScriptInfo(state: HoldsScripts, sheet: Sheet) {
  return {
    "script-id": sheet["script-id"] ?? undefined,
    "script-title": scriptTitle(state, sheet["script-id"] ?? "") || undefined,
    "episode-number": scriptEpisode(state, sheet["script-id"] ?? "") ?? sheet["episode-number"] ?? undefined,
    "scene-number": sheetSceneNumberLabel(sheet),
    "scene-heading": sheet["scene-heading"]?.toUpperCase() ?? "",
  };
}

/** A sheet or strip as a picker offers it. */
export type Target = ReturnType<typeof sheetScriptInfo> & {
  readonly id: ParagraphId;
  readonly kind: ":schedule/strip" | ":schedule/sheet";
  readonly "sheet-id": ParagraphId;
  readonly "strip-number": string;
  readonly label: string;
  readonly position: number;
};

/** All strips of a board, whichever version their sheets belong to. */
export function boardStripTargets(
  state: HoldsScripts,
  boardId: ParagraphId,
): readonly (Target & StripPosition)[] {
  const targets: (Target & StripPosition)[] = [];
  for (const [strip, position] of stripPositions(state, boardId)) {
    const sheet = sheetById(state, strip["sheet-id"]);
    if (!sheet) continue;
    const place = entryById(state, sheet["entry-id"])?.sheets?.indexOf(sheet.id) ?? 0;
    const { number, letter } = stripNumber(strip, sheet, place + 1, splitDepth(state, strip));
    const label = number + letter;
    targets.push({
      ...sheetScriptInfo(state, sheet),
      ...position,
      id: strip.id,
      kind: strip.kind,
      "sheet-id": sheet.id,
      "strip-number": label,
      label: `${position["day-label"]} · Strip ${label}`,
      position: targets.length,
    });
  }
  return targets;
}

export function sheetSelectOption(target: Target, withScript: boolean) {
  const script = withScript ? [target["script-title"], target["episode-number"]] : [];
  const parts = [...script, target["scene-number"], target["scene-heading"]].map((part) =>
    String(part ?? "").trim(),
  );
  return { label: target.label, value: target.id, description: parts.filter(Boolean).join(" - ") };
}

export type UsageSummary = {
  readonly ids: readonly ParagraphId[];
  readonly labels: readonly string[];
  readonly "first-position": number | undefined;
  readonly text: string;
};

/** For each resource that any of the rows needs, which of them do. Strips go by their number: "[12]". */
export function resourceUsageSummaries(
  state: HoldsDocument,
  rows: readonly Target[],
  options: { readonly "multiple-scripts?"?: boolean } = {},
): ReadonlyMap<ParagraphId, UsageSummary> {
  const index = resourceIndexOf(state);
  const rowsByResource = new Map<ParagraphId, Target[]>();
  for (const row of rows) {
    for (const { id } of needsOf(state, row.id, index).resources) {
      const found = rowsByResource.get(id);
      if (found) found.push(row);
      else rowsByResource.set(id, [row]);
    }
  }
  const labelOf = (row: Target) =>
    row.kind === ":schedule/strip" ? stripNumberLabel(row, Boolean(options["multiple-scripts?"])) : row.label;
  return new Map(
    Array.from(rowsByResource, ([id, found]) => {
      // An omitted strip keeps its resources, but nobody works on it.
      const labels = found.filter(({ id: row }) => !stripById(state, row)?.["omitted?"]).map(labelOf);
      return [
        id,
        {
          ids: found.map((row) => row.id),
          labels,
          "first-position": found[0]?.position,
          text: labels.join(", "),
        },
      ];
    }),
  );
}

/** The ids with one of them right after the anchor, or first without one. */
export function moveIdAfter<Id>(ids: readonly Id[], anchor: Id | null | undefined, id: Id): readonly Id[] {
  const rest = ids.filter((each) => each !== id);
  return rest.toSpliced(anchor === null || anchor === undefined ? 0 : rest.indexOf(anchor) + 1, 0, id);
}

/**
 * What a row of the board moves with. A group may lie on several days or partly in the inbox; only those of its strips
 * that stand in one place share a key.
 */
export function movingUnits(
  state: HoldsDocument,
  boardId: ParagraphId | undefined,
): ReadonlyMap<ParagraphId, string> {
  const units = new Map<ParagraphId, string>();
  const add = (ids: readonly ParagraphId[], start: string) => {
    let place = start;
    for (const id of ids) {
      if (dayById(state, id)) place = id;
      const groupId = stripById(state, id)?.["group-id"];
      units.set(id, groupId ? `${groupId} ${place}` : id);
    }
  };
  add(inboxOrder(state, boardId), "inbox");
  add(boardOrder(state, boardId), "before the first day");
  return units;
}

/** The group's strips among the ids; with `span?` also what stands between them. */
export function groupStripIds(
  state: HoldsDocument,
  ids: readonly ParagraphId[],
  groupId: ParagraphId,
  options: { readonly "span?"?: boolean } = {},
): readonly ParagraphId[] {
  const isMember = (id: ParagraphId) => stripById(state, id)?.["group-id"] === groupId;
  if (!options["span?"]) return ids.filter(isMember);
  return ids.slice(Math.max(0, ids.findIndex(isMember)), ids.findLastIndex(isMember) + 1);
}
