import { entries, lookup, setOf, type ValueSet, values } from "@model/data";
import { findTagByName, nameKey, normaliseTagName } from "@model/document/letter-case";
import type { HoldsDocument } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { commonRanges } from "./dates";
import { plainLabel, resourceById, scheduleItem, scheduleResources, sheetById } from "./document";
import type { DateRange, Day, Resource, Sheet, Strip } from "./types";
import { DEFAULT_TRAVEL_MINUTES } from "./values";

/** The resources of a schedule, ready to be asked about many sheets. */
export type ResourceIndex = {
  readonly all: readonly Resource[];
  /** Also by the ids of those that were merged into one. */
  readonly byId: ReadonlyMap<ParagraphId, Resource>;
  /** Those that the breakdown of the sheet's own version found in its scene. */
  readonly taggedIn: (sheet: Sheet) => readonly Resource[];
};

/** Its own id, and those of the resources that were merged into it. */
export const allIdsOf = (resource: Resource): readonly ParagraphId[] => [
  resource.id,
  ...(resource["merged-ids"] ?? []),
];

/** The ids that mean this one. Another one that is still there, since two were merged into each other, has its own. */
export const idsMeaning = (state: HoldsDocument, resource: Resource): readonly ParagraphId[] =>
  allIdsOf(resource).filter((id) => id === resource.id || !resourceById(state, id));

export function indexResources(all: readonly Resource[]): ResourceIndex {
  const byEntry = new Map<ParagraphId, Map<ParagraphId, Resource[]>>();
  const scenesOf = (entryId: ParagraphId) => {
    const scenes = new Map<ParagraphId, Resource[]>();
    for (const resource of all) {
      for (const sceneId of lookup(resource.snapshots, entryId)?.["scene-ids"] ?? []) {
        const found = scenes.get(sceneId);
        if (found) found.push(resource);
        else scenes.set(sceneId, [resource]);
      }
    }
    byEntry.set(entryId, scenes);
    return scenes;
  };
  return {
    all,
    byId: new Map([
      ...all.flatMap((resource) => allIdsOf(resource).map((id) => [id, resource] as const)),
      // One that is still there, since two were merged into each other, stands for itself.
      ...all.map((resource) => [resource.id, resource] as const),
    ]),
    taggedIn: ({ "entry-id": entryId, "scene-id": sceneId }) =>
      (entryId && sceneId && (byEntry.get(entryId) ?? scenesOf(entryId)).get(sceneId)) || [],
  };
}

export const resourceIndexOf = (state: HoldsDocument): ResourceIndex =>
  indexResources(scheduleResources(state));

const known = (
  { byId }: ResourceIndex,
  ids: ValueSet<ParagraphId> | null | undefined,
): readonly Resource[] => (ids?.size ? Array.from(ids).flatMap((id) => byId.get(id) ?? []) : []);

type Linking = Sheet | Strip | Day;

const assignedTo = (item: Linking, resources: readonly Resource[]): readonly Resource[] => {
  const unassigned = item["unassigned-resource-ids"];
  return unassigned?.size ? resources.filter(({ id }) => !unassigned.has(id)) : resources;
};

/** What is linked to the item by hand. */
export const ownResources = (index: ResourceIndex, item: Linking): readonly Resource[] =>
  known(index, item["linked-resource-ids"]);

/** What comes along with these. */
const companions = (index: ResourceIndex, resources: readonly Resource[]): readonly Resource[] =>
  resources.flatMap((resource) => known(index, resource["linked-resources"]));

/** The inherited ones, the direct ones and their companions, less those that the item refuses. */
export function resourcesOfItem(
  index: ResourceIndex,
  item: Linking,
  inherited: readonly Resource[],
  direct: readonly Resource[],
): readonly Resource[] {
  if (direct.length === 0) return assignedTo(item, inherited);
  const added = direct.flatMap((resource) => [resource, ...companions(index, [resource])]);
  return assignedTo(item, [...new Set([...inherited, ...added])]);
}

/** What a sheet or strip needs. */
export type Needs = {
  readonly resources: readonly Resource[];
  /** The sets that it may be shot on. */
  readonly sets: readonly Resource[];
  readonly set: Resource | undefined;
};

export const isSet = (resource: Resource): boolean => resource["tag-kind"] === ":tag/set";

/** The sets in whose place another one was chosen, once the writer has moved the scene away from all of them. */
export function setsLeftBehind(
  index: ResourceIndex,
  item: Sheet | Strip,
  sheet: Sheet | undefined,
): readonly Resource[] {
  const refused = known(index, item["unassigned-resource-ids"]).filter(isSet);
  if (!sheet || refused.length === 0) return [];
  const present = index.taggedIn(sheet).filter(isSet);
  const isThere = (set: Resource) => refused.includes(set) || set.id === item["override-set-resource-id"];
  if (present.length === 0 || present.some(isThere)) return [];
  const wasThere = (set: Resource) =>
    Array.from(values(set.snapshots)).some((version) => version["scene-ids"].has(sheet["scene-id"]));
  return refused.filter(wasThere);
}

/** A set that was chosen in place of the scene's own counts until the writer moves the scene. */
function chooseSet(
  index: ResourceIndex,
  [item, sheet]: readonly [Sheet | Strip, Sheet | undefined],
  sets: readonly Resource[],
  current: Resource | undefined,
): Resource | undefined {
  const chosen = sets.find(({ id }) => id === item["override-set-resource-id"]);
  const isPast = chosen && setsLeftBehind(index, item, sheet).length > 0;
  return (isPast ? undefined : chosen) ?? sets.find((set) => set === current) ?? sets[0];
}

export function sheetNeeds(index: ResourceIndex, sheet: Sheet): Needs {
  const tagged = index.taggedIn(sheet);
  const direct = [...tagged, ...ownResources(index, sheet)];
  const sets = assignedTo(sheet, [...new Set(direct.filter(isSet))]);
  const set = chooseSet(index, [sheet, sheet], sets, assignedTo(sheet, tagged).findLast(isSet));
  return { resources: resourcesOfItem(index, sheet, [], direct), sets, set };
}

const noNeeds: Needs = { resources: [], sets: [], set: undefined };

export function stripNeeds(
  index: ResourceIndex,
  strip: Strip,
  sheet: Sheet | undefined,
  ofSheet = sheet ? sheetNeeds(index, sheet) : noNeeds,
): Needs {
  const own = ownResources(index, strip);
  const sets = assignedTo(
    strip,
    own.length > 0 ? [...new Set([...ofSheet.sets, ...own.filter(isSet)])] : ofSheet.sets,
  );
  return {
    resources: resourcesOfItem(index, strip, ofSheet.resources, own),
    sets,
    set: chooseSet(index, [strip, sheet], sets, ofSheet.set),
  };
}

/** What a sheet or strip needs as the document stands now; nothing is needed by anything else. */
export function needsOf(
  state: HoldsDocument,
  id: ParagraphId | null | undefined,
  index = resourceIndexOf(state),
): Needs {
  const item = scheduleItem(state, id);
  if (item?.kind === ":schedule/sheet") return sheetNeeds(index, item);
  if (item?.kind !== ":schedule/strip") return noNeeds;
  return stripNeeds(index, item, sheetById(state, item["sheet-id"]));
}

type IdSet = ValueSet<ParagraphId>;
const idSet = (resources: readonly Resource[]): IdSet => setOf(resources.map(({ id }) => id));

export const itemResourceIds = (state: HoldsDocument, id: ParagraphId | null | undefined): IdSet =>
  idSet(needsOf(state, id).resources);

/** Where the resources of a sheet or strip come from. */
type ResourceSources = {
  readonly own: IdSet;
  readonly linked: IdSet;
  readonly "unassigned-ids": IdSet;
  readonly all: IdSet;
};

export function sheetResources(
  state: HoldsDocument,
  sheet: Sheet,
): ResourceSources & { readonly snapshot: IdSet } {
  const index = resourceIndexOf(state);
  const [tagged, own] = [index.taggedIn(sheet), ownResources(index, sheet)];
  return {
    snapshot: idSet(tagged),
    own: idSet(own),
    linked: idSet(companions(index, [...tagged, ...own])),
    "unassigned-ids": sheet["unassigned-resource-ids"] ?? setOf(),
    all: idSet(sheetNeeds(index, sheet).resources),
  };
}

export function stripResources(
  state: HoldsDocument,
  strip: Strip,
): ResourceSources & { readonly sheet: ReturnType<typeof sheetResources> | undefined } {
  const index = resourceIndexOf(state);
  const own = ownResources(index, strip);
  const sheet = sheetById(state, strip["sheet-id"]);
  return {
    sheet: sheet && sheetResources(state, sheet),
    own: idSet(own),
    linked: idSet(companions(index, own)),
    "unassigned-ids": strip["unassigned-resource-ids"] ?? setOf(),
    all: idSet(needsOf(state, strip.id, index).resources),
  };
}

/** The numbers of the cast among them, rising. */
export function castNumbers(resources: readonly Resource[]): readonly number[] {
  const numbers = new Set<number>();
  for (const { "tag-kind": kind, "int-id": number } of resources)
    if (kind === ":tag/cast" && typeof number === "number") numbers.add(number);
  return [...numbers].sort((a, b) => a - b);
}

/** The dates on which all of them can come; nothing when none has any limit. */
export function commonAvailability(resources: readonly Resource[]): readonly DateRange[] | undefined {
  let common: readonly DateRange[] | undefined;
  for (const { "available-dates": ranges } of resources)
    if (ranges?.length) common = common ? commonRanges(common, ranges) : ranges;
  return common;
}

export const isLocated = ({ "address-info": place }: Resource): boolean =>
  typeof place?.latitude === "number" && typeof place.longitude === "number";

/** "Ranch" for the sets "Ranch - Barn" and "Ranch - House". */
export const locationName = (set: Resource): string | undefined =>
  plainLabel(set)?.split(" - ")[0] || undefined;

export const locationKey = (set: Resource): string => nameKey(locationName(set) ?? set.id);

const isOnePlace = (a: Resource, b: Resource): boolean =>
  locationKey(a) === locationKey(b) || Boolean(a.address && a.address === b.address);

/** The time that was typed for the way; without one, the rooms of a house are no way apart. */
export function travelMinutes(from: Resource | undefined, to: Resource | undefined): number {
  if (from?.id === to?.id) return 0;
  const usual = from && to && isOnePlace(from, to) ? 0 : DEFAULT_TRAVEL_MINUTES;
  return (from && lookup(to?.["moving-time"], from.id)) ?? usual;
}

export const uniqueIdOf = (tagId: string, name: string) => [tagId, normaliseTagName(name)] as const;

/** The resource of a category that has this name now. */
export const resourceCalled = (resources: readonly Resource[], tagId: string, name: string) =>
  findTagByName(
    resources.filter((resource) => resource["tag-id"] === tagId),
    name,
  );

/** The resource that a script means: the one that has this name, or had it when it was made. */
export function resourceNamed(
  resources: readonly Resource[],
  tagId: string,
  name: string,
): Resource | undefined {
  const [, wanted] = uniqueIdOf(tagId, name);
  return (
    resourceCalled(resources, tagId, name) ??
    resources.find(
      (resource) => resource["tag-id"] === tagId && normaliseTagName(resource["unique-id"]?.[1]) === wanted,
    )
  );
}

/** Numbers are never given twice, also not after a deletion in the middle. */
export const nextResourceNumber = (resources: readonly Resource[], tagId: string): number =>
  resources.reduce(
    (most, each) => (each["tag-id"] === tagId ? Math.max(most, each["int-id"] ?? 0) : most),
    0,
  ) + 1;

/** A resource that a published version names stays, or that version would lose it. */
export const isFromBreakdown = (resource: Resource): boolean => !entries(resource.snapshots).next().done;

export const crewDepartments = (state: HoldsDocument): readonly string[] => [
  ...new Set(
    scheduleResources(state).flatMap((each) => (each["tag-kind"] === ":tag/crew" && each.department) || []),
  ),
];
