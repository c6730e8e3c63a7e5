// Making a dual dialogue, or breaking one up, replaces paragraphs by others that hold the same words.
import { lookup, remembered } from "@model/data";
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
    let above = "";
    for (const id of ids) {
      if (shared.has(id)) above = id;
      else if (!others.homes.has(id) && speechKinds.includes(lookup(own.paragraphs, id)?.kind)) {
        const place = key + above;
        const speeches = found.get(place);
        if (speeches) speeches.push(id);
        else found.set(place, [id]);
      }
    }
  }
  return found;
}

const hasDual = (document: Document, ids: Order): boolean =>
  ids.some((id) => lookup(document.paragraphs, id)?.kind === ":dual");

type Replacement = { readonly old: Order; readonly fresh: Order };

/** The spoken lines: a dual dialogue has each speech as one text, and the same cue stands above many. */
const linesIn = (document: Document, ids: Order): readonly string[] =>
  ids.flatMap((id) => {
    const paragraph = lookup(document.paragraphs, id);
    if (!paragraph || paragraph.kind === ":character") return [];
    const speeches = [paragraph.content, paragraph["right-content"]];
    return speeches.flatMap((speech) => speech?.t.split("\n") ?? []).flatMap((line) => line.trim() || []);
  });

const replacementsIn = remembered((after: Document, before: Document): readonly Replacement[] => {
  const added = speechesByPlace(after, before);
  const removed = speechesByPlace(before, after);
  const apart = [...added].filter(([place]) => !removed.has(place)).map(([, fresh]) => fresh);
  const duals = apart.filter((fresh) => hasDual(after, fresh));
  /** Its scene may have moved since. */
  const elsewhere = (old: Order): Order | undefined => {
    const lines = linesIn(before, old);
    // Speeches without words would be in any of them.
    if (lines.length === 0) return undefined;
    // There are few dual dialogues, and many speeches.
    return (hasDual(before, old) ? apart : duals).find((fresh) => {
      const there = linesIn(after, fresh);
      return lines.filter((line) => there.includes(line)).length * 2 >= lines.length;
    });
  };
  return [...removed].flatMap(([place, old]) => {
    const fresh = added.get(place) ?? elsewhere(old);
    return fresh && (hasDual(before, old) || hasDual(after, fresh)) ? [{ old, fresh }] : [];
  });
});

export const dualReplacements = (before: Document, after: Document): readonly Replacement[] =>
  replacementsIn(after, before);
