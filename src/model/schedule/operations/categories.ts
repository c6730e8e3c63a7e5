import type { HoldsDocument } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { ProductionTag } from "@model/production/types";
import { itemsOf, plainLabel, resourceById, scheduleResources } from "../document";
import { resourceCalled } from "../resources";
import type { Resource } from "../types";
import { type Ops, setFieldsOps } from "./basics";
import { categoryFields } from "./resource-links";

/** Each gets the next free number there. Nothing at all when one of the names is taken. */
export function changeCategoryOps(
  state: HoldsDocument,
  ids: Iterable<ParagraphId>,
  tag: ProductionTag,
): Ops | undefined {
  const all: Resource[] = [...scheduleResources(state)];
  const ops: Ops[] = [];
  for (const resource of itemsOf(state, ids, resourceById)) {
    if (resource["tag-id"] === tag.id) continue;
    const name = plainLabel(resource) ?? "";
    if (resourceCalled(all, tag.id, name)) return undefined;
    const fields = categoryFields(all, tag, name);
    all.push({ ...resource, ...fields });
    ops.push(setFieldsOps(resource, fields));
  }
  return ops.flat();
}
