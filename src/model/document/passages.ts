import { indexOfId } from "@model/data";
import { ACT_REACH, reachOf, SCENE_REACH } from "./element-kinds";
import {
  type HoldsDocument,
  mainOrder,
  type OrderPath,
  orderIds,
  type Paragraph,
  paragraphById,
} from "./paragraph";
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

export type Scene = { readonly heading: Paragraph; readonly paragraphs: readonly Paragraph[] };

/**
 * What is written and shot as one scene; the heading is the first of its paragraphs. It may go on in the next act without
 * a new heading, but a "FADE IN:" there belongs to that act.
 */
export function scenesIn(paragraphs: readonly Paragraph[]): readonly Scene[] {
  const scenes: { heading: Paragraph; paragraphs: Paragraph[] }[] = [];
  let isBelowAct = false;
  for (const paragraph of paragraphs) {
    const reach = reachOf(paragraph.kind);
    if (reach >= SCENE_REACH) isBelowAct = reach >= ACT_REACH;
    if (paragraph.kind === ":scene") scenes.push({ heading: paragraph, paragraphs: [] });
    if (reach < ACT_REACH && !(isBelowAct && paragraph.kind === ":transition"))
      scenes.at(-1)?.paragraphs.push(paragraph);
  }
  return scenes;
}
