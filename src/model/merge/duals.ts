// Making a dual dialogue, or breaking one up, replaces paragraphs by others that hold the same words.
import { lookup } from "@model/data";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { idsAt, type Order, placesIn } from "./places";

const speechKinds: readonly unknown[] = [":dual", ":character", ":parens", ":dialogue"];

/** The speeches that only `own` has, by the place where they stand: an order, and the shared id before them. */
function speechesByPlace(own: Document, other: Document): ReadonlyMap<string, Order> {
  const [places, others] = [placesIn(own), placesIn(other)];
  const found = new Map<string, ParagraphId[]>();
  for (const [key, { ids }] of places.orders) {
    const shared = new Set(idsAt(others, key));
    let place = key;
    for (const id of ids) {
      if (shared.has(id)) place = key + id;
      else if (!others.homes.has(id) && speechKinds.includes(lookup(own.paragraphs, id)?.kind))
        found.set(place, [...(found.get(place) ?? []), id]);
    }
  }
  return found;
}

const hasDual = (document: Document, ids: Order): boolean =>
  ids.some((id) => lookup(document.paragraphs, id)?.kind === ":dual");

export type Replacement = { readonly old: Order; readonly fresh: Order };

export function dualReplacements(before: Document, after: Document): readonly Replacement[] {
  const added = speechesByPlace(after, before);
  return [...speechesByPlace(before, after)].flatMap(([place, old]) => {
    const fresh = added.get(place);
    return fresh && (hasDual(before, old) || hasDual(after, fresh)) ? [{ old, fresh }] : [];
  });
}
