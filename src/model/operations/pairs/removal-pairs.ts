import { dict, entries, keys } from "@model/data";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { toPathOperations } from "../document-operations";
import { inverse } from "../inverse";
import { applyPathOperation } from "../path-operations";
import type { DocumentOperation } from "../types";
import { isArranging, rearrangementOf, type TransformedPair } from "./arrange-paragraphs";
import { type FieldsOperation, type Insertion, isKind, orderOf, type Removal } from "./pair-basics";

export const removedParagraphs = (operation: DocumentOperation): readonly Paragraph[] => {
  if (operation[0] === ":cards/remove" || operation[0] === ":merge") return [operation[1].paragraph];
  return operation[0] === ":remove-paragraphs-after" && !operation[1]["only-refs?"]
    ? operation[1].paragraphs
    : [];
};

/** The operation with the paragraph as the other one left it, so that undoing a removal brings everything back. */
function withChanges<Operation extends Removal | Insertion>(
  operation: Operation,
  id: ParagraphId,
  change: DocumentOperation,
): Operation {
  const update = (paragraph: Paragraph): Paragraph => {
    if (paragraph.id !== id) return paragraph;
    return toPathOperations(change)
      .filter(({ p }) => p[2] === id && p.length > 2)
      .reduce(
        (current, operation) => applyPathOperation(current, { ...operation, p: operation.p.slice(3) }),
        paragraph,
      );
  };
  const [kind, params] = operation;
  // Safe: only paragraphs are replaced, by paragraphs.
  return ("paragraphs" in params
    ? [kind, { ...params, paragraphs: params.paragraphs.map(update) }]
    : [kind, { ...params, paragraph: update(params.paragraph) }]) as unknown as Operation;
}

const ordersOf = (operation: DocumentOperation): readonly (OrderPath | undefined)[] => {
  if (isArranging(operation)) {
    const { from, to } = rearrangementOf(operation);
    return [from?.path, to?.path];
  }
  return operation[0] === ":split" || operation[0] === ":merge" ? [orderOf(operation)] : [];
};

export function removalAndOther(removal: Removal, other: DocumentOperation): TransformedPair | undefined {
  const removed = removedParagraphs(removal);
  if (removed.length === 0) return undefined;
  if (other[0] === ":change-content" || other[0] === ":set-fields") {
    const id = other[1]["paragraph-id"];
    return id && removed.some((paragraph) => paragraph.id === id)
      ? [[withChanges(removal, id, other)], []]
      : undefined;
  }
  const [source, target] = ordersOf(other).map((path) => containerOf(path, removed));
  if (!source && !target) return undefined;
  // Also a move that starts in a removed container: it would pull back what somebody else has taken out.
  if (isKind(other, ":paragraphs/move") && target && !(source && other[1]["restoring?"])) {
    // Paragraphs that have no other place to go keep the container alive.
    if (other[1]["restoring?"]) {
      const revival: DocumentOperation = isKind(removal, ":remove-paragraphs-after")
        ? [":insert-paragraphs-after", { ...removal[1], "revived?": true }]
        : inverse(removal);
      return [[], [revival, other]];
    }
    // What was put into the removed container goes back where it came from.
    const [kind, params] = inverse(other) as typeof other;
    return [[[kind, { ...params, "restoring?": true }], removal], []];
  }
  return [[inContainers(removal, [source, target], other)], [other]];
}

export const containerOf = (
  path: OrderPath | undefined,
  paragraphs: readonly Paragraph[],
): ParagraphId | undefined =>
  path && path.length > 3 && path[1] === ":paragraphs"
    ? paragraphs.find(({ id }) => id === path[2])?.id
    : undefined;

const inContainers = <Operation extends Removal | Insertion>(
  operation: Operation,
  containers: readonly (ParagraphId | undefined)[],
  change: DocumentOperation,
): Operation =>
  Array.from(new Set(containers)).reduce(
    (current, id) => (id ? withChanges(current, id, change) : current),
    operation,
  );

/** A container comes back while something happened to what it held. */
export function insertionAndOther(
  insertion: Insertion,
  other: DocumentOperation,
): TransformedPair | undefined {
  const containers = ordersOf(other).map((path) => containerOf(path, insertion[1].paragraphs));
  if (insertion[1]["only-refs?"] || !containers.some(Boolean)) return undefined;
  return [[inContainers(insertion, containers, other)], [other]];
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
