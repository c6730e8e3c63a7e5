// The script is the truth: sections, orders and columns follow from it and are never stored.

import { indexOfId } from "@model/data";
import { beatLinksOf } from "@model/document/beat-links";
import { headingKindOrder, headingLevel } from "@model/document/element-kinds";
import {
  type HoldsDocument,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { beatsPath, startsAct } from "./cards";

export type Ids = readonly ParagraphId[];

/** The beats that the script links, in its order. */
export const beatOrder = ({ document }: HoldsDocument): Ids => [...beatLinksOf(document).links.keys()];

/** The beats that nothing links, in the order of the outline. */
export function inboxOrder(state: HoldsDocument): Ids {
  const { links } = beatLinksOf(state.document);
  return orderIds(state, beatsPath).filter((id) => !links.has(id));
}

/** All beats, those of the script first. */
export const beatAndInboxOrder = (state: HoldsDocument): Ids => [...beatOrder(state), ...inboxOrder(state)];

export const isOnBoard = ({ document }: HoldsDocument, beatId: ParagraphId | null | undefined): boolean =>
  Boolean(beatId && beatLinksOf(document).links.has(beatId));

/** The paragraph of the script that heads the beat's section. */
export const linkedParagraph = (
  state: HoldsDocument,
  beatId: ParagraphId | null | undefined,
): Paragraph | undefined =>
  beatId ? paragraphById(state, beatLinksOf(state.document).links.get(beatId)) : undefined;

/** The beat that this very paragraph heads. */
export function beatHeadedBy(state: HoldsDocument, id: ParagraphId | undefined): Paragraph | undefined {
  const beatId = paragraphById(state, id)?.["beat-id"];
  return beatId && linkedParagraph(state, beatId)?.id === id ? paragraphById(state, beatId) : undefined;
}

export const idBefore = (ids: Ids, id: ParagraphId | undefined): ParagraphId | null =>
  (id && ids[indexOfId(ids, id) - 1]) ?? null;

export function idAfter(ids: Ids, id: ParagraphId | undefined): ParagraphId | null {
  const index = id ? indexOfId(ids, id) : -1;
  return index < 0 ? null : (ids[index + 1] ?? null);
}

/** From the linked paragraph to just before the next linked one; empty for a beat of the inbox. */
export function sectionIds(state: HoldsDocument, beatId: ParagraphId | null | undefined): Ids {
  const first = linkedParagraph(state, beatId);
  if (!first || !beatId) return [];
  const next = linkedParagraph(state, idAfter(beatOrder(state), beatId));
  const order = orderIds(state);
  const start = indexOfId(order, first.id);
  return order.slice(start, next && indexOfId(order, next.id, start));
}

export const sectionParagraphs = (state: HoldsDocument, beatId: ParagraphId): readonly Paragraph[] =>
  orderParagraphs(state, null, sectionIds(state, beatId));

/** The first beat opens an act, and so does each one with an act name. */
function groupByAct(beats: readonly Paragraph[]): readonly (readonly Paragraph[])[] {
  const acts: Paragraph[][] = [];
  for (const beat of beats) {
    if (acts.length === 0 || startsAct(beat)) acts.push([]);
    acts.at(-1)!.push(beat);
  }
  return acts;
}

export const boardBeats = (state: HoldsDocument): readonly Paragraph[] =>
  orderParagraphs(state, null, beatOrder(state));

/** The columns of the board, each with its head first. */
export const actsOf = (state: HoldsDocument): readonly Ids[] =>
  groupByAct(boardBeats(state)).map((act) => act.map(({ id }) => id));

export const columnOf = (state: HoldsDocument, beatId: ParagraphId): Ids =>
  actsOf(state).find((act) => act.includes(beatId)) ?? [];

/** The beats of the column that follow this one, up to the first that ends the run. */
function runAfter(state: HoldsDocument, beatId: ParagraphId, ends: (id: ParagraphId) => boolean): Ids {
  const column = columnOf(state, beatId);
  const following = column.slice(column.indexOf(beatId) + 1);
  const end = following.findIndex(ends);
  return end < 0 ? following : following.slice(0, end);
}

/** The sequence that the beat starts, itself first. */
export const sequenceIds = (state: HoldsDocument, beatId: ParagraphId): Ids => [
  beatId,
  ...runAfter(state, beatId, (id) => Boolean(paragraphById(state, id)?.sequence)),
];

function depthOf(state: HoldsDocument, beatId: ParagraphId): number {
  return headingLevel(linkedParagraph(state, beatId)?.kind) || headingKindOrder.length + 1;
}

/** Among the cards of a column, whose title is a heading of level 1, no other one lies higher than level 2. */
const cardDepth = (state: HoldsDocument, beatId: ParagraphId): number => Math.max(2, depthOf(state, beatId));

/** The following beats whose headings lie deeper. */
export function subBeatIds(state: HoldsDocument, beatId: ParagraphId): Ids {
  const isTitle = columnOf(state, beatId)[0] === beatId;
  const depth = isTitle ? depthOf(state, beatId) : cardDepth(state, beatId);
  return runAfter(state, beatId, (id) => depthOf(state, id) <= depth);
}

/**
 * The beat behind which others land that are dropped on this one. They take over no block that lies under it, and not
 * the rest of a sequence, which nothing but the next one ends.
 */
export function landingBeat(
  state: HoldsDocument,
  to: ParagraphId,
  dropped: Ids,
  isSequence?: boolean,
): ParagraphId {
  // A beat of the inbox has no heading yet, and gets one of the highest level.
  const depth = Math.min(...dropped.map((id) => (linkedParagraph(state, id) ? cardDepth(state, id) : 2)));
  const following = isSequence ? sequenceIds(state, to).slice(1) : subBeatIds(state, to);
  const end = isSequence ? -1 : following.findIndex((id) => depthOf(state, id) <= depth);
  const passed = end < 0 ? following : following.slice(0, end);
  return passed.findLast((id) => !dropped.includes(id)) ?? to;
}
