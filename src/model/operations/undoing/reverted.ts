import { fieldPath } from "@model/document/paragraph-text";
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

const revertsIn = (remote: Operations) => remote.filter(([, params]) => params["reverts?"]);
const revertedIds = (remote: Operations) => opsParagraphIds(revertsIn(remote));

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

/** A paragraph has several texts, such as a title and a translation. */
const textIn = (operation: DocumentOperation): string | undefined =>
  isKind(operation, ":change-content")
    ? [operation[1]["paragraph-id"], ...fieldPath(operation[1].field)].join()
    : undefined;

/**
 * What undoes a step, and the part of it in paragraphs that a co-writer has reverted since. That isn't done: several steps
 * have gone at once with the revert, and their words would come or go twice.
 */
export function revertedSince(undoing: Operations, remote: Operations) {
  const reverting = revertsIn(remote);
  const kept = new Set<DocumentOperation>();
  if (reverting.length === 0) return { operations: undoing, kept };
  const ids = opsParagraphIds(reverting);
  const others = opsParagraphIds(reverting.filter((each) => !textIn(each)));
  const texts = new Set(reverting.map(textIn));
  const isReverted = (operation: DocumentOperation) => {
    const text = textIn(operation);
    const concerned = text && !texts.has(text) ? others : ids;
    return (
      operation[0] !== ":paragraphs/move" && [...opsParagraphIds([operation])].some((id) => concerned.has(id))
    );
  };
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
