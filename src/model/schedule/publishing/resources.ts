import { dict, entries, lookup, setOf, values } from "@model/data";
import type { Document, HoldsDocument } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import type { Breakdown } from "@model/production/breakdown";
import { documentTaggings, storedNames, titleKey } from "@model/production/taggings";
import type { ProductionTag, Tagging } from "@model/production/types";
import {
  latestScriptEntries,
  plainLabel,
  resourceById,
  schedulePath,
  scheduleResources,
  scriptVersions,
} from "../document";
import { appendOps, keyPath, type Ops, setFieldsOps, setPathsOps } from "../operations/basics";
import { mergeResourcesOps } from "../operations/merge-resources";
import { categoryFields, newResource } from "../operations/resource-links";
import { resourceNamed, uniqueIdOf } from "../resources";
import type { Entry, Resource, ResourceBreakdown } from "../types";

/** What each tagging stood for in the latest version that had it. The breakdown says what was alone there. */
type Before = { readonly id: ParagraphId; readonly alone: ResourceBreakdown | undefined };

function resourcesByTagging(
  resources: readonly Resource[],
  versions: readonly Entry[],
): ReadonlyMap<ParagraphId, Before> {
  const found = new Map<ParagraphId, Before>();
  for (const { id: entryId } of versions) {
    for (const { id, snapshots } of resources) {
      const breakdown = lookup(snapshots, entryId);
      const taggingIds = breakdown?.["tagging-ids"] ?? [];
      const alone = taggingIds.length === 1 ? breakdown : undefined;
      for (const taggingId of taggingIds) found.set(taggingId, { id, alone });
    }
  }
  return found;
}

/**
 * The keys of the sets that other scripts have. There they are still called so when this script leaves them for another
 * place. A role is the same one in all episodes, whichever of them gives it a new name first.
 */
export function setsOfOtherScripts(state: HoldsDocument, scriptId: string): ReadonlySet<string> {
  const others = Array.from(entries(latestScriptEntries(state))).filter(([id]) => id !== scriptId);
  const sets = scheduleResources(state).filter((resource) => resource["tag-kind"] === ":tag/set");
  return new Set(
    sets.flatMap(({ snapshots }) =>
      others.flatMap(([, entryId]) => {
        const { title, "tag-id": tagId } = lookup(snapshots, entryId) ?? {};
        return title ? [titleKey(tagId, title)] : [];
      }),
    ),
  );
}

/** Those that a scheduler has put into another category than the scripts, by what these call them. */
function resourcesPutElsewhere(state: HoldsDocument): ReadonlyMap<string, ParagraphId> {
  const entryIds = Array.from(values(latestScriptEntries(state)));
  const found = scheduleResources(state).flatMap((resource) =>
    entryIds.flatMap((entryId): (readonly [string, ParagraphId])[] => {
      const { title, "tag-id": tagId } = lookup(resource.snapshots, entryId) ?? {};
      const isElsewhere = title && tagId && tagId !== resource["tag-id"];
      return isElsewhere ? [[titleKey(tagId, title), resource.id]] : [];
    }),
  );
  return new Map(found);
}

/** The taggings that occur in a scene, in the order in which new ones get their numbers. */
function taggingsToPublish(tag: ProductionTag, breakdown: Breakdown): readonly Tagging[] {
  const sceneCount = ({ id }: Tagging) => breakdown.taggings.get(id)?.["scene-ids"].size ?? 0;
  const taggings = (breakdown["taggings-by-tag"].get(tag.id) ?? []).filter(
    (each) => sceneCount(each) > 0 && plainLabel(each),
  );
  return tag.kind === ":tag/cast" ? taggings.sort((a, b) => sceneCount(b) - sceneCount(a)) : taggings;
}

/** Whether the script has given its element another name since then, and no scheduler has. */
const isRenamed = (resource: Resource | undefined, title: string, before: Before | undefined): boolean =>
  before?.alone?.title !== undefined &&
  before.alone.title !== title &&
  before.alone.title === plainLabel(resource);

type Publishing = {
  readonly entryId: ParagraphId;
  /** The script's earlier versions, oldest first. */
  readonly versions: readonly Entry[];
  readonly tags: readonly ProductionTag[];
  readonly breakdown: Breakdown;
};

/**
 * Finds or makes a resource for each tagging, and notes on it in which scenes of this version it occurs. Its name and
 * category follow the script, but for what a scheduler has changed.
 */
export function publishResources(state: HoldsDocument, { entryId, versions, tags, breakdown }: Publishing) {
  const existing = scheduleResources(state);
  const all = new Map(existing.map((resource) => [resource.id, resource]));
  const known = resourcesByTagging(existing, versions);
  const elsewhere = resourcesPutElsewhere(state);
  const found = new Map<ParagraphId, ResourceBreakdown>();
  const resourceIds = new Map<ParagraphId, ParagraphId>();
  const published = tags.map((tag) => [tag, taggingsToPublish(tag, breakdown)] as const);
  const renamedIds = new Set(
    published.flatMap(([, taggings]) =>
      taggings.flatMap((tagging) => {
        const before = known.get(tagging.id);
        return before && isRenamed(all.get(before.id), plainLabel(tagging)!, before) ? before.id : [];
      }),
    ),
  );
  for (const [tag, taggings] of published) {
    for (const tagging of taggings) {
      const title = plainLabel(tagging)!;
      const { id, alone } = known.get(tagging.id) ?? {};
      const before = id && all.get(id);
      const resources = [...all.values()];
      const named =
        resourceNamed(resources, tag.id, title) ?? all.get(elsewhere.get(titleKey(tag.id, title)) ?? "");
      const isTaggedAnew =
        before &&
        before["tag-id"] !== tag.id &&
        ((alone?.["tag-id"] ?? tag.id) !== tag.id || !tags.some((each) => each.id === before["tag-id"]));
      const same = (isTaggedAnew && named) || (before ?? named ?? newResource(resources, tag, title));
      const hasNewName = isRenamed(same, title, known.get(tagging.id));
      // Under that name the schedule may know somebody already, who then is meant.
      const resource = hasNewName && named && !renamedIds.has(named.id) ? named : same;
      const label = hasNewName && resource === same ? title : plainLabel(resource)!;
      all.set(resource.id, {
        ...resource,
        ...(label !== plainLabel(resource) && {
          content: { t: label },
          "unique-id": uniqueIdOf(resource["tag-id"]!, label),
        }),
        ...(isTaggedAnew && resource === before && categoryFields(resources, tag, label)),
      });
      const sofar = found.get(resource.id);
      found.set(resource.id, {
        title,
        "tag-id": tag.id,
        "scene-ids": (sofar?.["scene-ids"] ?? setOf<ParagraphId>()).with(
          breakdown.taggings.get(tagging.id)!["scene-ids"],
        ),
        "tagging-ids": [...(sofar?.["tagging-ids"] ?? []), tagging.id],
      });
      resourceIds.set(tagging.id, resource.id);
    }
  }

  const [updated, added] = [
    [...all.values()].slice(0, existing.length),
    [...all.values()].slice(existing.length),
  ];
  const followed = ["content", "tag-id", "tag-kind", "int-id", "unique-id"] as const;
  const ops: Ops = [
    ...updated.flatMap((resource, index) =>
      setPathsOps(existing[index], [
        [keyPath(":snapshots", entryId), found.get(resource.id)],
        ...followed.map((name) => [keyPath(`:${name}`), resource[name]] as const),
      ]),
    ),
    ...appendOps(
      state,
      schedulePath(":resources"),
      added.map((each) => ({ ...each, snapshots: dict([[entryId, found.get(each.id)!]]) })),
    ),
  ];
  return { ops, resourceIds };
}

/**
 * What a scheduler knows of an element stays when the breakdown merges that into another one, or puts it into a category
 * that has its namesake: their resources are joined. Another script that was published may still tell them apart.
 */
export function joinMergedOps(state: HoldsDocument, script: Document, scriptId: string): Ops {
  const versions = scriptVersions(state, scriptId);
  const latest = Array.from(values(latestScriptEntries(state)));
  const now = resourcesByTagging(scheduleResources(state), versions.slice(-1));
  const taggings = documentTaggings({ document: script });
  const [there, named] = [new Set(taggings.map(({ id }) => id)), new Map<string, ParagraphId>()];
  for (const tagging of taggings)
    for (const name of storedNames(tagging))
      if (now.has(tagging.id)) named.set(name, now.get(tagging.id)!.id);

  let current = state;
  return scheduleResources(state).flatMap((resource) => {
    const last = versions.findLast(({ id }) => lookup(resource.snapshots, id));
    const breakdown = lookup(resource.snapshots, last?.id ?? "");
    if (!breakdown || latest.some((id) => lookup(resource.snapshots, id))) return [];
    const taggingIds = breakdown["tagging-ids"] ?? [];
    const tagId = breakdown["tag-id"] ?? resource["tag-id"] ?? undefined;
    const heirId = taggingIds.some((id) => there.has(id))
      ? taggingIds.flatMap((id) => now.get(id)?.id ?? [])[0]
      : named.get(titleKey(tagId, breakdown.title ?? plainLabel(resource) ?? ""));
    const heir = resourceById(current, heirId);
    if (!heir) return [];
    // Only resources of one category can be joined.
    const moving = setFieldsOps(resource, { "tag-id": heir["tag-id"] });
    const moved = applyDocumentOperations(current, moving);
    const joining = mergeResourcesOps(moved, heir.id, [resource.id]);
    current = applyDocumentOperations(moved, joining);
    return [...moving, ...joining];
  });
}
