import { equal, getIn } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import { fieldPath } from "@model/document/paragraph-text";
import { opOrderPath } from "../applying/document-operations";
import { transferSteps } from "../making/transfer-ops";
import type { TransformOptions } from "../text/transform-text";
import { touchedBy } from "../touched-by";
import type { DocumentOperation, Waiting } from "../types";
import { rearrangementOf, type TransformedPair } from "./arrange-paragraphs";
import { handingAndOther } from "./handed-fields";
import { asRemoved, outcomeOf, repeated } from "./origins";
import { changedBy, type Insertion, isKind, type Of } from "./pair-basics";
import { containerOf, heldIds, withChanges } from "./removal-pairs";
import { transformPair } from "./transform-pair";

/** What is left of a removal when another one took the same first: how the paragraphs had come to be, for their return. */
const removalsAfter = ([kind, params]: Of<":remove-paragraphs-after">): readonly DocumentOperation[] =>
  (params.origins ?? []).map((origin) => [
    ":no-op",
    { waiting: { operation: [kind, { ...params, origins: [origin] }], paragraph: origin.paragraph } },
  ]);

/** What is left of an operation on a paragraph that the removal takes. `after` is what has become of the removal. */
function waitingAfter(
  operation: DocumentOperation,
  removal: DocumentOperation,
  after: readonly DocumentOperation[],
): readonly DocumentOperation[] {
  if (!isKind(removal, ":remove-paragraphs-after")) return [];
  if (isKind(operation, ":remove-paragraphs-after")) return removalsAfter(operation);
  const removed = removal[1].paragraphs;
  if (isKind(operation, ":transfer")) {
    if (!operation[1]["returning?"]) return [];
    const [arriving, leaving] = transferSteps(operation[1]);
    // Both may be in one paragraph: the second half meets it as the first has left it.
    const next = withChanges(removal, arriving[1]["paragraph-id"], arriving);
    const halves = [...waitingAfter(arriving, removal, after), ...waitingAfter(leaving, next, after)];
    return halves.length === 2 ? halves : [];
  }
  if (isKind(operation, ":paragraphs/move")) {
    const { ids, from, to } = rearrangementOf(operation);
    const [source, target] = [from!, to!].map(({ path }) => containerOf(path, removed));
    // A removal that has become several has taken the move back.
    if (source && target && after.length === 1)
      return [[":no-op", { waiting: { operation, paragraph: removed.find(({ id }) => id === source)! } }]];
    const isGone = (id: unknown) => removed.some((each) => each.id === id && each.kind);
    const isWhole = ids.every(isGone) && !isGone(to!.after) && !isGone(to!.path[2]);
    const paragraph = removed.find(({ id }) => id === ids[0]);
    return isWhole && paragraph ? [[":no-op", { waiting: { operation, paragraph } }]] : [];
  }
  const isChange = isKind(operation, ":change-content") || isKind(operation, ":set-fields");
  const id = isChange || isKind(operation, ":split") ? operation[1]["paragraph-id"] : undefined;
  const paragraph = removed.find((each) => each.id === id && each.kind);
  return paragraph ? [[":no-op", { waiting: { operation, paragraph } }]] : [];
}

/** Whoever brings back what was moved brings it to where it went. */
function moveAndReturn(move: Of<":paragraphs/move">, insertion: Insertion): TransformedPair | undefined {
  const { ids, from, to } = rearrangementOf(move);
  const { paragraphs } = insertion[1];
  const [source, target] = [from!, to!].map(({ path }) => containerOf(path, paragraphs));
  const holder = target && paragraphs.find(({ id }) => id === source);
  if (holder && ids.every((id) => heldIds(holder).includes(id)))
    return [
      [move],
      [[insertion[0], { ...insertion[1], paragraphs: paragraphs.map((each) => changedBy(each, move)) }]],
    ];
  const own = rearrangementOf(insertion);
  if (!equal(ids, own.ids)) return undefined;
  const { path, after } = own.to!;
  return [
    [[move[0], { ...move[1], "from-path": path, "from-id": after }]],
    [[insertion[0], { ...insertion[1], path: to!.path, "after-paragraph-id": to!.after }]],
  ];
}

/** Whoever brings the paragraph back as it was brings it as the operation has left it. */
function changeAndReturn(waiting: Waiting, insertion: Insertion): TransformedPair | undefined {
  const { operation, paragraph } = waiting;
  const [kind, params] = insertion;
  const names = touchedBy([":no-op", { waiting }]);
  const isAlone = params.paragraphs.every(({ id }) => id === paragraph.id || !names.includes(id));
  // Of a text that is changed only the text itself counts.
  const part = (each: Paragraph) =>
    isKind(operation, ":change-content") ? getIn(each, fieldPath(operation[1].field)) : each;
  const isSame = (each: Paragraph) => each.id === paragraph.id && equal(part(each), part(paragraph));
  if (!isAlone || !params.paragraphs.some(isSame)) return undefined;
  const step = repeated(operation, opOrderPath(params));
  const paragraphs = params.paragraphs.flatMap((each) =>
    each.id === paragraph.id ? outcomeOf({ paragraph: each, steps: [step] }) : [each],
  );
  return [[step], [[kind, { ...params, paragraphs }]]];
}

function waitingAndOther(waiting: Waiting, other: DocumentOperation, stays = false): TransformedPair {
  const { operation } = waiting;
  if (isKind(other, ":insert-paragraphs-after") && !other[1]["only-refs?"]) {
    if (isKind(operation, ":remove-paragraphs-after")) {
      const steps = asRemoved(other, operation);
      if (steps[0] !== other) return [[], steps];
    }
    const returned = isKind(operation, ":paragraphs/move")
      ? !stays && moveAndReturn(operation, other)
      : changeAndReturn(waiting, other);
    if (returned) return returned;
  }
  const left: DocumentOperation = [":no-op", { waiting }];
  const names = touchedBy(left);
  return [touchedBy(other).some((name) => names.includes(name)) ? [] : [left], [other]];
}

/** A merge that gives way to a removal has become a split, which only leads to that. */
const isCut = (operation: DocumentOperation): boolean =>
  isKind(operation, ":split") && !operation[1]["keeps-seam?"];

/**
 * As a pair is transformed, but what was done to a paragraph that the later operation removes waits for it. So does
 * what was deleted, set, cut or moved of one that a co-writer has removed, and what would be undone in it.
 */
export function transformKeeping(
  remote: DocumentOperation,
  local: DocumentOperation,
  options?: TransformOptions,
): TransformedPair {
  if (isKind(remote, ":no-op") && remote[1].waiting)
    return waitingAndOther(remote[1].waiting, local, options?.["stays?"]);
  if (isKind(local, ":no-op") && local[1].waiting) {
    const [undoing, others] = waitingAndOther(local[1].waiting, remote);
    return [others, undoing];
  }
  const handed = handingAndOther(remote, local, (a, b) => transformKeeping(a, b, options));
  if (handed) return handed;
  const [others, own] = transformPair(remote, local, options);
  const pair: TransformedPair = [
    others,
    isKind(local, ":insert-paragraphs-after") ? own.flatMap((each) => asRemoved(each, remote)) : own,
  ];
  if (pair[0].length === 0) return [waitingAfter(remote, local, pair[1]), pair[1]];
  const isChange = isKind(local, ":change-content") || isKind(local, ":set-fields");
  const mayWait = options?.["undoes?"] || isChange || isCut(local) || isKind(local, ":paragraphs/move");
  return mayWait && pair[1].length === 0 ? [pair[0], waitingAfter(local, remote, pair[0])] : pair;
}
