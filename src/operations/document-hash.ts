import { entrySum } from "../data";
import type { Document, Paragraph } from "../document/paragraph";

const seed = 0x811c9dc5 | 0;

/** FNV-1a; the length marks where the text ends. */
function withText(hash: number, text: unknown): number {
  const letters = typeof text === "string" ? text : "";
  let next = hash;
  for (let k = 0; k < letters.length; k++) next = Math.imul(next ^ letters.charCodeAt(k), 0x01000193);
  return Math.imul(next ^ letters.length, 0x9e3779b1);
}

/** Spreads every bit over all others, so that hashes can be added up without cancelling each other. */
function mixed(hash: number): number {
  const first = Math.imul(hash ^ (hash >>> 16), 0x85ebca6b);
  const second = Math.imul(first ^ (first >>> 13), 0xc2b2ae35);
  return second ^ (second >>> 16);
}

const orderHashes = new WeakMap<readonly unknown[], number>();

/** An order that was never made is as good as an empty one. */
function withOrder(hash: number, ids: readonly unknown[] | undefined): number {
  if (!Array.isArray(ids) || ids.length === 0) return mixed(hash + 1);
  let own = orderHashes.get(ids);
  if (own === undefined) {
    own = ids.reduce<number>(withText, seed);
    orderHashes.set(ids, own);
  }
  return mixed(hash ^ own);
}

const paragraphsHash = entrySum((paragraph: Paragraph | null, id) => {
  const texts = [
    id,
    paragraph?.content?.t,
    paragraph?.character?.t,
    paragraph?.["right-content"]?.t,
    paragraph?.["right-character"]?.t,
    paragraph?.title?.t,
  ];
  return [paragraph?.["paragraph-order"], paragraph?.alts].reduce(
    withOrder,
    texts.reduce<number>(withText, seed),
  );
});

/**
 * Eight letters that stand for the orders and texts of a document, without marks and formats. The first call
 * reads the whole document; for a later state of it, only what has changed is read.
 */
export function documentHash(document: Document): string {
  const { outline } = document;
  const orders = [
    document["paragraph-order"],
    document.notes,
    document.stash,
    document.footnotes,
    outline?.beats,
    outline?.plots,
    outline?.characters,
    outline?.locations,
    outline?.storylines,
  ];
  return (orders.reduce(withOrder, paragraphsHash(document.paragraphs)) >>> 0).toString(16).padStart(8, "0");
}
