import { dict, has, newId, setOf, type ValueSet } from "@model/data";
import { type HoldsDocument, orderParagraphs } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation } from "@model/operations/types";
import { type ProductionTag, type Shot, shotListsOrder } from "@model/production/types";
import {
  everySheet,
  idsOf,
  itemsOf,
  resourceById,
  rowById,
  scheduleBoards,
  scheduleItem,
  schedulePath,
  scheduleResources,
  sheetById,
  sheetsInUse,
} from "../document";
import {
  idsMeaning,
  isFromBreakdown,
  itemResourceIds,
  needsOf,
  nextResourceNumber,
  resourceIndexOf,
  setsLeftBehind,
  uniqueIdOf,
} from "../resources";
import type { Day, Resource, ScheduleItem, Sheet, Strip } from "../types";
import { keyPath, type Ops, removeOps, setFieldsOps, setPathsOps } from "./basics";

type Ids = readonly ParagraphId[];
export type IdSet = ValueSet<ParagraphId> | null | undefined;

/** What a resource has of its category: the next free number there. */
export const categoryFields = (resources: readonly Resource[], tag: ProductionTag, name: string) => ({
  "tag-id": tag.id,
  "tag-kind": tag.kind,
  "int-id": nextResourceNumber(resources, tag.id),
  "unique-id": uniqueIdOf(tag.id, name),
});

export const newResource = (resources: readonly Resource[], tag: ProductionTag, name: string): Resource => ({
  id: newId(),
  kind: ":schedule/resource",
  content: { t: name.trim() },
  "availability-status": ":unknown",
  ...categoryFields(resources, tag, name),
});

// A set that stays empty is left as it is, so that nothing gets written.
const changed = (set: IdSet, added: Ids, removed: Ids): IdSet =>
  set || added.length > 0 ? (set ?? setOf<ParagraphId>()).without(removed).with(added) : set;

export const isShot = (item: ScheduleItem | undefined): item is Sheet | Strip =>
  item?.kind === ":schedule/sheet" || item?.kind === ":schedule/strip";

/** A sheet or strip also refuses what is taken off, since the breakdown or its sheet would bring it back. */
const linkFields = (item: Sheet | Strip | Day, added: Ids, removed: Ids) => ({
  "linked-resource-ids": changed(item["linked-resource-ids"], added, removed),
  "unassigned-resource-ids": changed(item["unassigned-resource-ids"], isShot(item) ? removed : [], added),
});

/** Links resources to a sheet, strip, day or resource, and takes others off. A link between resources goes one way. */
function changeLinksOps(item: ScheduleItem | undefined, added: Ids, removed: Ids = []): Ops {
  if (item?.kind === ":schedule/resource") {
    const others = added.filter((id) => id !== item.id);
    return setFieldsOps(item, { "linked-resources": changed(item["linked-resources"], others, removed) });
  }
  return isShot(item) || item?.kind === ":schedule/day"
    ? setFieldsOps(item, linkFields(item, added, removed))
    : [];
}

/** The item, or all sheets of its scene. */
function linkedTogether(state: HoldsDocument, id: ParagraphId): readonly ScheduleItem[] {
  const item = scheduleItem(state, id);
  if (item?.kind === ":schedule/sheet") return sheetsInUse(state, item);
  return item ? [item] : [];
}

/** Also for resources that come with the same edit. */
export const linkNewResourcesOps = (state: HoldsDocument, entityId: ParagraphId, ids: Ids): Ops =>
  linkedTogether(state, entityId).flatMap((item) => changeLinksOps(item, ids));

export const linkResourcesOps = (state: HoldsDocument, entityId: ParagraphId, ids: Ids): Ops =>
  ids.every((id) => resourceById(state, id)) ? linkNewResourcesOps(state, entityId, ids) : [];

export function unlinkResourcesOps(state: HoldsDocument, entityId: ParagraphId, ids: Ids): Ops {
  const gone = itemsOf(state, ids, resourceById).flatMap((resource) => idsMeaning(state, resource));
  return linkedTogether(state, entityId).flatMap((item) => changeLinksOps(item, [], gone));
}

export const linkToAllSheetsOps = (state: HoldsDocument, resourceId: ParagraphId): Ops =>
  everySheet(state).flatMap((sheet) => changeLinksOps(sheet, [resourceId]));

/** Takes them all off a sheet or strip that has them all, and else links them. */
export function toggleResourcesOps(state: HoldsDocument, entityId: ParagraphId, ids: Ids): Ops {
  if (!isShot(scheduleItem(state, entityId))) return [];
  const assigned = itemResourceIds(state, entityId);
  return (ids.every((id) => assigned.has(id)) ? unlinkResourcesOps : linkResourcesOps)(state, entityId, ids);
}

/** Makes this the set of a sheet or strip, in place of the one that it has. */
export const swapSetOps = (state: HoldsDocument, entityId: ParagraphId, setId: ParagraphId): Ops =>
  linkedTogether(state, entityId).flatMap((item) => {
    const oldId = needsOf(state, item.id).set?.id;
    if (!isShot(item) || oldId === setId) return [];
    return setFieldsOps(item, {
      ...linkFields(item, [setId], oldId ? [oldId] : []),
      "override-set-resource-id": setId,
    });
  });

/** Makes one of its sets the main one of a sheet or strip, also where the writer has moved the scene since. */
export function mainSetOps(state: HoldsDocument, entityId: ParagraphId, setId: ParagraphId): Ops {
  const index = resourceIndexOf(state);
  return linkedTogether(state, entityId).flatMap((item) => {
    if (!isShot(item)) return [];
    const chosen = { ...item, "override-set-resource-id": setId };
    const sheet = item.kind === ":schedule/strip" ? sheetById(state, item["sheet-id"]) : item;
    const leftIds = idsOf(setsLeftBehind(index, chosen, sheet));
    return setFieldsOps(item, {
      "override-set-resource-id": setId,
      "unassigned-resource-ids": item["unassigned-resource-ids"]?.without(leftIds),
    });
  });
}

/** Null stands for the usual time. */
export const movingTimeOps = (
  reached: Resource | undefined,
  leftId: ParagraphId,
  minutes: number | null,
): Ops => setPathsOps(reached, [[keyPath(":moving-time", leftId), minutes]]);

function forgetInItemOps(item: Sheet | Strip | Day, id: ParagraphId): Ops {
  return setFieldsOps(item, {
    "linked-resource-ids": item["linked-resource-ids"]?.delete(id),
    "unassigned-resource-ids": item["unassigned-resource-ids"]?.delete(id),
    ...(isShot(item) && item["override-set-resource-id"] === id && { "override-set-resource-id": undefined }),
  });
}

const forgetInResourceOps = (resource: Resource, id: ParagraphId): Ops =>
  setPathsOps(resource, [
    [":linked-resources", resource["linked-resources"]?.delete(id)],
    ...(has(resource["moving-time"], id) ? [[keyPath(":moving-time", id), undefined] as const] : []),
  ]);

export function shotsWith(state: HoldsDocument, resourceIds: Ids): readonly Shot[] {
  const shotIds = orderParagraphs(state, shotListsOrder).flatMap((list) => list["shot-order"] ?? []);
  // Safe: a shot list holds only shots.
  const shots = orderParagraphs(state, null, shotIds) as readonly Shot[];
  return shots.filter(({ subjects }) => resourceIds.some((id) => subjects?.has(id)));
}

export const setSubjects = ({ id }: Shot, subjects: IdSet): DocumentOperation => [
  ":set-fields",
  { "paragraph-id": id, to: dict([[":subjects", subjects]]) },
];

/** All that resources are linked to by hand. */
export function linkingItems(state: HoldsDocument): readonly (Sheet | Strip | Day)[] {
  const rowIds = scheduleBoards(state).flatMap((board) => [
    ...(board["inbox-order"] ?? []),
    ...(board["board-order"] ?? []),
  ]);
  const rows = itemsOf(state, rowIds, rowById).filter((row) => row.kind !== ":schedule/banner");
  return [...everySheet(state), ...rows];
}

/** The resource goes, and with it all that names it. Nothing for one that a published version has. */
export function deleteResourceOps(state: HoldsDocument, id: ParagraphId): Ops {
  const resource = resourceById(state, id);
  if (!resource || isFromBreakdown(resource)) return [];
  return [
    ...linkingItems(state).flatMap((item) => forgetInItemOps(item, id)),
    ...scheduleResources(state).flatMap((other) =>
      other === resource ? [] : forgetInResourceOps(other, id),
    ),
    ...shotsWith(state, [id]).map((shot) => setSubjects(shot, shot.subjects?.delete(id))),
    ...removeOps(schedulePath(":resources"), [resource]),
  ];
}
