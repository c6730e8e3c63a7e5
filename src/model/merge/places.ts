// Where the paragraphs of one version stand, and what they point to.
import { lookup, print, remembered } from "@model/data";
import { idsIn, ordersFromOutside } from "@model/diff/reset";
import { childIds, childOrderFields } from "@model/document/orders";
import type { Document, OrderPath, Paragraph } from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import type { ParagraphId } from "@model/document/rich-text";

export type Order = readonly ParagraphId[];

/** An order path as text. */
export type OrderKey = string;

export type Places = {
  readonly orders: ReadonlyMap<OrderKey, { readonly path: OrderPath; readonly ids: Order }>;
  /** Nothing for what a removed container has left behind. */
  readonly homes: ReadonlyMap<ParagraphId, readonly OrderKey[]>;
};

export const orderKey = (path: OrderPath): OrderKey => print(path);

/** The set of cards counts as one more order. */
export const cardsPath: OrderPath = [":document", ":cards"];

export const ownerOf = (path: OrderPath | undefined): ParagraphId | undefined =>
  path?.[1] === ":paragraphs" ? String(path[2]) : undefined;

/** An id that an order names without its paragraph, or of which only a remnant is left, stands nowhere. */
export const placesIn = remembered((document: Document): Places => {
  const cards = [...(document.cards ?? [])].filter((id) => lookup(document.paragraphs, id)?.id);
  const lists = [
    ...ordersFromOutside(document).map((path) => ({ path, ids: idsIn(document, path) })),
    { path: cardsPath, ids: cards.sort() },
  ];
  const orders = new Map(lists.map((list) => [orderKey(list.path), list]));
  const homes = new Map<ParagraphId, OrderKey[]>();
  for (const [key, { ids }] of orders)
    for (const id of ids) {
      const own = homes.get(id);
      if (own) own.push(key);
      else homes.set(id, [key]);
    }
  return { orders, homes };
});

export const idsAt = (places: Places, key: OrderKey): Order => places.orders.get(key)?.ids ?? [];

/** The first of the orders that a paragraph stands in. */
export const homeOf = ({ homes, orders }: Places, id: ParagraphId) => orders.get(homes.get(id)?.[0] ?? "");

/** An alternate, what it is one of, and so on up to the line; any other paragraph is its own line. */
export function holdersOf(places: Places, id: ParagraphId): readonly [...ParagraphId[], ParagraphId] {
  const path = homeOf(places, id)?.path;
  return path?.[3] === ":alts" ? [id, ...holdersOf(places, ownerOf(path)!)] : [id];
}

const markTargets = (paragraph: Paragraph, mark: "footnote" | "production-tagging"): Order =>
  richTextKeys(paragraph)
    .flatMap((key) => paragraph[key]?.ms ?? [])
    .map(({ marks }) => marks[mark])
    .filter((target) => typeof target === "string");

export const footnotesOf = (paragraph: Paragraph): Order => markTargets(paragraph, "footnote");

/** The footnotes and the elements of the breakdown that its words are marked with. */
export const markedWith = (paragraph: Paragraph): Order => [
  ...footnotesOf(paragraph),
  ...markTargets(paragraph, "production-tagging"),
];

/** What makes no sense without the paragraph. */
export const linksOf = (paragraph: Paragraph): Order => [
  ...[paragraph["beat-id"], paragraph.source?.["content-id"]].flatMap((id) => id ?? []),
  ...markedWith(paragraph),
];

/** The same with what it holds. */
export const partsOf = (paragraph: Paragraph): Order => [
  ...childOrderFields.flatMap((field) => childIds(paragraph, field) ?? []),
  ...linksOf(paragraph),
];
