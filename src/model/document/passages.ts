import { indexOfId } from "@model/data";
import { reachOf } from "./element-kinds";
import { type HoldsDocument, mainOrder, type OrderPath, orderIds, paragraphById } from "./paragraph";
import type { ParagraphId } from "./rich-text";

/** The paragraph with all that belongs to it: a scene, a chapter, an act. */
export function passageIds(
  state: HoldsDocument,
  id: ParagraphId,
  path: OrderPath = mainOrder,
): readonly ParagraphId[] {
  const order = orderIds(state, path);
  const reachAt = (index: number) => reachOf(paragraphById(state, order[index])?.kind);
  const start = indexOfId(order, id);
  if (start < 0) return [];
  let end = start + 1;
  while (end < order.length && reachAt(end) < reachAt(start)) end++;
  return order.slice(start, end);
}
