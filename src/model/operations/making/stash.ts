import { dict, InvariantError, type ValueSet } from "@model/data";
import { cardReach, endsSection, reachOf, SCENE_REACH } from "@model/document/element-kinds";
import { type NewFields, newParagraph } from "@model/document/new-paragraph";
import {
  childOrder,
  type HoldsDocument,
  mainOrder,
  type OrderPath,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation } from "../types";

const STASH = [":document", ":stash"] as const;

const idBefore = (ids: readonly ParagraphId[], id: ParagraphId | undefined): ParagraphId | null =>
  id === undefined ? null : (ids[ids.indexOf(id) - 1] ?? null);

type HoldsAccount = HoldsDocument & { readonly "current-account"?: { readonly id?: string } | null };

type StashFields = NewFields & { readonly "beat-ids": ValueSet<ParagraphId> };

/** Takes paragraphs out of an order into a new stash item. Without ids the item is empty. */
export function stashParagraphsOps(
  state: HoldsAccount,
  fields: StashFields,
  options: {
    readonly "order-path"?: OrderPath;
    readonly "move-ids"?: readonly ParagraphId[];
    readonly "after-id"?: ParagraphId | null;
    readonly now: Date;
  },
): readonly [item: Paragraph, insert: DocumentOperation, move: DocumentOperation | undefined] {
  if (!fields["beat-ids"]) throw new InvariantError("Missing stash beat IDs", { fields, options });
  const { "order-path": path = mainOrder, "move-ids": ids = [], now } = options;
  const anchor = options["after-id"] ?? idBefore(orderIds(state, path), ids[0]);
  // The first line of a note came from that note; without any place, it would return to the top of the text.
  const place = anchor ?? (path[1] === ":paragraphs" ? String(path[2]) : undefined);
  const item = newParagraph(":stash-item", {
    "paragraph-order": [],
    "stashed-at": now,
    "stashed-by": state["current-account"]?.id,
    ...fields,
    ...(ids.length > 1 && { "stashed-ids": ids }),
    ...(place && { "after-id": place }),
  });
  const insert: DocumentOperation = [
    ":insert-paragraphs-after",
    { path: STASH, "after-paragraph-id": null, paragraphs: [item] },
  ];
  if (ids.length === 0) return [item, insert, undefined];
  const to = childOrder(item.id);
  const move: DocumentOperation = [
    ":paragraphs/move",
    { "paragraph-ids": ids, "from-path": path, "from-id": anchor, "to-path": to, "to-id": null },
  ];
  return [item, insert, move];
}

const removingItem = (state: HoldsDocument, item: Paragraph): DocumentOperation => [
  ":remove-paragraphs-after",
  {
    path: STASH,
    "after-paragraph-id": idBefore(orderIds(state, STASH), item.id),
    paragraphs: [{ ...item, "paragraph-order": [] }],
  },
];

/** For a writer who takes a line out of this order: an item that held nothing else goes, unless it is an omitted scene. */
export function emptiedItemOps(
  state: HoldsDocument,
  from: OrderPath,
  id: ParagraphId,
): readonly DocumentOperation[] {
  const item = paragraphById(state, String(from[2]));
  const isEmptied = orderIds(state, from).every((each) => each === id);
  return item?.kind === ":stash-item" && !item["omitted?"] && isEmptied ? [removingItem(state, item)] : [];
}

/** The lines that their writers have brought back out of the item, and that still stand behind this place. */
export function broughtBack(
  state: HoldsDocument,
  item: Paragraph,
  path: OrderPath,
  after: ParagraphId | null | undefined,
): readonly ParagraphId[] {
  const stashed = item["stashed-ids"] ?? [];
  const below = orderIds(state, path);
  const start = after ? below.indexOf(after) + 1 : 0;
  const end = below.findIndex((id, index) => index >= start && !stashed.includes(id));
  return below.slice(start, end < 0 ? undefined : end);
}

/** Puts what a stash item holds back into an order; nothing when the item is gone. */
export function unstashOps(
  state: HoldsDocument,
  {
    "after-id": afterId,
    "order-path": path,
    "stash-item-id": itemId,
  }: {
    readonly "after-id"?: ParagraphId | null;
    readonly "order-path": OrderPath;
    readonly "stash-item-id": ParagraphId;
  },
): readonly DocumentOperation[] | undefined {
  const item = paragraphById(state, itemId);
  if (!item) return undefined;
  const from = childOrder(itemId);
  const stashed = orderParagraphs(state, from);
  const isScript = path.length === mainOrder.length && mainOrder.every((key, index) => path[index] === key);
  const lines = isScript ? orderParagraphs(state) : [];
  const holders = new Map(lines.map((line) => [line["beat-id"], line]));
  const below = lines[lines.findIndex(({ id }) => id === afterId) + 1];
  const conflicts = stashed.flatMap(({ id, kind, "beat-id": beatId }): DocumentOperation[] => {
    const holder = beatId && holders.get(beatId);
    if (!holder) return [];
    // What follows it has the card only because this heading went.
    const isHeir = reachOf(holder.kind) < SCENE_REACH || holder === below;
    const isBack =
      reachOf(kind) >= SCENE_REACH && isHeir && !endsSection(cardReach(kind), holder.kind, false);
    const change = {
      "paragraph-id": isBack ? holder.id : id,
      from: dict<Field, unknown>([[":beat-id", beatId]]),
      to: dict<Field, unknown>([[":beat-id", null]]),
      "stash/drop-beat-conflict?": true,
    };
    return [[":set-fields", change]];
  });
  const order = item["stashed-ids"] ?? [];
  const back = broughtBack(state, item, path, afterId);
  const lineAbove = (id: ParagraphId) =>
    order.slice(0, Math.max(0, order.indexOf(id))).findLast((each) => back.includes(each)) ?? afterId ?? null;
  // The last ones first, so that each part comes right behind its line.
  const moves = [...back.toReversed(), afterId ?? null].flatMap((above): DocumentOperation[] => {
    const ids = stashed.map(({ id }) => id).filter((id) => lineAbove(id) === above);
    const places = { "from-path": from, "from-id": null, "to-path": path, "to-id": above };
    return ids.length > 0 ? [[":paragraphs/move", { "paragraph-ids": ids, ...places }]] : [];
  });
  return [...conflicts, ...moves, removingItem(state, item)];
}
