import { equal, getIn } from "@model/data";
import { type HoldsDocument, type OrderPath, orderIds } from "@model/document/paragraph";
import { fieldPath, isSameField } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { partsOfKeptName } from "@model/document/screenplay/dual-dialogue";
import { applyDocumentOperations, opOrderPath, paragraphPath } from "../applying/document-operations";
import { exactOperations } from "../making/exact-operations";
import { flagged } from "../making/flagged";
import { rearrangementOf, samePlace } from "../pairs/arrange-paragraphs";
import { isKind, type Of } from "../pairs/pair-basics";
import { plainOperation } from "../text/strip-change-marks";
import { invertTextChange, isDelete, isInsert, sameMarks } from "../text/text-change";
import type { TransformOptions } from "../text/transform-text";
import { transformOpLists } from "../transform";
import type { DocumentOperation, TextChange } from "../types";
import { builtOn, idsIn } from "./built-on";
import { inverse, inverseOf } from "./inverse";
import { namedReverts, revertedSince } from "./reverted";
import { grownStep } from "./squash";

type Operations = readonly DocumentOperation[];

export type Undoing = {
  /** What undoes the step now: a new local edit. Empty when co-writers have left nothing of the step. */
  readonly operations: Operations;
  /** The co-writers' operations as if the step had never been made, for the entry below it. */
  readonly remote: Operations;
};

/**
 * What would come back into a note that a co-writer has removed, to stay there. Nobody would see it, nor what others
 * write in it.
 */
function withoutPlace(state: unknown, operations: Operations): ReadonlySet<DocumentOperation> {
  const made = new Set<unknown>();
  const lost = operations.filter(([kind, params], k) => {
    if (kind !== ":insert-paragraphs-after") return false;
    const ids = params.paragraphs.map(({ id }) => id);
    const path = opOrderPath(params);
    const holder = path[1] === ":paragraphs" ? path.slice(0, 3) : undefined;
    const isLost = holder && !made.has(holder[2]) && getIn(state, holder) === undefined;
    const movesOn = ([next, later]: DocumentOperation) =>
      next === ":paragraphs/move" && later["paragraph-ids"].some((id) => ids.includes(id));
    if (isLost && !operations.slice(k + 1).some(movesOn)) return true;
    for (const id of ids) made.add(id);
    return false;
  });
  return new Set(lost);
}

/** The operations without some of them, and what those leave behind once all the others are done. */
export function leavingOut(operations: Operations, left: ReadonlySet<DocumentOperation>): Undoing {
  if (left.size === 0) return { operations, remote: [] };
  let remote: Operations = [];
  const done = operations.flatMap((operation) => {
    if (left.has(operation)) {
      remote = [inverse(operation), ...remote];
      return [];
    }
    const [after, lists] = transformOpLists(remote, [operation]);
    remote = after;
    return lists.flat();
  });
  return { operations: done, remote };
}

/**
 * Letters that the writer had deleted in a paragraph before the step removed it, or a part of it. A co-writer has
 * brought the paragraph back with them since, and undoing a removal deletes nothing.
 */
function lettersBack(state: unknown, own: Operations, operations: Operations): readonly DocumentOperation[] {
  const textIn = ([kind, params]: DocumentOperation) =>
    kind === ":change-content" ? params["paragraph-id"] : undefined;
  const edited = new Set(own.map(textIn));
  return operations.filter(
    (each) =>
      isKind(each, ":change-content") &&
      each[1]["revived?"] &&
      each[1].change.some(isDelete) &&
      !each[1].change.some(isInsert) &&
      !edited.has(textIn(each)) &&
      getIn(state, [":document", ":paragraphs", each[1]["paragraph-id"]]) !== undefined,
  );
}

/** Of what undoes a step, the part that co-writers haven't built on since. It still comes before what they did. */
export function notBuiltOn(state: unknown, undoing: Operations, remote: Operations): Undoing {
  const { operations, kept } = builtOn(undoing, remote, state);
  return leavingOut(operations, kept);
}

/** What is left of a text that is typed and then deleted, with more around it or without; nothing for other edits. */
function withoutTyped([typed, ...others]: TextChange, gone: TextChange): TextChange | undefined {
  if (!typed || !isInsert(typed) || others.length > 0) return undefined;
  let at = typed.p;
  // Letters with other marks go by themselves, the first ones first.
  for (const [k, edit] of gone.entries()) {
    const [start, end] = [at - edit.p, at - edit.p + typed.i.length];
    if (!isDelete(edit) || start < 0) return undefined;
    if (start < edit.d.length) {
      if (end > edit.d.length || !sameMarks(typed.m, edit.m)) return undefined;
      const d = edit.d.slice(0, start) + edit.d.slice(end);
      return gone.toSpliced(k, 1, ...(d ? [{ ...edit, d }] : []));
    }
    at -= edit.d.length;
  }
  return undefined;
}

/** Two edits of one text as one, or as none; nothing when they stay apart. */
function asOneEdit(a: DocumentOperation | undefined, b: DocumentOperation): Operations | undefined {
  if (!a || !isKind(a, ":change-content") || !isKind(b, ":change-content")) return undefined;
  const [kind, params] = b;
  if (a[1]["paragraph-id"] !== params["paragraph-id"] || !isSameField(a[1].field, params.field))
    return undefined;
  if (a[1]["other-id"] || params["other-id"]) return undefined;
  if (params["undo?"] && equal(invertTextChange(params.change), a[1].change)) return [];
  const change = withoutTyped(a[1].change, params.change);
  if (change) return change.length > 0 ? [[kind, { ...params, change }]] : [];
  return grownStep([a], [b]);
}

/**
 * From where on the operations are others when what the last one brings back has never gone, and which then. Nothing when
 * it does something else.
 */
function withoutRemoval(
  operations: Operations,
  last: DocumentOperation,
): readonly [from: number, Operations] | undefined {
  if (!isKind(last, ":insert-paragraphs-after") || !last[1]["undo?"]) return undefined;
  const { paragraphs } = last[1];
  const from = operations.findLastIndex(
    (each) => isKind(each, ":remove-paragraphs-after") && equal(each[1].paragraphs, paragraphs),
  );
  if (from < 0) return undefined;
  // Whoever pastes what they have cut may have made a line for it first.
  const { operations: others, remote } = leavingOut(operations.slice(from), new Set([operations[from]!]));
  const [back, ...more] = remote;
  const isBack =
    back &&
    more.length === 0 &&
    isKind(back, ":insert-paragraphs-after") &&
    equal(back[1].paragraphs, paragraphs) &&
    samePlace(rearrangementOf(back).to!, rearrangementOf(last).to!);
  return isBack ? [from, others] : undefined;
}

/**
 * What others have done to a text since and taken back counts as never done. Else letters that they have typed would keep
 * a line that goes, and what they took back with them, written before the step, would return with the line. Letters that
 * they have deleted and brought back would stay as theirs.
 */
function withoutTakenBack(remote: Operations): Operations {
  const left: DocumentOperation[] = [];
  for (const operation of remote) {
    const joined = asOneEdit(left.at(-1), operation);
    const [from, others] = joined
      ? [left.length - 1, joined]
      : (withoutRemoval(left, operation) ?? [left.length, [operation]]);
    left.splice(from, left.length, ...others);
  }
  return left;
}

/** Whether it writes in a translation that a dual dialogue keeps: that shows none. */
function isUnseen(operation: DocumentOperation): boolean {
  const [key, name] = isKind(operation, ":change-content") ? fieldPath(operation[1].field) : [];
  return key === ":translations" && partsOfKeptName(String(name))[0] !== "";
}

/**
 * Words that a co-writer has taken to a line of the step count as typed there once the line that they came from has been
 * removed. They can't go back to it, and would go with the step's line.
 */
function withoutWayBack(state: unknown, undoing: Operations, remote: Operations): Operations {
  const [leaving, gone] = [undoing, remote].map((each) => idsIn(each, ":remove-paragraphs-after"));
  if (leaving!.size === 0 || gone!.size === 0) return remote;
  return remote.map((each) => {
    if (!isKind(each, ":change-content") || !each[1]["other-id"]) return each;
    const { "other-id": other, ...typed } = each[1];
    const ends = [other, typed["paragraph-id"]];
    const [from, to] = typed.change.some(isInsert) ? ends : ends.toReversed();
    const isLost = gone!.has(from) && !leaving!.has(from) && !getIn(state, paragraphPath(from!));
    return isLost && leaving!.has(to) ? [each[0], typed] : each;
  });
}

function undoingOf(state: unknown, change: Operations, done: Operations): Undoing {
  const undoing = inverseOf(change);
  const remote = withoutWayBack(state, undoing, withoutTakenBack(done));
  const own = notBuiltOn(state, undoing, remote);
  const transformed = (options?: TransformOptions) => {
    const [after, lists] = transformOpLists(remote, own.operations, { "undoes?": true, ...options });
    const left = lists.flat().filter(([kind]) => kind !== ":no-op");
    return { after, left, lost: withoutPlace(state, left) };
  };
  const following = transformed();
  // What would follow a co-writer's move into a note that is gone comes back where it was.
  const staying = following.lost.size > 0 ? transformed({ "stays?": true }) : following;
  const { after, left, lost } = staying.lost.size < following.lost.size ? staying : following;
  // No word goes that its writer doesn't see.
  const kept = left.every(isUnseen) ? left : [...lost, ...lettersBack(state, own.operations, left)];
  const found = leavingOut(left, new Set(kept));
  const reverted = revertedSince(found.operations, remote);
  const rest = leavingOut(reverted.operations, reverted.kept);
  // The open document may carry change marks. A step that had them would no longer fit the letters typed next.
  const operations = exactOperations(state, rest.operations).map(plainOperation);
  // For the entries below it is as if a co-writer had done what is left of the step.
  const below = [...own.remote, ...after, ...found.remote, ...rest.remote];
  return { operations, remote: [...below, ...namedReverts(remote, below)] };
}

/**
 * Undoes the step `change` in a state where co-writers have done `remote` after it. What they did stays, also inside
 * the text or paragraph that goes. Throws when the step can't be undone any more.
 */
export function undoStep(state: unknown, change: Operations, remote: Operations): Undoing {
  const undoing = undoingOf(state, change, remote);
  // A conflict must show here, before half of the step is undone.
  applyDocumentOperations(state, undoing.operations);
  return undoing;
}

/**
 * The step as if its writer had made it only now, after what co-writers have done since. Their operations then belong to
 * the entry below. This runs on a key press, so nothing is applied.
 */
export function stepDoneNow(state: unknown, change: Operations, remote: Operations) {
  const { operations, remote: below } = undoingOf(state, change, remote);
  return { change: inverseOf(operations), remote: below };
}

/** Paragraphs that come back after they were removed. */
export type Returning = {
  readonly operations: Operations;
  /** They and what was written in their place, as they stand then. */
  readonly ids: readonly ParagraphId[];
  readonly path: OrderPath;
};

/** Nowhere: what is moved there shows what goes along. */
const elsewhere = { "to-path": [":document", ":moved"], "to-id": null } as const;

function returned(
  state: HoldsDocument,
  removal: Of<":remove-paragraphs-after">,
  since: Operations,
): Returning | undefined {
  const undoing = undoStep(state, [removal], since);
  // A dual dialogue that was made around their old place would come apart.
  if (undoing.operations.some(([, params]) => "dual-texts" in params)) return undefined;
  const { ids, from } = rearrangementOf(removal);
  const { path, after } = from!;
  const [, away] = transformOpLists(undoing.remote, [
    [":paragraphs/move", { "paragraph-ids": ids, "from-path": path, "from-id": after, ...elsewhere }],
  ]);
  const moved = new Set(
    away.flat().flatMap((each) => (isKind(each, ":paragraphs/move") ? each[1]["paragraph-ids"] : [])),
  );
  const operations = flagged(undoing.operations, "undo?");
  const order = orderIds(applyDocumentOperations(state, operations), path).filter((id) => moved.has(id));
  return order.length > 0 ? { operations, ids: order, path } : undefined;
}

/**
 * Brings back what `removal` took, with all that `since` did to it: so a text that was cut is the same one where it is
 * pasted. Nothing when it can't come back.
 */
export const bringBack: typeof returned = (...what) => {
  try {
    return returned(...what);
  } catch {
    return undefined; // Its writer still has it as it was, and can insert that.
  }
};

/** What takes them from there to another place. Whoever pastes them into what has stayed of them has them there. */
export const movingTo = (
  { ids, path }: Returning,
  to: OrderPath,
  after: ParagraphId | null,
): readonly DocumentOperation[] => {
  const places = { "from-path": path, "from-id": null, "to-path": to, "to-id": after, "follows?": true };
  return after && ids.includes(after) ? [] : [[":paragraphs/move", { ...places, "paragraph-ids": ids }]];
};
