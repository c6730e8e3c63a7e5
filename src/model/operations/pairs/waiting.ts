import { equal } from "@model/data";
import { opOrderPath } from "../document-operations";
import type { TransformOptions } from "../text/transform-text";
import { touchedBy } from "../touched-by";
import type { DocumentOperation, Waiting } from "../types";
import type { TransformedPair } from "./arrange-paragraphs";
import { outcomeOf, repeated } from "./origins";
import { isKind } from "./pair-basics";
import { transformPair } from "./transform-pair";

/** What is left of an operation on a paragraph that the other one removes. */
function waitingAfter(
  operation: DocumentOperation,
  removal: DocumentOperation,
): readonly DocumentOperation[] {
  if (!isKind(removal, ":remove-paragraphs-after")) return [];
  const isChange = isKind(operation, ":change-content") || isKind(operation, ":set-fields");
  const id = isChange || isKind(operation, ":split") ? operation[1]["paragraph-id"] : undefined;
  const paragraph = removal[1].paragraphs.find((each) => each.id === id && each.kind);
  return paragraph ? [[":no-op", { waiting: { operation, paragraph } }]] : [];
}

/** Whoever brings the paragraph back as it was brings it as the operation has left it. */
function waitingAndOther(waiting: Waiting, other: DocumentOperation): TransformedPair {
  const { operation, paragraph } = waiting;
  const left: DocumentOperation = [":no-op", { waiting }];
  const names = touchedBy(left);
  if (isKind(other, ":insert-paragraphs-after") && !other[1]["only-refs?"]) {
    const { paragraphs } = other[1];
    const isAlone = paragraphs.every(({ id }) => id === paragraph.id || !names.includes(id));
    if (isAlone && paragraphs.some((each) => equal(each, paragraph))) {
      const step = repeated(operation, opOrderPath(other[1]));
      const changed = paragraphs.flatMap((each) =>
        each.id === paragraph.id ? outcomeOf({ paragraph, steps: [step] }) : [each],
      );
      return [[step], [[other[0], { ...other[1], paragraphs: changed }]]];
    }
  }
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
