import { dict, merge, values } from "@model/data";
import { changeFields } from "@model/production/set-fields";
import { documentTaggings } from "@model/production/taggings";
import { sortProductionTags } from "@model/production/tags";
import type { ProductionTag, ProjectProduction, TagId } from "@model/production/types";
import { publish } from "@service/drafts/editing";
import type { Service } from "@service/start";
import { projectProduction } from "./stored-tags";
import { storeProduction } from "./tags";

type Move = {
  readonly scriptId: string;
  readonly from: string | null | undefined;
  readonly to: string | null | undefined;
  readonly accountId: string;
};

/** The category that means the same. */
const counterpart = (tags: readonly ProductionTag[], { id, kind, label }: ProductionTag) =>
  tags.find((tag) => tag.id === id) ?? tags.find((tag) => (kind ? tag.kind === kind : tag.label === label));

const withTags = (production: ProjectProduction, tags: readonly ProductionTag[]): ProjectProduction => ({
  ...production,
  tags: merge(production.tags, dict(tags.map((tag) => [tag.id, tag] as const))),
  "tag-order": [...(production["tag-order"] ?? []), ...tags.map(({ id }) => id)],
});

/**
 * Categories belong to a project, and a script's elements name them. In another project they get those that mean the
 * same there, and bring the others along; else the whole breakdown would be gone from view.
 */
export function takeTagsAlong(service: Service, { scriptId, from, to, accountId }: Move): void {
  const { store, documents } = service;
  const source = projectProduction(store, from);
  if (!source?.["tags-created?"] || !to || from === to) return;
  const target = projectProduction(store, to);
  if (!target?.["tags-created?"]) {
    storeProduction(service, to, source);
    return;
  }
  const drafts = store.find(":drafts", "script-id", scriptId).filter((draft) => !draft["merged-at"]);
  const taggings = new Map(
    drafts.map(({ id }) => [id, documentTaggings({ document: documents.head(id).document })]),
  );
  const known = sortProductionTags(target);
  const used = new Set([...taggings.values()].flat().map((tagging) => tagging["tag-id"]));
  const heirs = new Map<TagId, TagId>();
  const added: ProductionTag[] = [];
  for (const tag of values(source.tags)) {
    const heir = used.has(tag.id) && counterpart(known, tag);
    if (heir) heirs.set(tag.id, heir.id);
    else if (used.has(tag.id)) added.push(tag);
  }
  if (added.length > 0) storeProduction(service, to, withTags(target, added));
  for (const [id, own] of taggings) {
    const ops = own.flatMap((tagging) => {
      const heir = heirs.get(tagging["tag-id"] ?? "");
      return heir ? changeFields(tagging, { "tag-id": heir }) : [];
    });
    if (ops.length > 0) publish(service, id, { ops, account: accountId, "envelope-id": null });
  }
}
