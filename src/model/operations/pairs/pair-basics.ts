import { entries, equal, lookup } from "@model/data";
import { mainOrder, type OrderPath, type Paragraph } from "@model/document/paragraph";
import { fieldPath } from "@model/document/paragraph-text";
import type { Field } from "@model/document/rich-text";
import { toPathOperations } from "../applying/document-operations";
import { applyPathOperation } from "../applying/path-operations";
import { type TransformOptions, transformTextOps } from "../text/transform-text";
import type { DocumentOperation, OperationKind, TextChange } from "../types";
import { inverse } from "../undoing/inverse";
import type { TransformedPair } from "./arrange-paragraphs";

export type Of<Kind extends OperationKind> = Extract<DocumentOperation, readonly [Kind, unknown]>;
export type TextOperation = Of<":change-content">;
export type FieldsOperation = Of<":set-fields">;
export type Split = Of<":split">;
export type Merge = Of<":merge">;
export type Removal = Of<":remove-paragraphs-after"> | Of<":cards/remove"> | Merge;
export type Insertion = Of<":insert-paragraphs-after">;

export const isKind = <Kind extends OperationKind>(
  operation: DocumentOperation,
  kind: Kind,
): operation is Of<Kind> => operation[0] === kind;

/** The paragraph as the operation leaves it. */
export const changedBy = (paragraph: Paragraph, change: DocumentOperation): Paragraph =>
  toPathOperations(change)
    .filter(({ p }) => p[2] === paragraph.id && p.length > 2)
    .reduce(
      (current, operation) => applyPathOperation(current, { ...operation, p: operation.p.slice(3) }),
      paragraph,
    );

export const addedParagraphs = (operation: DocumentOperation): readonly Paragraph[] => {
  if (operation[0] === ":cards/add" || operation[0] === ":split") return [operation[1].paragraph];
  return operation[0] === ":insert-paragraphs-after" && !operation[1]["only-refs?"]
    ? operation[1].paragraphs
    : [];
};

/** The fields that named another paragraph, as far as one can tell, and name none any more. */
export const clearedLinks = ([, { from, to }]: FieldsOperation): readonly (readonly [Field, string])[] =>
  Array.from(entries(from)).flatMap(([field, id]) =>
    typeof id === "string" && lookup(to, field) === null ? [[field, id] as const] : [],
  );

export const isContent = (field: Field | undefined): boolean => {
  const keys = fieldPath(field);
  return keys.length === 1 && keys[0] === ":content";
};

export const textOperation = (
  original: TextOperation,
  change: TextChange,
  id = original[1]["paragraph-id"],
): readonly TextOperation[] =>
  change.length > 0 ? [[":change-content", { ...original[1], "paragraph-id": id, change }]] : [];

export const shifted = (change: TextChange, by: number): TextChange =>
  by === 0 ? change : change.map((edit) => ({ ...edit, p: edit.p + by }));

export const orderOf = (operation: Split | Merge): OrderPath => {
  const path = operation[1]["order-path"];
  return path?.length ? path : mainOrder;
};

const wasMerged = ([, params]: TextOperation): boolean => Boolean(params["merged-from"]?.length);

/** Whether others' texts are put on the same side of both. */
export const areOrderedAlike = (a: TextOperation, b: TextOperation): boolean =>
  wasMerged(a) === wasMerged(b) && a[1]["writer-at"] === b[1]["writer-at"];

/**
 * At one place the later text comes first. But one that comes back stands on the side of its writer on which it was, and
 * one that a merge brought up from the next paragraph stays behind the seam, where it must be when the merge is taken back.
 */
export function orderedBy(
  a: TextOperation,
  b: TextOperation,
  options: TransformOptions | undefined,
): TransformOptions | undefined {
  const [first, later] = [a[1]["writer-at"], b[1]["writer-at"]];
  const isBehind = later
    ? later === ":start"
    : first
      ? first === ":end"
      : wasMerged(b) && !wasMerged(a) && !options?.["undoes?"];
  return isBehind ? { ...options, "behind?": true } : options;
}

export function textAndText(
  a: TextOperation,
  b: TextOperation,
  options: TransformOptions | undefined,
): TransformedPair {
  // What comes back on both sides is there once.
  if (a[1]["revived?"] && b[1]["revived?"] && equal(a[1].change, b[1].change)) return [[], []];
  const [changeA, changeB] = transformTextOps(a[1].change, b[1].change, orderedBy(a, b, options));
  return [textOperation(a, changeA), textOperation(b, changeB)];
}

/** `first` stands and `second` is taken back. */
export const undoneBy = (first: DocumentOperation, second: DocumentOperation): TransformedPair => [
  [],
  [inverse(second), first],
];

/** For rules that trace their pair back to others. */
export type PairTransform = (a: DocumentOperation, b: DocumentOperation) => TransformedPair;

/** Nothing when it isn't about this pair. */
export type PairRule = (x: DocumentOperation, y: DocumentOperation) => TransformedPair | undefined;

export function inEitherRole(
  rule: PairRule,
  a: DocumentOperation,
  b: DocumentOperation,
): TransformedPair | undefined {
  const result = rule(a, b);
  if (result) return result;
  const swapped = rule(b, a);
  return swapped && [swapped[1], swapped[0]];
}
