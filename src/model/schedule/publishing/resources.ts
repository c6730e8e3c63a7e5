import { dict, lookup, setOf } from "@model/data";
import type { HoldsDocument } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { Breakdown } from "@model/production/breakdown";
import type { ProductionTag, Tagging } from "@model/production/types";
import { plainLabel, schedulePath, scheduleResources } from "../document";
import { appendOps, keyPath, type Ops, setPathsOps } from "../operations/basics";
import { newResource } from "../operations/resource-links";
import { resourceNamed, uniqueIdOf } from "../resources";
import type { Entry, Resource, ResourceBreakdown } from "../types";

type Before = { readonly resource: Resource; readonly title: string | undefined };

/** The resource that each tagging stood for in the latest version that had it, and what it was called if alone there. */
function resourcesByTagging(
  resources: readonly Resource[],
  versions: readonly Entry[],
): ReadonlyMap<ParagraphId, Before> {
  const found = new Map<ParagraphId, Before>();
  for (const { id } of versions) {
    for (const resource of resources) {
      const breakdown = lookup(resource.snapshots, id);
      const taggingIds = breakdown?.["tagging-ids"] ?? [];
      const title = taggingIds.length === 1 ? breakdown?.title : undefined;
      for (const taggingId of taggingIds) found.set(taggingId, { resource, title });
    }
  }
  return found;
}

/** The taggings that occur in a scene, in the order in which new ones get their numbers. */
function taggingsToPublish(tag: ProductionTag, breakdown: Breakdown): readonly Tagging[] {
  const sceneCount = ({ id }: Tagging) => breakdown.taggings.get(id)?.["scene-ids"].size ?? 0;
  const taggings = (breakdown["taggings-by-tag"].get(tag.id) ?? []).filter(
    (each) => sceneCount(each) > 0 && plainLabel(each),
  );
  return tag.kind === ":tag/cast" ? taggings.sort((a, b) => sceneCount(b) - sceneCount(a)) : taggings;
}

type Publishing = {
  readonly entryId: ParagraphId;
  /** The script's earlier versions, oldest first. */
  readonly versions: readonly Entry[];
  readonly tags: readonly ProductionTag[];
  readonly breakdown: Breakdown;
};

/** Finds or makes a resource for each tagging, and notes on it in which scenes of this version it occurs. */
export function publishResources(state: HoldsDocument, { entryId, versions, tags, breakdown }: Publishing) {
  const existing = scheduleResources(state);
  const all = [...existing];
  const known = resourcesByTagging(existing, versions);
  const found = new Map<Resource, ResourceBreakdown>();
  const renamed = new Map<Resource, string>();
  const resourceIds = new Map<ParagraphId, ParagraphId>();
  for (const tag of tags) {
    for (const tagging of taggingsToPublish(tag, breakdown)) {
      const title = plainLabel(tagging)!;
      const before = known.get(tagging.id)?.resource["tag-id"] === tag.id ? known.get(tagging.id) : undefined;
      const named = resourceNamed(all, tag.id, title);
      const resource = before?.resource ?? named ?? newResource(all, tag, title);
      if (!before && !named) all.push(resource);
      // A name that a scheduler gave it stays.
      const hasOldName =
        before?.title !== undefined && before.title !== title && before.title === plainLabel(resource);
      if (hasOldName && (named ?? resource) === resource) renamed.set(resource, title);
      const sofar = found.get(resource);
      found.set(resource, {
        title,
        "scene-ids": (sofar?.["scene-ids"] ?? setOf<ParagraphId>()).with(
          breakdown.taggings.get(tagging.id)!["scene-ids"],
        ),
        "tagging-ids": [...(sofar?.["tagging-ids"] ?? []), tagging.id],
      });
      resourceIds.set(tagging.id, resource.id);
    }
  }

  const updateOps = (resource: Resource): Ops => {
    const name = renamed.get(resource);
    return setPathsOps(resource, [
      [keyPath(":snapshots", entryId), found.get(resource)],
      ...(name
        ? ([
            [":content", { t: name }],
            [":unique-id", uniqueIdOf(resource["tag-id"]!, name)],
          ] as const)
        : []),
    ]);
  };
  const added = all
    .slice(existing.length)
    .map((each) => ({ ...each, snapshots: dict([[entryId, found.get(each)!]]) }));
  const ops: Ops = [...existing.flatMap(updateOps), ...appendOps(state, schedulePath(":resources"), added)];
  return { ops, resourceIds };
}
