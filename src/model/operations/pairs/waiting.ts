import { equal } from "@model/data";
import type { OrderPath } from "@model/document/paragraph";
import { opOrderPath } from "../document-operations";
import type { TransformOptions } from "../text/transform-text";
import { touchedBy } from "../touched-by";
import type { DocumentOperation, Waiting } from "../types";
import type { TransformedPair } from "./arrange-paragraphs";
import { originOf, repeated } from "./origins";
import { isKind } from "./pair-basics";
import { transformPair } from "./transform-pair";

const waitingFor = (waiting: Waiting): DocumentOperation => [":no-op", { waiting }];

/** What is left of an operation on a paragraph that the other one removes. */
function waitingAfter(
  operation: DocumentOperation,
  removal: DocumentOperation,
): readonly DocumentOperation[] {
  if (!isKind(removal, ":remove-paragraphs-after")) return [];
  const isChange = isKind(operation, ":change-content") || isKind(operation, ":set-fields");
  const id = isChange || isKind(operation, ":split") ? operation[1]["paragraph-id"] : undefined;
  const paragraph = removal[1].paragraphs.find((each) => each.id === id && each.kind);
  if (!paragraph) return [];
  const origin = originOf(removal, paragraph.id);
  return [waitingFor({ operation, paragraph: origin?.paragraph ?? paragraph, before: origin?.steps.at(-1) })];
}

/** The order in which the other operation brings the paragraph back as it was. */
function returnOf({ paragraph, operation }: Waiting, other: DocumentOperation): OrderPath | undefined {
  if (!isKind(other, ":insert-paragraphs-after") || other[1]["only-refs?"]) return undefined;
  const { paragraphs } = other[1];
  const names = touchedBy(operation);
  const isAlone = paragraphs.every(({ id }) => id === paragraph.id || !names.includes(id));
  return isAlone && paragraphs.some((each) => equal(each, paragraph)) ? opOrderPath(other[1]) : undefined;
}

function waitingAndOther(waiting: Waiting, other: DocumentOperation): TransformedPair {
  const { operation, before, path = returnOf(waiting, other) } = waiting;
  if (path && (before ? equal(other, repeated(before, path)) : !waiting.path)) {
    const step = repeated(operation, path);
    return [[step], [other, step]];
  }
  const left = waitingFor(path ? { ...waiting, path } : waiting);
  if (path && !waiting.path) return [[left], [other]];
  const names = touchedBy(left);
  return [touchedBy(other).some((name) => names.includes(name)) ? [] : [left], [other]];
}

/**
 * As a pair is transformed, but what was done to a paragraph that the later operation removes waits for it. So does
 * what would be undone in one that a co-writer has removed.
 */
export function transformKeeping(
  remote: DocumentOperation,
  local: DocumentOperation,
  options?: TransformOptions,
): TransformedPair {
  if (isKind(remote, ":no-op") && remote[1].waiting) return waitingAndOther(remote[1].waiting, local);
  if (isKind(local, ":no-op") && local[1].waiting) {
    const [undoing, others] = waitingAndOther(local[1].waiting, remote);
    return [others, undoing];
  }
  const pair = transformPair(remote, local, options);
  if (pair[0].length === 0) return [waitingAfter(remote, local), pair[1]];
  return options?.["undoes?"] && pair[1].length === 0 ? [pair[0], waitingAfter(local, remote)] : pair;
}
