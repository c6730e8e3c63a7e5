import { type Dict, dict, entries, has, lookup, setOf, ValueSet } from "@model/data";
import type { HoldsDocument } from "@model/document/paragraph";
import { isRichText, joinAllRichTexts, type ParagraphId } from "@model/document/rich-text";
import { itemsOf, resourceById, schedulePath, scheduleResources } from "../document";
import { allIdsOf, needsOf, resourceIndexOf } from "../resources";
import type { CastCall, Day, Resource, ResourceBreakdown, Sheet, Strip } from "../types";
import { keyPath, type Ops, removeOps, setFieldsOps, setPathsOps } from "./basics";
import { type IdSet, isShot, linkingItems, setSubjects, shotsWith } from "./resource-links";

type Ids = readonly ParagraphId[];
type Writes = Parameters<typeof setPathsOps>[1];

const joinedBreakdown = (one: ResourceBreakdown, other: ResourceBreakdown): ResourceBreakdown => ({
  ...one,
  "scene-ids": one["scene-ids"].with(other["scene-ids"]),
  "tagging-ids": [...(one["tagging-ids"] ?? []), ...(other["tagging-ids"] ?? [])],
});

function isBlank(value: unknown): boolean {
  if (isRichText(value)) return !value.t.trim();
  if (Array.isArray(value)) return value.length === 0;
  return !value || value === ":unknown" || (value instanceof ValueSet && value.size === 0);
}

/** Of these the kept one gets what all have. */
const joinedFields: readonly string[] = [
  "snapshots",
  "images",
  "moving-time",
  "linked-resources",
  "merged-ids",
];

/** What makes sense only together comes from one resource: a place with its address, days with how sure they are. */
const groups: readonly (readonly string[])[] = [
  ["address", "address-info"],
  ["availability-status", "available-dates"],
];

/** For each other field what the first resource has that says anything there. */
function toldFields(all: readonly Resource[]): Partial<Resource> {
  const records: readonly Readonly<Record<string, unknown>>[] = all;
  const names = new Set(records.flatMap(Object.keys).filter((name) => !joinedFields.includes(name)));
  return Object.fromEntries(
    Array.from(names, (name) => {
      const group = groups.find((each) => each.includes(name)) ?? [name];
      const telling = records.find((each) => group.some((key) => !isBlank(each[key])));
      return [name, (telling ?? records[0]!)[name]];
    }),
  );
}

/** Where several say something, the first one holds. */
const joinedCalls = (calls: readonly CastCall[]): CastCall =>
  Object.fromEntries(
    calls.toReversed().flatMap((call) => Object.entries(call).filter(([, value]) => !isBlank(value))),
  );

/** What the kept resource gets: the fields that it lacks, and what the maps, descriptions and remarks of all have. */
function joinedFieldsOps(kept: Resource, others: readonly Resource[]): Ops {
  const all = [kept, ...others];
  const ids = all.map(({ id }) => id);
  const breakdowns = new Map<ParagraphId, ResourceBreakdown>();
  for (const [id, own] of all.flatMap((each) => [...entries(each.snapshots)]))
    breakdowns.set(id, breakdowns.has(id) ? joinedBreakdown(breakdowns.get(id)!, own) : own);
  const added = (name: "images" | "moving-time"): Writes =>
    others.flatMap((each) =>
      [...entries<string, unknown>(each[name])].flatMap(([key, value]) =>
        has(kept[name], key) || ids.includes(key as ParagraphId) ? [] : [[keyPath(`:${name}`, key), value]],
      ),
    );
  const joinedText = (name: "description" | "remarks") => {
    const texts = all.flatMap(({ [name]: text }) => (text?.t.trim() ? [text] : []));
    return (
      texts.length > 1 && {
        [name]: joinAllRichTexts("\n", texts),
      }
    );
  };
  const companions = setOf(all.flatMap((each) => [...(each["linked-resources"] ?? [])])).without(ids);
  return [
    ...setFieldsOps(kept, {
      ...toldFields(all),
      ...((kept["linked-resources"] ?? companions).size > 0 && { "linked-resources": companions }),
      "merged-ids": setOf(all.flatMap(allIdsOf)).delete(kept.id),
      ...joinedText("description"),
      ...joinedText("remarks"),
    }),
    ...setPathsOps(kept, [
      ...Array.from(breakdowns, ([id, value]) => [keyPath(":snapshots", id), value] as const),
      ...added("images"),
      ...added("moving-time"),
    ]),
  ];
}

/**
 * Makes several resources of one category one, which stands wherever the others stood. A later publishing finds it by
 * what the breakdown called each of them.
 */
export function mergeResourcesOps(state: HoldsDocument, keptId: ParagraphId, ids: Ids): Ops {
  const kept = resourceById(state, keptId);
  const others = itemsOf(state, ids, resourceById).filter(
    (each) => each !== kept && each["tag-id"] === kept?.["tag-id"],
  );
  if (!kept || others.length === 0) return [];
  const gone = others.map(({ id }) => id);
  const all = [keptId, ...gone];
  const index = resourceIndexOf(state);

  const replaced = (set: IdSet): IdSet =>
    set && gone.some((id) => set.has(id)) ? set.without(gone).with([keptId]) : set;
  const rekeyed = <Value>(
    name: string,
    map: Dict<ParagraphId, Value> | null | undefined,
    join = ([first]: readonly Value[]): Value | undefined => first,
  ): Writes => {
    const found = gone.filter((id) => has(map, id));
    const values = [keptId, ...found].flatMap((id) => lookup(map, id) ?? []);
    return found.length > 0
      ? [...found.map((id) => [keyPath(name, id), undefined] as const), [keyPath(name, keptId), join(values)]]
      : [];
  };

  const inItemOps = (item: Sheet | Strip | Day): Ops => {
    const refused = item["unassigned-resource-ids"];
    const isNeeded = () => needsOf(state, item.id, index).resources.some(({ id }) => all.includes(id));
    return [
      ...setFieldsOps(item, {
        "linked-resource-ids": replaced(item["linked-resource-ids"]),
        ...(all.some((id) => refused?.has(id)) && {
          "unassigned-resource-ids": refused!.without(all).with(isNeeded() ? [] : [keptId]),
        }),
      }),
      ...(isShot(item) && gone.some((id) => id === item["override-set-resource-id"])
        ? setFieldsOps(item, { "override-set-resource-id": keptId })
        : []),
      ...(item.kind === ":schedule/day"
        ? setPathsOps(item, rekeyed(":cast-calls", item["cast-calls"], joinedCalls))
        : []),
    ];
  };
  const inResourceOps = (resource: Resource): Ops =>
    setPathsOps(resource, [
      [":linked-resources", replaced(resource["linked-resources"])],
      ...rekeyed(":moving-time", resource["moving-time"]),
    ]);
  return [
    ...linkingItems(state).flatMap(inItemOps),
    ...scheduleResources(state).flatMap((each) => (all.includes(each.id) ? [] : inResourceOps(each))),
    ...joinedFieldsOps(kept, others),
    // Its name is written anew, so that it stays when somebody merges it into another one at the same time.
    [":set-fields", { "paragraph-id": keptId, to: dict([[":content", kept.content ?? null]]) }],
    ...shotsWith(state, gone).map((shot) => setSubjects(shot, replaced(shot.subjects))),
    ...removeOps(schedulePath(":resources"), others),
  ];
}
