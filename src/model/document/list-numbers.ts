import { type Keyword, remembered } from "@model/data";
import { listKinds } from "./element-kinds";
import { type Document, type OrderPath, orderParagraphs, type Paragraph } from "./paragraph";
import type { ParagraphId } from "./rich-text";

/** The last item at each level of the list that goes on. */
export type ListOrders = readonly (readonly [kind: Keyword, order: number] | null)[];

const noList: ListOrders = [];

/** The place of a paragraph in its list, if it is an item, and what the next paragraph goes on from. */
export function nextListOrder(
  orders: ListOrders,
  { kind, "indent-level": level = 0 }: Paragraph,
): readonly [order: number | undefined, orders: ListOrders] {
  if (!listKinds.has(kind)) return [undefined, orders.length > 0 ? noList : orders];
  const [lastKind, last = 0] = orders[level] ?? [];
  const order = lastKind === kind ? last + 1 : 1;
  return [order, [...Array.from({ length: level }, (_, i) => orders[i] ?? null), [kind, order]]];
}

/** The places of all items in their lists, of the text or of another order. */
export const listNumbers = remembered(
  (document: Document, path?: OrderPath): ReadonlyMap<ParagraphId, number> => {
    let orders: ListOrders = [];
    let order: number | undefined;
    const numbers = new Map<ParagraphId, number>();
    for (const paragraph of orderParagraphs({ document }, path)) {
      [order, orders] = nextListOrder(orders, paragraph);
      if (order) numbers.set(paragraph.id, order);
    }
    return numbers;
  },
);
