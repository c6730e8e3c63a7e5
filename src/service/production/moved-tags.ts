import { dictById, entries, lookup, merge, setOf, values } from "@model/data";
import { changeFields } from "@model/production/set-fields";
import { documentTaggings, tagIdOfKey } from "@model/production/taggings";
import { kindOfTag, sortProductionTags, tagOfKind } from "@model/production/tags";
import type { ProductionTag, ProjectProduction, TagId } from "@model/production/types";
import { scheduleResources } from "@model/schedule/document";
import { keyPath, setFieldsOps, setPathsOps } from "@model/schedule/operations/basics";
import { publish } from "@service/drafts/publishing";
import { scriptsOf } from "@service/sharing/access";
import type { Service } from "@service/start";
import type { Store } from "@service/storage/store";
import { projectProduction } from "./stored-tags";
import { ensureProductionTags, storeProduction } from "./tags";

type Move = {
  readonly scriptId: string;
  /** Without it all that aren't merged. */
  readonly draftId?: string;
  /** Unknown for a state of the script from another time. */
  readonly from?: string | null | undefined;
  readonly to: string | null | undefined;
  readonly accountId: string;
};

/** The category that means the same. */
function counterpart(tags: readonly ProductionTag[], { id, ...wanted }: ProductionTag) {
  const kind = kindOfTag(wanted);
  return (
    tags.find((tag) => tag.id === id) ??
    (kind && tagOfKind(tags, kind)) ??
    tags.find(({ label }) => label === wanted.label)
  );
}

const withTags = (production: ProjectProduction, tags: readonly ProductionTag[]): ProjectProduction => ({
  ...production,
  tags: merge(production.tags, dictById(tags)),
  "tag-order": [...(production["tag-order"] ?? []), ...tags.map(({ id }) => id)],
});

/** A script outside of all projects, such as a recovered backup, still names the categories of the one it came from. */
function tagsSeenBy(store: Store, accountId: string, ids: ReadonlySet<TagId>): readonly ProductionTag[] {
  const own = store.find(":collaborators", "account-id", accountId).filter((record) => !record["revoked-at"]);
  const scripts = scriptsOf(store, accountId);
  const projects = new Set([...own, ...scripts].map((record) => record["project-id"] ?? undefined));
  const productions = [
    ...[...projects].map((id) => projectProduction(store, id)),
    ...scripts.map((script) => script["former-production"]),
  ];
  return [...ids].flatMap((id) => {
    const holder = productions.find((production) => lookup(production?.tags, id));
    return lookup(holder?.tags, id) ?? [];
  });
}

/**
 * Categories belong to a project, and the elements of a script or schedule name them. In another project they get those
 * that mean the same there, and bring the others along; else the whole breakdown would be gone from view. Outside of all
 * projects the script keeps them for the next one.
 */
export function takeTagsAlong(service: Service, { scriptId, draftId, from, to, accountId }: Move): void {
  const { store, documents } = service;
  const source = projectProduction(store, from);
  if (from === to) return;
  if (!to) {
    const script = store.get(":scripts", scriptId);
    if (script && source) store.put(":scripts", scriptId, { ...script, "former-production": source });
    return;
  }
  if (source?.["tags-created?"] && !projectProduction(store, to)?.["tags-created?"]) {
    storeProduction(service, to, source);
    return;
  }
  const drafts = store
    .find(":drafts", "script-id", scriptId)
    .filter(({ id, "merged-at": mergedAt }) => !mergedAt && (draftId ?? id) === id);
  const taggings = new Map(
    drafts.map(({ id }) => [id, documentTaggings({ document: documents.head(id).document })]),
  );
  const elements = [...taggings.values()].flat();
  const resources = drafts.flatMap(({ id }) => scheduleResources(documents.head(id)));
  const used = new Set([...elements, ...resources].flatMap((each) => each["tag-id"] ?? []));
  // An element that was put into another category is still found by the first one, and by its name there.
  const former = [
    ...elements.flatMap((tagging) => [...(tagging["script-names"] ?? [])].map(tagIdOfKey)),
    ...resources.flatMap(({ snapshots }) => [...values(snapshots)].flatMap((each) => each["tag-id"] ?? [])),
  ];
  const all = new Set([...used, ...former]);
  const tags = source
    ? [...all].flatMap((id) => lookup(source.tags, id) ?? [])
    : tagsSeenBy(store, accountId, all);
  if (tags.length === 0) return;
  const target = ensureProductionTags(service, to);
  const known = sortProductionTags(target);
  const heirs = new Map<TagId, TagId>();
  const added: ProductionTag[] = [];
  for (const tag of tags) {
    const heir = counterpart(known, tag);
    if (heir) heirs.set(tag.id, heir.id);
    else if (used.has(tag.id)) added.push(tag);
  }
  if (added.length > 0) storeProduction(service, to, withTags(target, added));
  const heirOf = (id: TagId) => heirs.get(id) ?? id;
  const inHeir = (key: string) => heirOf(tagIdOfKey(key)) + key.slice(tagIdOfKey(key).length);
  for (const [id, own] of taggings) {
    const ops = own.flatMap((tagging) => {
      const { "tag-id": tagId, "script-names": names } = tagging;
      return changeFields(tagging, {
        "tag-id": tagId && heirOf(tagId),
        "script-names": names && setOf([...names].map(inHeir)),
      });
    });
    const ofSchedule = scheduleResources(documents.head(id)).flatMap((resource) => {
      const { "tag-id": tagId, "unique-id": unique, snapshots } = resource;
      const inVersions = Array.from(entries(snapshots)).flatMap(([entryId, { "tag-id": published }]) =>
        published ? [[keyPath(":snapshots", entryId, ":tag-id"), heirOf(published)] as const] : [],
      );
      return [
        ...setFieldsOps(resource, {
          ...(tagId && { "tag-id": heirOf(tagId) }),
          ...(unique && { "unique-id": [heirOf(unique[0]), unique[1]] }),
        }),
        ...setPathsOps(resource, inVersions),
      ];
    });
    if (ops.length + ofSchedule.length > 0)
      publish(service, id, { ops: [...ops, ...ofSchedule], account: accountId, "envelope-id": null });
  }
}
