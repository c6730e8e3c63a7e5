import { dict, entries, setIn, setOf } from "@model/data";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { cardsPath, ownerOf, placesIn } from "./places";

/**
 * The base for merging edits that reached a copy after its merge: the copy as their writer knew it. What they
 * are about and the main draft lacks is left out, so that it counts as new and their words have a place.
 */
export function lateBase(copy: Document, main: Document, lateIds: ReadonlySet<ParagraphId>): Document {
  const [{ orders, homes }, inMain] = [placesIn(copy), placesIn(main).homes];
  const absent = new Set([...lateIds].filter((id) => homes.has(id) && !inMain.has(id)));
  if (absent.size === 0) return copy;
  // Each order comes after the one that holds its owner.
  for (const { path, ids } of orders.values())
    if (absent.has(ownerOf(path) ?? "")) for (const id of ids) absent.add(id);
  const paragraphs = dict([...entries(copy.paragraphs)].filter(([id]) => !absent.has(id)));
  let state = { document: { ...copy, paragraphs } };
  for (const { path, ids } of orders.values()) {
    const left = ids.filter((id) => !absent.has(id));
    if (left.length < ids.length && !absent.has(ownerOf(path) ?? ""))
      state = setIn(state, path, path === cardsPath ? setOf(left) : left);
  }
  return state.document;
}
