// The script is the truth: sections, orders and columns follow from it and are never stored.

import { indexOfId } from "@model/data";
import { beatLinksOf } from "@model/document/beat-links";
import { endsSection, headingDepth, headingKindOrder, headingLevel } from "@model/document/element-kinds";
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

const depthOf = (state: HoldsDocument, beatId: ParagraphId): number =>
  headingDepth(linkedParagraph(state, beatId)?.kind);

/**
 * The text of these beats; a beat of the inbox has none. It runs to the next linked paragraph, and in a document no
 * further than to the next heading that doesn't lie below the beat's own, or below the depth.
 */
export function sectionsOf(state: HoldsDocument, beatIds: Ids, depth = headingKindOrder.length + 1): Ids {
  const { links } = beatLinksOf(state.document);
  const heads = new Set(beatIds.flatMap((id) => links.get(id) ?? []));
  const order = orderIds(state);
  const ids: ParagraphId[] = [];
  let above = 0;
  const first = Math.min(...Array.from(heads, (id) => indexOfId(order, id)));
  for (let at = first; at < order.length && (above > 0 || heads.size > 0); at++) {
    const paragraph = paragraphById(state, order[at]);
    const beatId = paragraph?.["beat-id"];
    if (heads.delete(order[at]!)) above = Math.min(above || depth, headingDepth(paragraph?.kind));
    else if (beatId && links.get(beatId) === paragraph.id) above = 0;
    else if (endsSection(paragraph?.kind, above)) above = 0;
    if (above > 0) ids.push(order[at]!);
  }
  return ids;
}

export const sectionIds = (state: HoldsDocument, beatId: ParagraphId | null | undefined): Ids =>
  beatId ? sectionsOf(state, [beatId]) : [];

export const sectionParagraphs = (state: HoldsDocument, beatId: ParagraphId): readonly Paragraph[] =>
  orderParagraphs(state, null, sectionIds(state, beatId));

/** The words of the headings that go with these beats and have no card of their own. */
export const headingsWithin = (state: HoldsDocument, beatIds: Ids): readonly string[] =>
  beatIds.flatMap((id) =>
    sectionParagraphs(state, id)
      .slice(1)
      .flatMap(({ kind, content }) =>
        kind === ":scene" || headingLevel(kind) > 0 ? content?.t.trim() || [] : [],
      ),
  );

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

/** Among the cards of a column, whose title is a heading of level 1, no other one lies higher than level 2. */
const cardDepth = (state: HoldsDocument, beatId: ParagraphId): number => Math.max(2, depthOf(state, beatId));

/** The following beats whose headings lie deeper. */
export function subBeatIds(state: HoldsDocument, beatId: ParagraphId): Ids {
  const isTitle = columnOf(state, beatId)[0] === beatId;
  const depth = isTitle ? depthOf(state, beatId) : cardDepth(state, beatId);
  return runAfter(state, beatId, (id) => depthOf(state, id) <= depth);
}

/** A beat of the inbox has no heading yet, and gets one of the highest level that a card has. */
export const depthDropped = (state: HoldsDocument, dropped: Ids): number =>
  Math.min(...dropped.map((id) => (linkedParagraph(state, id) ? depthOf(state, id) : 2)));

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
  const depth = Math.max(2, depthDropped(state, dropped));
  const following = isSequence ? sequenceIds(state, to).slice(1) : subBeatIds(state, to);
  const end = isSequence ? -1 : following.findIndex((id) => depthOf(state, id) <= depth);
  const passed = end < 0 ? following : following.slice(0, end);
  return passed.findLast((id) => !dropped.includes(id)) ?? to;
}
