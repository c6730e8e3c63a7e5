import { dict, entries, newId, put, setOf } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { Document, HoldsDocument } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { taggingsByScene } from "@model/production/breakdown";
import { sheetShots } from "@model/production/shots";
import type { ProductionTag } from "@model/production/types";
import {
  entryById,
  idsOf,
  itemsOf,
  latestScriptEntries,
  mainBoard,
  newestVersion,
  resourceById,
  scriptVersions,
  sheetById,
} from "../document";
import { appendOps, insertOps, type Ops } from "../operations/basics";
import { addScriptOps, appendBoardOps, upgradeBoardOps } from "../operations/versions";
import { isSet } from "../resources";
import type { Entry, IsoDate, Sheet } from "../types";
import { joinMergedOps, publishResources } from "./resources";
import { publishedScenes } from "./scenes";
import { publishShots } from "./shots";

/** A schedule before anything is published. Its main order keeps one empty paragraph, as every draft's does. */
export function emptySchedule(): Document {
  const line = newParagraph(":action");
  return {
    paragraphs: dict([[line.id, line]]),
    "paragraph-order": [line.id],
    notes: [],
    stash: [],
    footnotes: [],
    format: { template: ":feature" },
    schedule: {
      boards: [],
      resources: [],
      groups: [],
      "user-sheets": [],
      "sheet-views": [],
      "resource-views": [],
    },
  };
}

export type StripsTarget =
  { readonly kind: ":existing"; readonly "board-id": ParagraphId } | { readonly kind: ":new" | ":none" };

export type Publication = {
  readonly script: Document;
  readonly tags: readonly ProductionTag[];
  readonly version: {
    readonly "script-id": string;
    readonly "script-title"?: string;
    readonly "draft-id": string;
    readonly "snapshot-id": string;
    readonly "change-id": number;
    readonly description: string;
    readonly "pushed-at": Date;
  };
  readonly episode: number | undefined;
  /** The board that is upgraded to this version. */
  readonly "update-board-id"?: ParagraphId;
  /** Otherwise, where the strips go: to the main board when nothing is said. */
  readonly target?: StripsTarget;
  readonly today: IsoDate;
};

const carriedFields = [
  "linked-resource-ids",
  "unassigned-resource-ids",
  "override-set-resource-id",
  "page-lines",
  "setup-time",
  "shoot-duration",
  "screen-time",
  "shots",
  "time",
  "ie",
  "scene-synopsis",
  "notes",
] as const satisfies readonly (keyof Sheet)[];

/** What a scheduler gave the last sheet of the same scene. */
function carriedFrom(previous: Sheet): Partial<Sheet> {
  const scriptDay = previous["script-day"];
  return {
    ...Object.fromEntries(carriedFields.map((field) => [field, previous[field] ?? undefined])),
    ...(scriptDay && scriptDay !== previous["published-script-day"] && { "script-day": scriptDay }),
    "previous-sheet-id": previous.id,
  };
}

/**
 * Who is linked to every scene that there is, such as the crew, comes to the new ones, too. A single scene tells nothing of
 * others, and a set that was chosen for all of them took the place of their own.
 */
function commonLinks(state: HoldsDocument): Partial<Sheet> {
  const latest = Array.from(entries(latestScriptEntries(state)), ([, id]) => entryById(state, id));
  const [first, ...others] = itemsOf(
    state,
    latest.flatMap((entry) => entry?.sheets ?? []),
    sheetById,
  );
  if (!first || others.length === 0) return {};
  const linked = itemsOf(state, first["linked-resource-ids"], resourceById).filter(
    (each) => !isSet(each) && others.every((sheet) => sheet["linked-resource-ids"]?.has(each.id)),
  );
  return linked.length > 0 ? { "linked-resource-ids": setOf(idsOf(linked)) } : {};
}

/** The entry with its sheets, resources and shots; nothing for a script without scenes. */
function newEntryOps(state: HoldsDocument, { script, tags, version, episode }: Publication): Ops | undefined {
  const breakdown = taggingsByScene(tags, { document: script });
  const scenes = publishedScenes(script, tags, breakdown);
  if (scenes.length === 0) return undefined;
  const { "script-id": scriptId, "snapshot-id": snapshotId } = version;
  const entry: Entry = { ...version, id: newId(), kind: ":schedule/snapshot", sheets: [] };
  const versions = scriptVersions(state, scriptId);
  const earlier = itemsOf(
    state,
    versions.flatMap((each) => each.sheets ?? []),
    sheetById,
  );
  const lastSheets = new Map(earlier.map((sheet) => [sheet["scene-id"], sheet]));
  const resources = publishResources(state, { entryId: entry.id, versions, tags, breakdown });

  const made = scenes.map((scene) => {
    const [id, previous] = [newId(), lastSheets.get(scene.id)];
    return { ...scene, previous, "new-id": id, "sheet-id": previous?.id ?? id };
  });
  const shotOps = publishShots(state, made, [...lastSheets.values()], resources.resourceIds);
  const common = commonLinks(state);
  const withShots = applyDocumentOperations(state, shotOps);
  const sheets = made.map(
    ({ fields, previous, ...scene }): Sheet => ({
      ...fields,
      id: scene["new-id"],
      kind: ":schedule/sheet",
      "entry-id": entry.id,
      "script-id": scriptId,
      "snapshot-id": snapshotId,
      "episode-number": episode,
      "script-day": fields["published-script-day"],
      ...(previous ? carriedFrom(previous) : common),
      "shot-list": idsOf(sheetShots(withShots, scene["sheet-id"])),
    }),
  );
  return [
    ...appendOps(state, [":document", ":scripts", scriptId, ":entry-order"], [entry]),
    ...insertOps([":document", ":paragraphs", entry.id, ":sheets"], null, sheets),
    ...resources.ops,
    ...shotOps,
  ];
}

function boardOps(state: HoldsDocument, publication: Publication): Ops {
  const { version, target, today, "update-board-id": updatedId } = publication;
  const { "script-id": scriptId, "pushed-at": now } = version;
  const versions = scriptVersions(state, scriptId);
  const entryId = versions.at(-1)!.id;
  // Somebody may have updated the board since the writer chose it, or this publishing did and its answer got lost.
  const newest = (id: ParagraphId) => newestVersion(state, id) ?? id;
  if (updatedId) {
    const upgrade = { "board-id": newest(updatedId), "script-id": scriptId, "entry-id": entryId };
    return upgradeBoardOps(state, upgrade, now, today)?.ops ?? [];
  }
  // Where a script isn't on the main board after its first version, somebody has kept it away.
  if (target?.kind === ":none" || (!target && versions.length > 1)) return [];
  if (target?.kind === ":new") {
    // The main board shoots everything; one that is made beside it, this script.
    const entries = put(
      mainBoard(state) ? dict<string, ParagraphId>() : latestScriptEntries(state),
      scriptId,
      entryId,
    );
    return appendBoardOps(state, { entries, settings: mainBoard(state)?.settings ?? {} }, now).ops;
  }
  const boardId = target?.kind === ":existing" ? newest(target["board-id"]) : mainBoard(state)?.id;
  return boardId ? addScriptOps(state, boardId, scriptId, entryId) : [];
}

/** All that publishing does to the schedule; nothing for a script without scenes. */
export function publishOps(schedule: Document, publication: Publication): Ops | undefined {
  const state = { document: schedule };
  const { version } = publication;
  const latest = scriptVersions(state, version["script-id"]).at(-1);
  const isPublished =
    latest?.["draft-id"] === version["draft-id"] && latest["change-id"] === version["change-id"];
  const entryOps = isPublished ? [] : newEntryOps(state, publication);
  if (!entryOps) return undefined;
  const withEntry = applyDocumentOperations(state, entryOps);
  const joining = joinMergedOps(withEntry, publication.script, version["script-id"]);
  const joined = applyDocumentOperations(withEntry, joining);
  return [...entryOps, ...joining, ...boardOps(joined, publication)];
}
