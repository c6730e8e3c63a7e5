import { equal, filterIntoSet, indexOfId, type Keyword, setOf } from "@model/data";
import { ACT_REACH, cardReach, endsSection, reachOf } from "@model/document/element-kinds";
import { childOrder, mainOrder, orderIds, orderParagraphs, paragraphById } from "@model/document/paragraph";
import { nameOfBeat } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { stashParagraphsOps, unstashOps } from "@model/operations/making/stash";
import { handingOps } from "@model/operations/pairs/handed-fields";
import {
  endOfSections,
  frontOfSection,
  type HoldsOutline,
  inSteps,
  insertOp,
  isUnwritten,
  kindBeside,
  leaveNamesOps,
  moveOps,
  newHeading,
  type Operations,
  placeholderFor,
  removeTextOps,
  spareLinkOps,
} from "./beat-ops";
import { beatsPath, isBeat, setFieldOps, startsAct } from "./cards";
import {
  beatOrder,
  beatsIn,
  columnOf,
  columnTexts,
  type Ids,
  idBefore,
  isOnBoard,
  landingBeat,
  linkedParagraph,
  reachDropped,
  sceneLinks,
  sectionsOf,
  sequenceIds,
  withBeatsInside,
} from "./outline";

export type BeatDrop = {
  /** Neighbours in the order of the board, or one beat of the inbox. */
  readonly "beat-ids": Ids;
  /** The beat after which they land; none is the front. */
  readonly "to-id"?: ParagraphId | null;
  /** They land before that beat instead, and take over its column. */
  readonly "new-column?"?: boolean;
  readonly "inbox?"?: boolean;
  /** They are a whole sequence, whose name travels with them. */
  readonly "sequence?"?: boolean;
  readonly now: Date;
};

/** Text is stashed; headings that the board made and nobody wrote in just go. */
function leaveScriptOps(state: HoldsOutline, beatIds: Ids, now: Date): Operations {
  const ids = sectionsOf(state, beatIds);
  const headings = orderParagraphs(state, null, ids);
  if (ids.length === beatIds.length && headings.every((heading) => isUnwritten(state, heading)))
    return removeTextOps(state, ids);
  const placeholder = placeholderFor(state, ids);
  const title = orderParagraphs(state, null, beatIds).map(nameOfBeat).find(Boolean);
  const [, insert, move] = stashParagraphsOps(
    state,
    {
      "beat-ids": setOf(beatIds),
      ...(title && { "stash-title": title }),
      ...(placeholder && { "placeholder-id": placeholder.id }),
    },
    { "move-ids": ids, now },
  );
  return [
    ...(placeholder ? [insertOp(mainOrder, orderIds(state).at(-1), [placeholder])] : []),
    insert,
    ...(move ? [move] : []),
  ];
}

function intoInboxOps(state: HoldsOutline, ids: Ids, drop: BeatDrop): Operations {
  const placing = moveOps(state, beatsPath, ids, drop["to-id"] ?? null);
  if (!isOnBoard(state, ids[0])) return placing;
  const first = paragraphById(state, ids[0]);
  return [
    ...spareLinkOps(state, ids),
    ...leaveNamesOps(state, ids, { act: true, sequence: !drop["sequence?"] }),
    ...(drop["sequence?"] ? setFieldOps(first, ":sequence", null) : []),
    ...setFieldOps(first, ":minute", null),
    ...leaveScriptOps(state, ids, drop.now),
    // Several keep the order of the script, which that of the outline may be the reverse of.
    ...(drop["to-id"] || ids.length > 1 ? placing : []),
  ];
}

/** Out of the stash, if its text went there; an omitted scene stays omitted. */
function returningOps(
  state: HoldsOutline,
  id: ParagraphId,
  after: ParagraphId | null,
): Operations | undefined {
  for (const item of orderParagraphs(state, [":document", ":stash"])) {
    const stashed = orderParagraphs(state, childOrder(item.id));
    const start = stashed.findIndex((paragraph) => paragraph["beat-id"] === id);
    if (start < 0 || item["omitted?"]) continue;
    const reach = cardReach(stashed[start]!.kind);
    const end = stashed.findIndex(
      ({ kind, "beat-id": other }, index) => index > start && other && endsSection(reach, kind, true),
    );
    const ids = stashed.slice(start, end < 0 ? undefined : end).map((paragraph) => paragraph.id);
    if (ids.length === stashed.length) {
      const whole = { "stash-item-id": item.id, "order-path": mainOrder, "after-id": after };
      return unstashOps(state, whole);
    }
    const from = { "from-path": childOrder(item.id), "from-id": stashed[start - 1]?.id ?? null };
    return [
      [":paragraphs/move", { "paragraph-ids": ids, ...from, "to-path": mainOrder, "to-id": after }],
      ...setFieldOps(
        item,
        ":beat-ids",
        filterIntoSet(item["beat-ids"], (each) => each !== id),
      ),
    ];
  }
  return undefined;
}

/** From the inbox into the script, with the text that the beat had there or a new heading. */
const arrivalOps = (
  state: HoldsOutline,
  id: ParagraphId,
  anchor: ParagraphId | null,
  kind: Keyword | null,
): Operations =>
  returningOps(state, id, anchor) ?? [
    insertOp(
      mainOrder,
      anchor,
      orderParagraphs(state, null, [id]).map((beat) => newHeading(state, beat, kind)),
    ),
  ];

function travelOps(state: HoldsOutline, ids: Ids, anchor: ParagraphId | null, drop: BeatDrop): Operations {
  const kind = kindBeside(state, drop["to-id"]);
  const move = isOnBoard(state, ids[0])
    ? moveOps(state, mainOrder, sectionsOf(state, ids), anchor)
    : inSteps(state, ids.toReversed(), (current, id) => arrivalOps(current, id, anchor, kind));
  // At the head of a column, too, but for one that has no other card: nothing else would keep its name.
  const leavesSequence = !drop["new-column?"] || sequenceIds(state, ids[0]!).some((id) => !ids.includes(id));
  return [
    ...spareLinkOps(state, ids),
    ...move,
    ...leaveNamesOps(state, ids, { act: true, sequence: leavesSequence && !drop["sequence?"] }),
    ...(move.length > 0 ? setFieldOps(paragraphById(state, ids[0]), ":minute", null) : []),
  ];
}

const isWholeAct = (state: HoldsOutline, ids: Ids): boolean =>
  startsAct(paragraphById(state, ids[0])) && equal(columnOf(state, ids[0]!), ids);

const endsAct = (state: HoldsOutline, id: ParagraphId | null): boolean =>
  id === null || columnOf(state, id).at(-1) === id;

/** Whether the scene in which this beat stands holds none before it. */
function opensScene(state: HoldsOutline, id: ParagraphId): boolean {
  const order = orderIds(state);
  const [front, heading] = [frontOfSection(state, id), linkedParagraph(state, id)?.id];
  const above = order.slice(front ? indexOfId(order, front) + 1 : 0, heading && indexOfId(order, heading));
  return beatsIn(state, above).length === 0;
}

/**
 * Nothing takes the head of a column that begins in mid-scene: it would land in the column before. A sequence takes it
 * only from another one: it would take over the beats that stand in none.
 */
const takesColumn = (state: HoldsOutline, drop: Omit<BeatDrop, "now">): boolean =>
  Boolean(
    drop["new-column?"] &&
      (!drop["sequence?"] || paragraphById(state, drop["to-id"])?.sequence) &&
      (!drop["to-id"] || opensScene(state, drop["to-id"])),
  );

/** The card behind which a drop on another card or a column's title lands; nothing where it takes the column's head. */
export const landingOf = (
  state: HoldsOutline,
  drop: Omit<BeatDrop, "now">,
): ParagraphId | null | undefined =>
  drop["to-id"] && !takesColumn(state, drop)
    ? landingBeat(state, drop["to-id"], drop["beat-ids"], drop["sequence?"])
    : undefined;

/** What a drop of beats does: their text follows them, and a column's name stays with the column. */
export function dropBeatsOps(state: HoldsOutline, drop: BeatDrop): Operations {
  const named = drop["beat-ids"].filter((id) => isBeat(paragraphById(state, id)));
  const ids = withBeatsInside(state, named);
  const target = drop["to-id"] ?? null;
  if (ids.length === 0 || (target && (ids.includes(target) || !paragraphById(state, target)))) return [];
  if (drop["inbox?"]) return intoInboxOps(state, ids, drop);
  if (target && !isOnBoard(state, target)) return [];
  if (drop["sequence?"] && !drop["new-column?"] && isWholeAct(state, ids) && endsAct(state, target)) {
    // Between two acts it stays one. Only behind the act that it follows already there is nothing but to join that.
    const asAct = dropColumnOps(state, ids[0]!, target);
    if (asAct.length > 0) return asAct;
  }

  const head = takesColumn(state, drop) ? paragraphById(state, target) : undefined;
  const after = head ? null : (landingOf(state, drop) ?? null);
  const above = target && after ? [target, after] : [];
  const reach = reachDropped(state, ids);
  const anchor = head ? frontOfSection(state, head.id, reach) : endOfSections(state, above, reach);
  const travel = after && ids.includes(after) ? [] : travelOps(state, ids, anchor, drop);
  if (!head) return travel;
  const arrived = paragraphById(applyDocumentOperations(state, travel), ids[0]);
  return [
    ...travel,
    ...(arrived && startsAct(head) ? handingOps(":act-name", head["act-name"], head.id, arrived.id) : []),
  ];
}

/** Acts go between others only. */
function columnMoveOps(state: HoldsOutline, text: Ids, target: ParagraphId | null): Operations | undefined {
  const order = orderIds(state);
  const reach = text.reduce((most, id) => Math.max(most, reachOf(paragraphById(state, id)?.kind)), 0);
  const anchor = target
    ? (sectionsOf(state, [target], Math.max(reach, reachOf(":heading-1")), sceneLinks(state)).at(-1) ?? null)
    : frontOfSection(state, beatOrder(state)[0], reach);
  const next = paragraphById(state, order[anchor ? indexOfId(order, anchor) + 1 : 0])?.kind;
  return reach > ACT_REACH && next && next !== ":start-act"
    ? undefined
    : moveOps(state, mainOrder, text, anchor);
}

/** Moves the column of this beat behind that of the other, or to the front. */
export function dropColumnOps(
  state: HoldsOutline,
  beatId: ParagraphId,
  toId: ParagraphId | null,
): Operations {
  const column = columnOf(state, beatId);
  const order = beatOrder(state);
  const target = toId && columnOf(state, toId).at(-1);
  if (column.length === 0 || target === undefined || target === idBefore(order, column[0])) return [];
  const texts = columnTexts(state, column);
  const move = texts.map((text) => columnMoveOps(state, text, target)).find(Boolean) ?? [];
  if (move.length === 0) return [];
  // A first column needs no name, but without one it would join whatever comes before it.
  const first = paragraphById(state, order[0]);
  const losesFront = !startsAct(first) && (target === null || first?.id === column[0]);
  return [...spareLinkOps(state, order), ...move, ...(losesFront ? setFieldOps(first, ":act-name", "") : [])];
}
