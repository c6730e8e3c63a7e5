import { InvariantError } from "@model/data";
import { isSameField } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { transferSteps } from "../making/transfer-ops";
import { isInsert } from "../text/text-change";
import type { TransformOptions } from "../text/transform-text";
import type { DocumentOperation } from "../types";
import { isArranging, type TransformedPair, transformArrangements } from "./arrange-paragraphs";
import { exchangeAndExchange, exchangeAndOther } from "./exchange-pairs";
import { fieldsAndCut, fieldsAndFields, fieldsAndText } from "./field-pairs";
import {
  inEitherRole,
  isContent,
  isKind,
  type Of,
  type PairRule,
  type TextOperation,
  textAndText,
  undoneBy,
} from "./pair-basics";
import {
  fieldsAndOrder,
  insertionAndOther,
  removalAndOther,
  returnAndUnlinking,
  withLivingOrigins,
  writingAndRemoval,
} from "./removal-pairs";
import { restoredTwice } from "./restored-pairs";
import {
  mergeAndArranging,
  mergeAndHeld,
  mergeAndMerge,
  mergeAndSplit,
  mergeAndText,
  splitAndArranging,
  splitAndSplit,
  splitAndText,
} from "./split-merge-pairs";
import { bothTransfers, rejoined, transferAndOther } from "./transfer-pairs";
import { restoredAndRemoval, restoredAndSplit, textAndFields, writingAndUndoing } from "./undo-pairs";

/** An edit of an alternate names the line that the alternate is in, so that a removed note stays for it. */
function moveAndAlternate(move: Of<":paragraphs/move">, text: TextOperation): TransformedPair | undefined {
  const { "paragraph-ids": ids, "to-path": path } = move[1];
  const { "paragraph-id": id, "parent-id": parent } = text[1];
  if (!parent || !ids.includes(id) || path?.[1] !== ":paragraphs") return undefined;
  // Safe: such a path names a paragraph.
  return [[move], [[text[0], { ...text[1], "parent-id": path[2] as ParagraphId }]]];
}

/** The pairs for which it doesn't matter which operation came first. */
function eitherOrder(
  x: DocumentOperation,
  y: DocumentOperation,
  options: TransformOptions | undefined,
): TransformedPair | undefined {
  if (isKind(x, ":no-op") && (isKind(y, ":remove-paragraphs-after") || isKind(y, ":cards/remove")))
    return restoredAndRemoval(x, y);
  if (isKind(x, ":no-op") && isKind(y, ":split")) return restoredAndSplit(x, y);
  if ((isKind(x, ":split") || isKind(x, ":merge")) && isKind(y, ":set-fields")) {
    const result = fieldsAndCut(y, x, transformPair);
    if (result) return [result[1], result[0]];
  }
  // What is typed into a translation has no place in the joined text, so the merge gives way.
  if (isKind(x, ":merge") && isKind(y, ":change-content") && y[1]["paragraph-id"] === x[1].paragraph.id)
    if (!isContent(y[1].field) && y[1].change.some(isInsert)) return undoneBy(y, x);
  if (isKind(x, ":paragraphs/move") && isKind(y, ":change-content")) return moveAndAlternate(x, y);
  const held = isKind(x, ":merge") && isArranging(y) && mergeAndHeld(x, y);
  if (held) return held;
  if (isKind(x, ":remove-paragraphs-after") || isKind(x, ":cards/remove") || isKind(x, ":merge")) {
    // The text of a merged paragraph lives on, all else about it goes.
    const isMergedText = isKind(x, ":merge") && isKind(y, ":change-content") && isContent(y[1].field);
    const result = isMergedText ? undefined : removalAndOther(x, y);
    if (result) return result;
  }
  if (isKind(x, ":insert-paragraphs-after") || isKind(x, ":split")) {
    const isUnlinking = isKind(x, ":insert-paragraphs-after") && isKind(y, ":set-fields");
    const result = insertionAndOther(x, y) ?? (isUnlinking ? returnAndUnlinking(x, y) : undefined);
    if (result) return result;
  }
  if (isKind(x, ":split")) {
    if (isKind(y, ":change-content")) return splitAndText(x, y, options);
    if (isArranging(y)) return splitAndArranging(x, y);
  }
  if (isKind(x, ":merge")) {
    if (isKind(y, ":change-content")) return mergeAndText(x, y);
    if (isKind(y, ":split")) return mergeAndSplit(x, y);
    if (isKind(y, ":merge")) return mergeAndMerge(x, y);
    if (isArranging(y)) return mergeAndArranging(x, y);
  }
  if (!isKind(x, ":set-fields")) return undefined;
  return isKind(y, ":change-content") ? fieldsAndText(x, y) : fieldsAndOrder(x, y);
}

const typingAndFields: PairRule = (x, y) =>
  isKind(x, ":change-content") && isKind(y, ":set-fields") && x[1].change.some(isInsert)
    ? textAndFields(x, y)
    : undefined;

type Operations = readonly DocumentOperation[];

/** Lists in which each operation follows the one before it. */
function transformLists(earlier: Operations, later: Operations, options?: TransformOptions): TransformedPair {
  let others = earlier;
  const own: DocumentOperation[] = [];
  for (const operation of later) {
    let current: Operations = [operation];
    const after: DocumentOperation[] = [];
    for (const other of others) {
      const [rest, next] =
        current.length === 1
          ? transformPair(other, current[0]!, options)
          : transformLists([other], current, options);
      after.push(...rest);
      current = next;
    }
    others = after;
    own.push(...current);
  }
  return [others, own];
}

function transferPair(
  a: DocumentOperation,
  b: DocumentOperation,
  options: TransformOptions | undefined,
): TransformedPair {
  if (isKind(a, ":transfer") && isKind(b, ":transfer")) return bothTransfers(a, b);
  const result = inEitherRole(
    (x, y) => (isKind(x, ":transfer") ? transferAndOther(x, y, options) : undefined),
    a,
    b,
  );
  if (result) return result;
  // Whatever else is done to the two texts meets each of them by itself.
  const steps = (each: DocumentOperation) => (isKind(each, ":transfer") ? transferSteps(each[1]) : [each]);
  const [first, second] = transformLists(steps(a), steps(b), options);
  return isKind(a, ":transfer") ? [rejoined(first), second] : [first, rejoined(second)];
}

/** Each operation as it applies after the other; `a` came first. */
export function transformPair(
  earlier: DocumentOperation,
  later: DocumentOperation,
  options?: TransformOptions,
): TransformedPair {
  const [a, b] = [withLivingOrigins(earlier, later), withLivingOrigins(later, earlier)];
  if (isKind(a, ":change-content") && isKind(b, ":change-content")) {
    const isSame = a[1]["paragraph-id"] === b[1]["paragraph-id"] && isSameField(a[1].field, b[1].field);
    return isSame ? textAndText(a, b, options) : [[a], [b]];
  }
  if (isKind(b, ":start-with")) return [[], [b]];
  // Dropping the edit would lose its words in silence; after a conflict they are kept in a copy of the draft.
  if (isKind(a, ":start-with") && !isKind(b, ":no-op"))
    throw new InvariantError("The document was replaced", { operation: b });
  if (isKind(a, ":transfer") || isKind(b, ":transfer")) return transferPair(a, b, options);
  if (isKind(a, ":exchange") && isKind(b, ":exchange")) return exchangeAndExchange(a, b);
  if (isKind(a, ":exchange")) return exchangeAndOther(a, b, false) ?? [[a], [b]];
  if (isKind(b, ":exchange")) {
    const [local, remote] = exchangeAndOther(b, a, true) ?? [[b], [a]];
    return [remote, local];
  }
  const restored = restoredTwice(a, b, transformPair, options);
  if (restored) return restored;
  const kept = options?.["undoes?"] && writingAndUndoing(a, b);
  if (kept) return kept;
  const spared = options?.["undoes?"]
    ? undefined
    : (inEitherRole(writingAndRemoval, a, b) ?? inEitherRole(typingAndFields, a, b));
  if (spared) return spared;
  if (isKind(a, ":set-fields") && isKind(b, ":set-fields")) {
    return (a[1]["paragraph-id"] ?? null) === (b[1]["paragraph-id"] ?? null)
      ? fieldsAndFields(a, b)
      : [[a], [b]];
  }
  if (isKind(a, ":split") && isKind(b, ":split") && a[1]["paragraph-id"] === b[1]["paragraph-id"]) {
    return splitAndSplit(a, b);
  }
  if (isKind(a, ":merge") && isKind(b, ":merge") && a[1].paragraph.id === b[1].paragraph.id) return [[], []];
  if (isKind(a, ":cards/remove") && isKind(b, ":cards/remove") && a[1].paragraph.id === b[1].paragraph.id) {
    return [[], []];
  }
  const result = inEitherRole((x, y) => eitherOrder(x, y, options), a, b);
  if (result) return result;
  return isArranging(a) && isArranging(b) ? transformArrangements(a, b, options) : [[a], [b]];
}
