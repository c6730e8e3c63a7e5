// What the shapes of all subjects are made of, beside `data/shapes.ts`.
import { isRecord, type Keyword } from "@model/data";
import { between, isPlain, isText, listOf, recordOf, type Shape } from "@model/data/shapes";
import type { NumberRecord } from "./paragraph";
import { isValidMarkRange, type MarkRange } from "./rich-text";
import { isCountable } from "./screenplay/scene-number";

export type FieldShapes = { readonly [field: string]: Shape };

/** The default export of `model/<subject>/shapes.ts`. Null always passes, and orders need no shape. */
export type DocumentShapes = {
  /** Fields of a paragraph of any kind. */
  readonly paragraph?: FieldShapes;
  /** Fields of one kind; for it they take the place of the shapes above. */
  readonly kinds?: { readonly [kind: Keyword]: FieldShapes };
  /** Fields of the document itself. Where several subjects give one a shape, all must hold. */
  readonly document?: FieldShapes;
  /** Fields of the document that only the service writes. */
  readonly serviceFields?: readonly Keyword[];
};

export const isCount = between(0, 1000);

export const isMarks = recordOf(
  {
    link: (value) => value === false || isText(value),
    "container-ref": (value) =>
      value === false || recordOf({ "order-path": listOf(isPlain) }, isPlain)(value),
  },
  isPlain,
);

export const isRichText: Shape = (value) => {
  if (!isRecord(value) || typeof value["t"] !== "string") return false;
  const { t, ms } = value;
  if (ms === undefined) return true;
  const isRange = (range: MarkRange, k: number, all: readonly MarkRange[]) =>
    isRecord(range) &&
    isValidMarkRange(range, t.length) &&
    range.start >= (all[k - 1]?.end ?? 0) &&
    isMarks(range.marks);
  return Array.isArray(ms) && ms.every(isRange);
};

const hasNumberParts = recordOf<NumberRecord>(
  { sub: Array.isArray, "min-digits": isCount, missing: between(0, 100_000) },
  isPlain,
);
// Safe: its parts have just been looked at.
export const isNumbering: Shape = (value) => hasNumberParts(value) && isCountable(value as NumberRecord);

export const isPixels: Shape = (value) =>
  listOf(between(0, 1_000_000))(value) && (value as unknown[]).length === 2;
