import type { Keyword } from "@model/data";
import { listKinds } from "./element-kinds";
import type { Paragraph } from "./paragraph";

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
