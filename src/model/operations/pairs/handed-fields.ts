// A value that goes from one paragraph to another, as the name of an act does when its first beat moves away. What others
// write there meanwhile goes along.

import { dict, entries, equal, getIn, lookup } from "@model/data";
import { fieldPath, isSameField } from "@model/document/paragraph-text";
import type { Field, ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation } from "../types";
import { inverse } from "../undoing/inverse";
import type { TransformedPair } from "./arrange-paragraphs";
import { afterWrite, fieldsOperation, isNothing, isPrefix, withoutField, writesOf } from "./field-pairs";
import { type FieldsOperation, inEitherRole, isKind, type Of, type PairTransform } from "./pair-basics";
import { removedParagraphs, withChanges } from "./removal-pairs";

type Operations = readonly DocumentOperation[];
type HandingOver = Of<":hand-over">;

/** The handing over that the two operations make up. */
function handingOf(
  arriving: DocumentOperation,
  leaving: DocumentOperation | undefined,
): HandingOver | undefined {
  if (arriving[0] !== ":set-fields" || leaving?.[0] !== ":set-fields") return undefined;
  const { "paragraph-id": to, "other-id": from, to: values, from: before, unset: _, ...flags } = arriving[1];
  const gone = leaving[1];
  if (!from || !to || gone["paragraph-id"] !== from || gone["other-id"] !== to) return undefined;
  const [[field, value] = [], ...others] = Array.from(entries(values));
  if (!field || others.length > 0 || isNothing(value) || !isNothing(lookup(before, field))) return undefined;
  const isSame = equal(lookup(gone.from, field), value) && isNothing(lookup(gone.to, field));
  return isSame ? [":hand-over", { ...flags, field, value, from, to }] : undefined;
}

/** Makes one operation of the two that take a value from one paragraph to another. */
export function withHandings(operations: Operations): Operations {
  if (!operations.some(([kind, params]) => kind === ":set-fields" && params["other-id"])) return operations;
  const joined: DocumentOperation[] = [];
  for (let k = 0; k < operations.length; k++) {
    const handing = handingOf(operations[k]!, operations[k + 1]);
    joined.push(handing ?? operations[k]!);
    if (handing) k++;
  }
  return joined;
}

/** As undoing leaves a field that had nothing. */
const emptying = (field: Field, value: unknown, id: ParagraphId, flags: object = {}): FieldsOperation => {
  const [from, to] = [value, null].map((each) => dict<Field, unknown>([[field, each]]));
  return [
    ":set-fields",
    { ...flags, "paragraph-id": id, from: from!, to: to!, unset: [field], "typed?": true },
  ];
};

/** As it is stored, sent and applied: the one paragraph gets the value, then the other loses it. */
export function handingOps(
  field: Field,
  value: unknown,
  from: ParagraphId,
  to: ParagraphId,
  flags: object = {},
): readonly DocumentOperation[] {
  const [held, none] = [value, null].map((each) => dict<Field, unknown>([[field, each]]));
  return [
    [
      ":set-fields",
      { ...flags, "paragraph-id": to, "other-id": from, from: none!, to: held!, "typed?": true },
    ],
    emptying(field, value, from, { ...flags, "other-id": to }),
  ];
}

const partsOf = (operation: DocumentOperation): Operations => {
  if (!isKind(operation, ":hand-over")) return [operation];
  const { field, value, from, to, ...flags } = operation[1];
  return handingOps(field, value, from, to, flags);
};

export const withoutHandings = (operations: Operations): Operations =>
  operations.some((each) => isKind(each, ":hand-over")) ? operations.flatMap(partsOf) : operations;

/** The first one stands, unless the other is the only way out. Two that do the same count as one. */
function bothHandings(a: HandingOver, b: HandingOver): TransformedPair {
  const [first, second] = [a[1], b[1]];
  const [isOneSource, isOneTarget] = [first.from === second.from, first.to === second.to];
  if (!isSameField(first.field, second.field) || !(isOneSource || isOneTarget)) return [[a], [b]];
  if (isOneSource && isOneTarget) return [[], []];
  // From where the other one has taken the value, or once that one's own has left the place again.
  const after = (standing: HandingOver, other: HandingOver): Operations => {
    const [kind, params] = standing;
    if (isOneSource) return [[kind, { ...params, from: other[1].to }]];
    const isReturning = params["returning?"] && { "returning?": true as const };
    return [inverse([kind, { ...other[1], ...isReturning }]), standing];
  };
  return second["returning?"] && !first["returning?"] ? [[], after(b, a)] : [after(a, b), []];
}

/** The other paragraph has got a value of its own meanwhile. Of two texts both stay. */
function ontoValue(handing: HandingOver, fields: FieldsOperation): TransformedPair {
  const { field, value, from, to } = handing[1];
  const own = lookup(fields[1].to, field) ?? null;
  const isText = fields[1]["typed?"] && typeof value === "string" && typeof own === "string";
  const both = isText && value !== own ? `${value} ${own}`.trim() : value;
  const becoming = (before: unknown): Operations => {
    const [old, now] = [before, both].map((each) => dict<Field, unknown>([[field, each]]));
    return equal(before, both)
      ? []
      : [[":set-fields", { "paragraph-id": to, from: old!, to: now!, "typed?": true }]];
  };
  return [
    [...becoming(own), emptying(field, value, from)],
    [...withoutField(fields, field), ...becoming(value)],
  ];
}

/** What is written in the old place comes to the new one. */
function handingAndFields(handing: HandingOver, fields: FieldsOperation): TransformedPair {
  const { field, value, from, to } = handing[1];
  const id = fields[1]["paragraph-id"];
  const inside = writesOf(fields).filter(({ path }) => isPrefix(fieldPath(field), path));
  if (inside.length === 0 || (id !== from && id !== to)) return [[handing], [fields]];
  if (id === to) return ontoValue(handing, fields);
  const others = withoutField(fields, field);
  const changed = inside.reduce(
    (current: unknown, each) => afterWrite(current, fieldPath(field), each),
    value,
  );
  if (isNothing(changed))
    return [
      [emptying(field, null, from), emptying(field, null, to)],
      [...others, emptying(field, value, to)],
    ];
  return [
    [[handing[0], { ...handing[1], value: changed }]],
    [...others, ...fieldsOperation([fields[0], { ...fields[1], "paragraph-id": to }], inside)],
  ];
}

/**
 * Where one of them goes meanwhile, nothing is handed over. A value that has gone back for that reason goes there again
 * when somebody removes the paragraph who has seen it there: so it returns with that.
 */
function handingAndRemoval(handing: HandingOver, other: DocumentOperation): TransformedPair | undefined {
  const { from, to, "returning?": isReturning, "restoring?": isRestoring } = handing[1];
  const gone = removedParagraphs(other).map(({ id }) => id);
  const givesWay = gone.includes(from) || (gone.includes(to) && !isReturning);
  if (isRestoring || !givesWay) return undefined;
  const flags = { "returning?": true as const, ...(isReturning && { "restoring?": true as const }) };
  return [[], [[handing[0], { ...handing[1], ...flags, from: to, to: from }], other]];
}

const handingAndEdit = (handing: HandingOver, other: DocumentOperation): TransformedPair | undefined =>
  isKind(other, ":set-fields") ? handingAndFields(handing, other) : handingAndRemoval(handing, other);

/** The other half went with the paragraph that had the value: when that comes back, the value still goes on from there. */
function halfAndReturn(half: DocumentOperation, returning: DocumentOperation): TransformedPair | undefined {
  if (!isKind(half, ":set-fields") || !isKind(returning, ":insert-paragraphs-after")) return undefined;
  const { "paragraph-id": to, "other-id": from, to: values } = half[1];
  const paragraph = from && returning[1].paragraphs.find(({ id }) => id === from);
  const [field, value] = Array.from(entries(values))[0] ?? [];
  if (!paragraph || !to || !field || isNothing(value) || !equal(getIn(paragraph, fieldPath(field)), value))
    return undefined;
  const leaving = emptying(field, value, from, { "other-id": to });
  return [withHandings([half, leaving]), [withChanges(returning, from, leaving)]];
}

/** Each list as it applies after the other. */
function listAndList(a: Operations, b: Operations, transform: PairTransform): TransformedPair {
  if (a.length === 0 || b.length === 0) return [a, b];
  if (a.length === 1 && b.length === 1) return transform(a[0]!, b[0]!);
  if (a.length === 1) {
    const [after, first] = listAndList(a, b.slice(0, 1), transform);
    const [last, rest] = listAndList(after, b.slice(1), transform);
    return [last, [...first, ...rest]];
  }
  const [first, after] = listAndList(a.slice(0, 1), b, transform);
  const [rest, last] = listAndList(a.slice(1), after, transform);
  return [[...first, ...rest], last];
}

/** Nothing where no value is handed over. */
export function handingAndOther(
  a: DocumentOperation,
  b: DocumentOperation,
  transform: PairTransform,
): TransformedPair | undefined {
  if (isKind(a, ":hand-over") && isKind(b, ":hand-over")) return bothHandings(a, b);
  const result = inEitherRole(
    (x, y) => (isKind(x, ":hand-over") ? handingAndEdit(x, y) : halfAndReturn(x, y)),
    a,
    b,
  );
  if (result || !(isKind(a, ":hand-over") || isKind(b, ":hand-over"))) return result;
  // Whatever else is done to the two paragraphs meets each of them by itself.
  const [first, second] = listAndList(partsOf(a), partsOf(b), transform);
  return [withHandings(first), withHandings(second)];
}
