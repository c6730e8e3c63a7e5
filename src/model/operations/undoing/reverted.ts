import { opsParagraphIds } from "../applying/document-operations";
import { isKind } from "../pairs/pair-basics";
import { areEnds } from "../transform";
import type { DocumentOperation } from "../types";
import { eachApart } from "./built-on";

type Operations = readonly DocumentOperation[];

const inParts = (operation: DocumentOperation): Operations =>
  isKind(operation, ":insert-paragraphs-after") || isKind(operation, ":remove-paragraphs-after")
    ? eachApart(operation)
    : [operation];

const revertedIds = (remote: Operations) =>
  opsParagraphIds(remote.filter(([, params]) => params["reverts?"]));

/**
 * Names what was reverted for the steps below. What the revert brought back after this step has never gone for them, so
 * that nothing else may tell of it.
 */
export function namedReverts(remote: Operations, below: Operations): Operations {
  const known = revertedIds(below);
  return [...revertedIds(remote)].flatMap((id) =>
    known.has(id) ? [] : [[":set-fields", { "paragraph-id": id, "reverts?": true }] as const],
  );
}

/**
 * What undoes a step, and the part of it in paragraphs that a co-writer has reverted since. That isn't done: several steps
 * have gone at once with the revert, and their words would come or go twice.
 */
export function revertedSince(undoing: Operations, remote: Operations) {
  const ids = revertedIds(remote);
  const kept = new Set<DocumentOperation>();
  if (ids.size === 0) return { operations: undoing, kept };
  const isReverted = (operation: DocumentOperation) =>
    operation[0] !== ":paragraphs/move" && [...opsParagraphIds([operation])].some((id) => ids.has(id));
  const operations = undoing.flatMap((each) => (isReverted(each) ? inParts(each) : [each]));
  let whole: DocumentOperation[] = [];
  for (const [k, isEnd] of areEnds(operations).entries()) {
    whole.push(operations[k]!);
    if (!isEnd) continue;
    if (whole.some(isReverted)) for (const each of whole) kept.add(each);
    whole = [];
  }
  return { operations, kept };
}
