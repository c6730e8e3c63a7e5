import { indexOfId } from "@model/data";
import type { NavigationKind } from "@model/document/analysis/analysis";
import { beatLinksOf } from "@model/document/beat-links";
import { reachOf, SCENE_REACH } from "@model/document/element-kinds";
import { NavigationBuilder, startOfNavigation } from "@model/document/keys/navigation";
import { mainOrder, orderIds, orderParagraphs, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { isOmitted } from "@model/document/screenplay/scene-heading";
import {
  type HoldsOutline,
  hasBlockColumns,
  isHeadingKind,
  leaveNamesOps,
  moveOps,
  type Operations,
  spareLinkOps,
  unusedLine,
} from "./beat-ops";
import { setFieldOps } from "./cards";
import { beatHeadedBy, beatOrder, type Ids, idBefore, sequenceIds } from "./outline";

type ContentsItem = {
  readonly id: ParagraphId;
  readonly kind: NavigationKind | undefined;
  readonly "beat-id": ParagraphId | undefined;
  readonly "paragraph-id": ParagraphId;
  readonly "paragraph-ids": Ids;
  readonly "child-ids": Ids;
};

/** The items of the contents as the document has them now; the analysis may be some letters behind. */
export function contentsItems(state: HoldsOutline): ReadonlyMap<ParagraphId, ContentsItem> {
  const { spare } = beatLinksOf(state.document);
  const builder = new NavigationBuilder(0, hasBlockColumns(state), startOfNavigation);
  for (const paragraph of orderParagraphs(state)) {
    const beatId = paragraph.del || spare.has(paragraph.id) ? undefined : (paragraph["beat-id"] ?? undefined);
    const number = paragraph["scene-number"];
    builder.add({
      paragraph,
      beat: paragraphById(state, beatId),
      "beat-id": beatId,
      "scene-number": number,
      "numbered?": Boolean(number || paragraph["scene-number?"]),
      height: 0,
      "full-height": 0,
      page: 0,
    });
  }
  const items = new Map<ParagraphId, ContentsItem>();
  for (const [id, { head, kind, "paragraph-ids": ids, "child-ids": children }] of builder.entries) {
    if (!head) continue;
    const own = { "beat-id": head["beat-id"], "paragraph-id": head["paragraph-id"] };
    items.set(id, { id, kind: kind ?? head.kind, ...own, "paragraph-ids": ids, "child-ids": children });
  }
  return items;
}

/** By its own id or that of its first paragraph; a scene that heads a beat is listed under that beat. */
export const itemAt = (
  items: ReadonlyMap<ParagraphId, ContentsItem>,
  id: ParagraphId | undefined,
): ContentsItem | undefined =>
  (id && items.get(id)) || [...items.values()].find((item) => item["paragraph-id"] === id);

const relinkOps = (
  state: HoldsOutline,
  beatId: ParagraphId,
  from: ParagraphId,
  to: ParagraphId,
): Operations => [
  ...setFieldOps(paragraphById(state, from), ":beat-id", null),
  ...setFieldOps(paragraphById(state, to), ":beat-id", beatId),
];

/** The act stays where it is when its first beat moves away, with all the beats inside its item. */
function leaveActOps(state: HoldsOutline, item: ContentsItem): Operations {
  const moving = item["paragraph-ids"].flatMap((id) => beatHeadedBy(state, id)?.id ?? []);
  // The heading of a document is its column, and takes it along.
  if (moving[0] !== item.id || hasBlockColumns(state)) return [];
  // A whole sequence keeps its name.
  const leavesSequence = sequenceIds(state, item.id).some((id) => !moving.includes(id));
  return leaveNamesOps(state, moving, { act: true, sequence: leavesSequence });
}

/**
 * The paragraph behind which an item lands: the last of the target's, or of the scene if that is a line. A heading that
 * lies deeper than the target's becomes the first under it, above those of its own level.
 */
function landingOf(state: HoldsOutline, item: ContentsItem, target: ContentsItem): ParagraphId | null {
  const order = orderParagraphs(state);
  const start = order.findIndex(({ id }) => id === target["paragraph-id"]);
  const reach = reachOf(paragraphById(state, item["paragraph-id"])?.kind);
  const next = order.findIndex(({ kind }, index) =>
    index < start + target["paragraph-ids"].length
      ? index > start && isHeadingKind(kind) && reachOf(kind) >= reach
      : reachOf(kind) >= Math.min(reach, SCENE_REACH),
  );
  return order.at(next < 0 ? -1 : next - 1)?.id ?? null;
}

/** The item under whose row a drop lands: the last shown one that stands before it. */
export function landingItem(
  state: HoldsOutline,
  from: ParagraphId,
  to: ParagraphId,
  rows: Ids,
): ContentsItem | undefined {
  const items = contentsItems(state);
  const [item, target] = [itemAt(items, from), itemAt(items, to)];
  const joinsBeat = target?.kind === ":beat" && item?.kind === ":scene";
  if (!item || !target || joinsBeat) return target;
  const order = orderIds(state);
  const end = indexOfId(order, landingOf(state, item, target) ?? target["paragraph-id"]);
  const shown = rows.flatMap((id) => items.get(id) ?? []);
  return shown.findLast((each) => indexOfId(order, each["paragraph-id"]) <= end);
}

/**
 * Drops an item of the contents after another. A scene that is dropped on a beat becomes its first. While beats are
 * hidden, headings stand for them.
 */
export function dropContentsItemOps(state: HoldsOutline, from: ParagraphId, to: ParagraphId): Operations {
  const items = contentsItems(state);
  const [item, target] = [itemAt(items, from), itemAt(items, to)];
  if (!item || !target || item === target || item.kind === ":inner-beat") return [];
  const [id, targetId] = [item.id, target.id];
  const ids = item["paragraph-ids"];
  // The first of a beat's several scenes carries its link, and leaves it to the second.
  const ownBeatId = item.kind === ":scene" ? item["beat-id"] : undefined;
  if (targetId === ownBeatId || ids.includes(target["paragraph-id"])) return [];
  const scenes = (ownBeatId && items.get(ownBeatId)?.["child-ids"]) || [];
  const nextScene = scenes.filter((child) => paragraphById(state, child)?.kind === ":scene")[1];
  const leavesBeat = ownBeatId && nextScene ? relinkOps(state, ownBeatId, id, nextScene) : [];

  const oldHeading = target.kind === ":beat" && item.kind === ":scene" ? target["paragraph-id"] : undefined;
  const after = oldHeading ? idBefore(orderIds(state), oldHeading) : landingOf(state, item, target);
  const move = moveOps(state, mainOrder, ids, after);
  const joinsBeat = oldHeading ? relinkOps(state, targetId, oldHeading, id) : [];
  if (move.length + leavesBeat.length + joinsBeat.length === 0) return [];
  return [
    ...spareLinkOps(state, beatOrder(state)),
    ...(move.length > 0 ? leaveActOps(state, item) : []),
    ...leavesBeat,
    ...joinsBeat,
    ...move,
  ];
}

/** The scene headings of a screenplay but for omitted scenes, the headings of a document. */
export function headingIds(state: HoldsOutline): Ids {
  const unused = unusedLine(state);
  return orderParagraphs(state)
    .filter((each) => (each.kind === ":scene" ? !isOmitted(each) : isHeadingKind(each.kind)))
    .flatMap((each) => (each === unused ? [] : each.id));
}
