import { type Dict, dict, entries, isMap, keys } from "@model/data";
import { childIds, childOrderFields, isChildOrderField } from "@model/document/orders";
import { childOrder, type OrderPath, type Paragraph } from "@model/document/paragraph";
import { isSameField } from "@model/document/paragraph-text";
import { type Field, isRichText, type ParagraphId } from "@model/document/rich-text";
import { opOrderPath, toPathOperations } from "../applying/document-operations";
import { applyPathOperation } from "../applying/path-operations";
import { isInsert } from "../text/text-change";
import type { DocumentOperation } from "../types";
import { inverse } from "../undoing/inverse";
import { isArranging, rearrangementOf, samePlace, type TransformedPair } from "./arrange-paragraphs";
import { fieldOf, fieldsOperation, type Write, writesOf } from "./field-pairs";
import { type Place, samePath } from "./known-orders";
import {
  keptTogether,
  originOf,
  returnToPlace,
  revival,
  withoutHeld,
  withoutMoved,
  withoutOrigin,
  withoutPlaces,
  withStep,
} from "./origins";
import {
  addedParagraphs,
  changedBy,
  clearedLinks,
  type FieldsOperation,
  type Insertion,
  isKind,
  type Of,
  orderOf,
  type Removal,
  type Split,
} from "./pair-basics";

export const removedParagraphs = (operation: DocumentOperation): readonly Paragraph[] => {
  if (operation[0] === ":cards/remove" || operation[0] === ":merge") return [operation[1].paragraph];
  return operation[0] === ":remove-paragraphs-after" && !operation[1]["only-refs?"]
    ? operation[1].paragraphs
    : [];
};

/** The operation with the paragraph as the other one left it, so that undoing a removal brings everything back. */
export function withChanges<Operation extends Removal | Insertion | Split>(
  operation: Operation,
  id: ParagraphId,
  change: DocumentOperation,
): Operation {
  const update = (paragraph: Paragraph) => (paragraph.id === id ? changedBy(paragraph, change) : paragraph);
  const [kind, params] = operation;
  // Safe: only paragraphs are replaced, by paragraphs.
  return ("paragraphs" in params
    ? [kind, { ...params, paragraphs: params.paragraphs.map(update) }]
    : [kind, { ...params, paragraph: update(params.paragraph) }]) as unknown as Operation;
}

/** What brings the one paragraph in, and the removal of all others. */
export function sparing(
  removal: Of<":remove-paragraphs-after"> | Of<":cards/remove">,
  paragraph: Paragraph,
): TransformedPair {
  if (isKind(removal, ":cards/remove")) return [[[":cards/add", { paragraph, "revived?": true }]], []];
  const removed = removal[1].paragraphs;
  const at = removed.findIndex(({ id }) => id === paragraph.id);
  const { path, after } = rearrangementOf(removal).from!;
  const [above, below] = [removed.slice(0, at), removed.slice(at + 1)];
  const returning = (from: ParagraphId | null) =>
    returnToPlace(removal[1], paragraph.id, { path, after: from });
  // It goes back before the others are removed: what stood behind it there finds its place by it.
  const left = returning(above.at(-1)?.id ?? after);
  const isAbove = left.some((move) => samePlace(rearrangementOf(move).to!, { path, after }));
  const parts =
    left.length > 0
      ? [{ "after-paragraph-id": isAbove ? paragraph.id : after, paragraphs: [...above, ...below] }]
      : [
          { "after-paragraph-id": after, paragraphs: above },
          { "after-paragraph-id": paragraph.id, paragraphs: below },
        ];
  const others = withoutOrigin(withoutMoved(removal, paragraph.id), [paragraph.id]);
  const removals = parts
    .filter(({ paragraphs }) => paragraphs.length > 0)
    .map((part) => {
      const elsewhere = removed.filter((each) => !part.paragraphs.includes(each));
      return withoutOrigin([others[0], { ...others[1], ...part }], idsOf(elsewhere));
    });
  return [
    [
      ...revival({ path, after, gone: idsOf(above) }, [paragraph], originOf(removal, paragraph.id)),
      ...returning(after),
    ],
    [...left, ...keptTogether(others, removals)],
  ];
}

const idsOf = (paragraphs: readonly Paragraph[]): readonly ParagraphId[] => paragraphs.map(({ id }) => id);

/** The paragraphs that the orders of this one hold. */
export const heldIds = (paragraph: Paragraph): readonly ParagraphId[] =>
  Array.from(entries(paragraph)).flatMap(([field, value]) =>
    // Safe: an order holds ids.
    isChildOrderField(field) && Array.isArray(value) ? (value as ParagraphId[]) : [],
  );

/** Where each of them stands. */
export const heldPlaces = (holders: readonly Paragraph[]): readonly (readonly [ParagraphId, Place])[] =>
  holders.flatMap((holder) =>
    childOrderFields.flatMap((field) =>
      (childIds(holder, field) ?? []).map(
        (id, k, ids) => [id, { path: childOrder(holder.id, field), after: ids[k - 1] ?? null }] as const,
      ),
    ),
  );

const holdsText = (value: unknown): boolean =>
  Array.from(entries(value as Dict<Field, unknown> | undefined)).some(([, field]) =>
    isRichText(field) ? field.t !== "" : isMap(field) && holdsText(field),
  );

/** An empty line may hold alternates with words. */
const bringsText = (paragraph: Paragraph): boolean => holdsText(paragraph) || heldIds(paragraph).length > 0;

/** The paragraphs that the operation writes new words in, or gives new paragraphs with words. */
function writtenIn(operation: DocumentOperation): readonly (ParagraphId | undefined)[] {
  const [kind, params] = operation;
  if (params["everywhere?"]) return [];
  if (kind === ":change-content")
    return params.change.some((edit) => isInsert(edit) && edit.i !== "")
      ? [params["paragraph-id"], params["parent-id"]]
      : [];
  if (kind === ":set-fields") {
    const isTyped = params["typed?"] && Array.from(entries(params.to)).some(([, text]) => text);
    return isTyped || holdsText(params.to) ? [params["paragraph-id"] ?? undefined] : [];
  }
  if (kind !== ":insert-paragraphs-after" || params["only-refs?"]) return [];
  // An empty line that its writer has undone the removal of may be written in already.
  if (!params["undo?"] && !params.paragraphs.some(bringsText)) return [];
  const path = opOrderPath(params);
  return path.length > 3 && path[1] === ":paragraphs" ? [path[2] as ParagraphId] : [];
}

/** A paragraph stays when somebody writes in it, or in what it holds, who doesn't know yet that it goes. */
export function writingAndRemoval(
  writing: DocumentOperation,
  removal: DocumentOperation,
): TransformedPair | undefined {
  if (!isKind(removal, ":remove-paragraphs-after") && !isKind(removal, ":cards/remove")) return undefined;
  const ids = writtenIn(writing);
  if (ids.length === 0) return undefined;
  const removed = removedParagraphs(removal);
  const withId = (id: ParagraphId | undefined) =>
    id && removed.find((each) => each.id === id || heldIds(each).includes(id));
  // An alternate may have moved since to another line than the one that it is named with.
  const paragraph = withId(ids[0]) || withId(ids[1]);
  // A mere reference can't come back.
  if (!paragraph?.kind) return undefined;
  const [added, others] = sparing(removal, paragraph);
  return [[...added, writing], others];
}

const ordersOf = (operation: DocumentOperation): readonly (OrderPath | undefined)[] => {
  if (isArranging(operation)) {
    const { from, to } = rearrangementOf(operation);
    return [from?.path, to?.path];
  }
  if (operation[0] === ":exchange") return [operation[1].path];
  return operation[0] === ":split" || operation[0] === ":merge" ? [orderOf(operation)] : [];
};

const sentBack = (move: Of<":paragraphs/move">): DocumentOperation => {
  const [kind, params] = inverse(move) as typeof move; // safe: a move's inverse is one
  return [kind, { ...params, "restoring?": true }];
};

/** What was put into a line of a removed note, as the alternates of a joined one are, goes back where it came from. */
function moveIntoHeld(removal: Removal, move: Of<":paragraphs/move">): TransformedPair | undefined {
  const [source, target] = ordersOf(move).map((path) =>
    removedParagraphs(removal).find(
      (each) => path && path.length > 3 && heldIds(each).includes(path[2] as ParagraphId),
    ),
  );
  if (!target || source === target || move[1]["restoring?"]) return undefined;
  return [[sentBack(move), removal], []];
}

export function removalAndOther(removal: Removal, other: DocumentOperation): TransformedPair | undefined {
  const removed = removedParagraphs(removal);
  if (removed.length === 0) return undefined;
  if (other[0] === ":change-content" || other[0] === ":set-fields") {
    const id = other[1]["paragraph-id"];
    const paragraph = removed.find((each) => each.id === id);
    if (!paragraph) return undefined;
    const changed = withChanges(removal, paragraph.id, other);
    return [
      [isKind(changed, ":remove-paragraphs-after") ? withStep(changed, paragraph, other) : changed],
      [],
    ];
  }
  const [source, target] = ordersOf(other).map((path) => containerOf(path, removed));
  if (!source && !target) return isKind(other, ":paragraphs/move") ? moveIntoHeld(removal, other) : undefined;
  // Also a move that starts in a removed container: it would pull back what somebody else has taken out.
  if (isKind(other, ":paragraphs/move") && target && !(source && other[1]["restoring?"])) {
    // Paragraphs that have no other place to go keep the container alive.
    if (other[1]["restoring?"] || other[1]["homeless?"]) {
      if (isKind(removal, ":merge")) return [[], [inverse(removal), other]];
      const [added, others] = sparing(
        leftBy(other, removal, source),
        removed.find(({ id }) => id === target)!,
      );
      return [others, [...added, other]];
    }
    // What was put into the removed container goes back where it came from.
    return [[sentBack(other), removal], []];
  }
  const changed = inContainers(removal, [source, target], other);
  if (!isKind(other, ":paragraphs/move")) return [[changed], [other]];
  if (!target) return [[leftBy(other, removal, source)], [[other[0], { ...other[1], "homeless?": true }]]];
  if (!isKind(changed, ":remove-paragraphs-after")) return [[changed], [other]];
  // Between two parts of one paragraph it belongs to what has become of that.
  const origin = source && source !== target ? originOf(changed, source) : undefined;
  if (origin && origin === originOf(changed, target))
    return [[withStep(changed, origin.paragraph, other)], []];
  // A mere reference can't come back.
  const mayReturn = removed.some(({ id, kind }) => id === target && kind);
  return [[changed], mayReturn ? [[other[0], { ...other[1], "absent?": true }]] : [other]];
}

export const containerOf = (
  path: OrderPath | undefined,
  paragraphs: readonly Paragraph[],
): ParagraphId | undefined =>
  path && path.length > 3 && path[1] === ":paragraphs"
    ? paragraphs.find(({ id }) => id === path[2])?.id
    : undefined;

const inContainers = <Operation extends Removal | Insertion | Split>(
  operation: Operation,
  containers: readonly (ParagraphId | undefined)[],
  change: DocumentOperation,
): Operation =>
  Array.from(new Set(containers)).reduce(
    (current, id) => (id ? withChanges(current, id, change) : current),
    operation,
  );

/** The removal after the move has taken something out of the container. */
function leftBy<Operation extends Removal>(
  move: Of<":paragraphs/move">,
  removal: Operation,
  container: ParagraphId | undefined,
): Operation {
  const left = inContainers(removal, [container], move);
  // Safe: the kind stays.
  return container && isKind(left, ":remove-paragraphs-after")
    ? (withoutHeld(left, move[1]["paragraph-ids"]) as Operation)
    : left;
}

/** The move as it takes the paragraphs from where they come back. */
function fromHolder(move: DocumentOperation, added: readonly Paragraph[]): DocumentOperation {
  if (!isKind(move, ":paragraphs/move") || move[1]["from-path"]?.[1] !== ":paragraphs") return move;
  const [, held] = heldPlaces(added).find(([id]) => id === move[1]["paragraph-ids"][0]) ?? [];
  if (!held || samePath(held.path, rearrangementOf(move).from!.path)) return move;
  return [move[0], { ...move[1], "from-path": held.path, "from-id": held.after }];
}

/** A container comes back while something happened to what it held. */
export function insertionAndOther(
  insertion: Insertion | Split,
  moving: DocumentOperation,
): TransformedPair | undefined {
  const added = isKind(insertion, ":split") ? [insertion[1].paragraph] : insertion[1].paragraphs;
  const other = fromHolder(moving, added);
  const containers = ordersOf(other).map((path) => containerOf(path, added));
  if ((!isKind(insertion, ":split") && insertion[1]["only-refs?"]) || !containers.some(Boolean))
    return undefined;
  const changed = inContainers(insertion, containers, other);
  if (!isKind(other, ":paragraphs/move") || !other[1]["absent?"]) return [[changed], [other]];
  const { "absent?": _, ...params } = other[1];
  // What would go back because its container had gone stays when that returns. What follows the move must learn it.
  if (!containers[1]) {
    const [kind, back] = inverse([other[0], params]) as typeof other;
    return [[changed, [kind, { ...back, "homeless?": true }]], []];
  }
  return [[changed], [[other[0], params]]];
}

/** Who removes a paragraph then clears the links to it. When it comes back for what somebody writes in it, they stay. */
export function returnAndUnlinking(
  insertion: Insertion,
  fields: FieldsOperation,
): TransformedPair | undefined {
  if (!insertion[1]["revived?"]) return undefined;
  const links = clearedLinks(fields).filter(([, id]) =>
    insertion[1].paragraphs.some((each) => each.id === id),
  );
  if (links.length === 0) return undefined;
  // An undo that leaves no such field names it twice.
  const { unset: _, ...params } = fields[1];
  const cleared = dict<Field, unknown>(links.map(([field]) => [field, null]));
  const linking: FieldsOperation = [
    ":set-fields",
    { ...params, from: cleared, to: dict<Field, unknown>(links) },
  ];
  const isOther = ({ path }: Write) => !links.some(([field]) => isSameField(field, fieldOf(path)));
  return [[insertion, linking], fieldsOperation(fields, writesOf(fields).filter(isOther))];
}

/** The removal without what can't come back as it was any more after the other operation. */
export function withLivingOrigins(operation: DocumentOperation, other: DocumentOperation): DocumentOperation {
  if (!isKind(operation, ":remove-paragraphs-after") || !(operation[1].origins || operation[1].moved))
    return operation;
  const gone = isKind(other, ":exchange") ? other[1].old : removedParagraphs(other);
  const taken = isKind(other, ":paragraphs/move") ? other[1]["paragraph-ids"] : idsOf(gone);
  return withoutPlaces(withoutOrigin(operation, idsOf(addedParagraphs(other))), taken);
}

/** A container's order is set as a whole while something happens in it: that happens to the new order too. */
export function fieldsAndOrder(
  fields: FieldsOperation,
  other: DocumentOperation,
): TransformedPair | undefined {
  const { "paragraph-id": id, from, to } = fields[1];
  const isSet = (path: OrderPath | undefined) =>
    path?.length === 4 && path[2] === id && Array.from(keys(to)).some((field) => field === path[3]);
  if (!ordersOf(other).some(isSet)) return undefined;
  const steps = toPathOperations(other).filter(({ p }) => p.length === 4 && p[2] === id);
  const changed = (values: typeof to) =>
    dict(
      Array.from(entries(values), ([field, value]) => [
        field,
        steps
          .filter(({ p }) => p[3] === field)
          .reduce((holder, step) => applyPathOperation(holder, { ...step, p: [":value"] }), { value }).value,
      ]),
    );
  return [[[":set-fields", { ...fields[1], from: changed(from), to: changed(to) }]], [other]];
}
