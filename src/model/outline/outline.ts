// The script is the truth: sections, orders and columns follow from it and are never stored.

import { equal, indexOfId } from "@model/data";
import { beatLinksOf } from "@model/document/beat-links";
import { ACT_REACH, cardReach, endsSection, reachOf, SCENE_REACH } from "@model/document/element-kinds";
import {
  type HoldsDocument,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { passageIds } from "@model/document/passages";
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

export const beatsIn = (state: HoldsDocument, text: Ids): Ids =>
  text.flatMap((id) => beatHeadedBy(state, id)?.id ?? []);

export const idBefore = (ids: Ids, id: ParagraphId | undefined): ParagraphId | null =>
  (id && ids[indexOfId(ids, id) - 1]) ?? null;

export function idAfter(ids: Ids, id: ParagraphId | undefined): ParagraphId | null {
  const index = id ? indexOfId(ids, id) : -1;
  return index < 0 ? null : (ids[index + 1] ?? null);
}

const reachOfBeat = (state: HoldsDocument, beatId: ParagraphId): number =>
  cardReach(linkedParagraph(state, beatId)?.kind);

/**
 * The text of these beats; a beat of the inbox has none. It runs to the next heading with a card, and no further than to
 * one that reaches as far as the beat's own. With `follower`, up to where something that reaches so far takes over nothing.
 */
export function sectionsOf(
  state: HoldsDocument,
  beatIds: Ids,
  follower?: number,
  links: ReadonlyMap<ParagraphId, ParagraphId> = beatLinksOf(state.document).links,
): Ids {
  const cards = new Set(links.values());
  const heads = new Set(beatIds.flatMap((id) => links.get(id) ?? []));
  const order = orderIds(state);
  const ids: ParagraphId[] = [];
  let reach = 0;
  const first = Math.min(...Array.from(heads, (id) => indexOfId(order, id)));
  for (let at = first; at < order.length && (reach > 0 || heads.size > 0); at++) {
    const { kind } = paragraphById(state, order[at]) ?? {};
    const hasCard = cards.has(order[at]!);
    const end = hasCard ? (follower ?? reach) : Math.max(reach, follower ?? 0);
    if (heads.delete(order[at]!)) reach = Math.max(reach, cardReach(kind));
    // A card on a line has nothing of the next scene.
    else if (endsSection(end, kind, hasCard) || (reach < SCENE_REACH && kind === ":scene")) reach = 0;
    if (reach > 0) ids.push(order[at]!);
  }
  return ids;
}

/** These beats with all whose cards stand in their text. */
export const withBeatsInside = (state: HoldsDocument, beatIds: Ids): Ids =>
  isOnBoard(state, beatIds[0]) ? beatsIn(state, sectionsOf(state, beatIds)) : beatIds;

export const sectionIds = (state: HoldsDocument, beatId: ParagraphId | null | undefined): Ids =>
  beatId ? sectionsOf(state, [beatId]) : [];

export const sectionParagraphs = (state: HoldsDocument, beatId: ParagraphId): readonly Paragraph[] =>
  orderParagraphs(state, null, sectionIds(state, beatId));

/** The words of the headings in this text that have no card, with the lines that begin and end acts. */
export const headingsWithin = (state: HoldsDocument, text: Ids): readonly string[] =>
  orderParagraphs(state, null, text).flatMap(({ id, kind, content }) =>
    reachOf(kind) >= SCENE_REACH && !beatHeadedBy(state, id) ? content?.t.trim() || [] : [],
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

/** For columns, the first card in a scene without one of its own stands for that whole scene. */
export function sceneLinks(state: HoldsDocument): ReadonlyMap<ParagraphId, ParagraphId> {
  const links = new Map(beatLinksOf(state.document).links);
  let heading: ParagraphId | undefined;
  for (const { id, kind } of orderParagraphs(state)) {
    const beat = beatHeadedBy(state, id);
    if (reachOf(kind) >= SCENE_REACH) heading = reachOf(kind) < ACT_REACH ? id : undefined;
    if (beat && heading) links.set(beat.id, heading);
    if (beat) heading = undefined;
  }
  return links;
}

/** What a column holds: its acts with the lines that begin and end them, if no other one has cards there, or its scenes. */
export function columnTexts(state: HoldsDocument, column: Ids): readonly Ids[] {
  const order = orderIds(state);
  const startsAct = (id: ParagraphId) => paragraphById(state, id)?.kind === ":start-act";
  const placeOf = (beatId: ParagraphId | undefined) =>
    indexOfId(order, linkedParagraph(state, beatId)?.id ?? "");
  const start = order.slice(0, placeOf(column[0]) + 1).findLastIndex(startsAct);
  const next = order.slice(placeOf(column.at(-1)) + 1).find(startsAct);
  const acts = start < 0 ? [] : order.slice(start, next && indexOfId(order, next));
  const scenes = sectionsOf(state, column, undefined, sceneLinks(state));
  return equal(beatsIn(state, acts), column) ? [acts, scenes] : [scenes];
}

/** The beats of the column that follow this one, up to the first that ends the run. */
function runAfter(
  state: HoldsDocument,
  beatId: ParagraphId,
  ends: (id: ParagraphId) => boolean | undefined,
): Ids {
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
const MOST_OF_CARDS = reachOf(":heading-2");

/** The following beats whose headings reach less far; of a block's, those in its chapter. */
export function subBeatIds(state: HoldsDocument, beatId: ParagraphId): Ids {
  const isTitle = columnOf(state, beatId)[0] === beatId;
  const reach = Math.min(reachOfBeat(state, beatId), isTitle ? Infinity : MOST_OF_CARDS);
  const heading = linkedParagraph(state, beatId);
  const isBlock = !isTitle && heading && reachOf(heading.kind) > SCENE_REACH;
  const chapter = isBlock && new Set(beatsIn(state, passageIds(state, heading.id)));
  return runAfter(state, beatId, (id) => reachOfBeat(state, id) >= reach || (chapter && !chapter.has(id)));
}

/** The text of a beat with that of all beats under it. A block's is its chapter, also where another column begins in it. */
export function wholeSectionIds(state: HoldsDocument, beatId: ParagraphId): Ids {
  const heading = linkedParagraph(state, beatId);
  return heading && reachOf(heading.kind) > SCENE_REACH
    ? passageIds(state, heading.id)
    : sectionsOf(state, [beatId, ...subBeatIds(state, beatId)]);
}

/** A beat of the inbox has no heading yet, and gets one of the highest level that a card has. */
export const reachDropped = (state: HoldsDocument, dropped: Ids): number =>
  Math.max(...dropped.map((id) => (linkedParagraph(state, id) ? reachOfBeat(state, id) : MOST_OF_CARDS)));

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
  const reach = Math.min(MOST_OF_CARDS, reachDropped(state, dropped));
  const following = isSequence ? sequenceIds(state, to).slice(1) : subBeatIds(state, to);
  const end = isSequence ? -1 : following.findIndex((id) => reachOfBeat(state, id) >= reach);
  const passed = end < 0 ? following : following.slice(0, end);
  return passed.findLast((id) => !dropped.includes(id)) ?? to;
}
