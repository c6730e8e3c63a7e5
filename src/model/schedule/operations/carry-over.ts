// Who plans on a version, or on a scene, while somebody else replaces it doesn't know of the new one yet.
import { decode, encode, lookup } from "@model/data";
import { derivedId } from "@model/document/new-paragraph";
import { type Document, type HoldsDocument, orderIds } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { exactOperations } from "@model/operations/making/exact-operations";
import { isArranging, rearrangementOf } from "@model/operations/pairs/arrange-paragraphs";
import { transformOpLists } from "@model/operations/transform";
import type { DocumentOperation } from "@model/operations/types";
import { inverseOf } from "@model/operations/undoing/inverse";
import { notBuiltOn, type Undoing } from "@model/operations/undoing/undo";
import { isStrip } from "../document";
import type { ScheduleItem } from "../types";
import type { Ops } from "./basics";

/** What stands on new versions, by its id. */
type Made = Map<ParagraphId, ScheduleItem>;
type Successor = (id: ParagraphId) => ParagraphId | undefined;

const insertedBy = ([kind, params]: DocumentOperation): readonly ScheduleItem[] =>
  // Safe: an item is a paragraph whose kind gives some field names a meaning of its own.
  kind === ":insert-paragraphs-after" ? (params.paragraphs as unknown as readonly ScheduleItem[]) : [];

const replacedBoard = ([kind, params]: DocumentOperation): ParagraphId | undefined =>
  kind === ":set-fields" && lookup(params.to, ":upgraded-to")
    ? (params["paragraph-id"] ?? undefined)
    : undefined;

/** When the operation puts new boards or sheets in the place of others: what has taken the place of each item. */
function successorsBy(operation: DocumentOperation, made: Made): Successor | undefined {
  const boardId = replacedBoard(operation);
  if (boardId)
    return (id) => {
      const next = derivedId(id, boardId);
      return made.has(next) ? next : undefined;
    };
  const sheets = new Map(
    insertedBy(operation).flatMap((item) =>
      item.kind === ":schedule/sheet" && item["previous-sheet-id"]
        ? [[item["previous-sheet-id"], item.id] as const]
        : [],
    ),
  );
  return sheets.size > 0 ? (id) => sheets.get(id) : undefined;
}

/** The item that an operation changes, or the board in whose lists it does something. */
function changedItem(operation: DocumentOperation): ParagraphId | undefined {
  if (isArranging(operation)) {
    const { from, to } = rearrangementOf(operation);
    const [, holders, id] = (to ?? from)!.path;
    return holders === ":paragraphs" ? String(id) : undefined;
  }
  const [kind, params] = operation;
  return kind === ":set-fields" || kind === ":change-content"
    ? (params["paragraph-id"] ?? undefined)
    : undefined;
}

const uuids = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/g;

/** The operations once more, for what has taken the place of the items that they change. */
function forSuccessors(operations: Ops, successorOf: Successor, made: Made): Ops {
  return operations.flatMap((operation): Ops => {
    const id = changedItem(operation);
    if (!id || !successorOf(id) || replacedBoard(operation)) return [];
    for (const item of insertedBy(operation)) made.set(derivedId(item.id, id), item);
    const text = encode(operation).replace(uuids, (each) => successorOf(each) ?? each);
    // Safe: only ids have changed.
    const copy = decode(text) as DocumentOperation;
    const items = insertedBy(copy).map((item) => {
      // A piece shoots the scene of the strip that it was split from, in the new version.
      const whole = isStrip(item) ? made.get(item["split-from"] ?? "") : undefined;
      return isStrip(whole) ? { ...item, "sheet-id": whole["sheet-id"] } : item;
    });
    for (const item of items) made.set(item.id, item);
    const changes = { "undo?": undefined, ...(items.length > 0 && { paragraphs: items }) };
    return [[copy[0], { ...copy[1], ...changes }] as DocumentOperation];
  });
}

/**
 * What `mine` has to do once more because `others` have replaced what it changes: as if it had come before. Both begin at
 * the same document, and the answer follows both. A board that both have replaced is one already.
 */
export const carriedOver = (others: Ops, mine: Ops): Ops => carrying(others, mine).carried;

/**
 * With `after`, if anything is carried: what the others did as it is after `mine`, and that in its place. When `mine` undoes
 * a step, what they have built on in the new version stays; `undoneIn` is the state that they have come to.
 */
function carrying(
  others: Ops,
  mine: Ops,
  undoneIn?: HoldsDocument,
): { readonly carried: Ops; readonly after: Ops } {
  const made: Made = new Map();
  const replaced = new Set(mine.flatMap((operation) => replacedBoard(operation) ?? []));
  let [own, carried, since]: [Ops, Ops, DocumentOperation[]] = [mine, [], []];
  const after: DocumentOperation[] = [];
  const pass = () => {
    const [afterOwn, ownNow] = transformOpLists(since, own);
    const [afterCarried, carriedNow] = transformOpLists(afterOwn, carried);
    [own, carried, since] = [ownNow.flat(), carriedNow.flat(), []];
    after.push(...afterCarried);
  };
  for (const [k, operation] of others.entries()) {
    for (const item of insertedBy(operation)) made.set(item.id, item);
    since.push(operation);
    const successorOf = successorsBy(operation, made);
    if (!successorOf || replaced.has(replacedBoard(operation) ?? "")) continue;
    pass();
    const again = forSuccessors([...own, ...carried], successorOf, made);
    const added = undoneIn ? notBuiltOn(undoneIn, again, others.slice(k + 1)).operations : again;
    carried = [...carried, ...added];
    // A new board is complete before the old one names it.
    after.splice(replacedBoard(operation) ? -1 : after.length, 0, ...added);
  }
  if (carried.length > 0) pass();
  return { carried, after };
}

/** Exact operations, without moves of what somebody has put into another list by now: it would stand in both. */
function exactWhereLeft(state: HoldsDocument, operations: Ops): Ops {
  let now = state;
  return operations.flatMap((operation): Ops => {
    const [kind, params] = operation;
    let left = operation;
    if (kind === ":paragraphs/move") {
      const order = orderIds(now, params["from-path"]);
      const ids = params["paragraph-ids"].filter((id) => order.includes(id));
      if (ids.length === 0) return [];
      left = [kind, { ...params, "paragraph-ids": ids }];
    }
    const exact = exactOperations(now, [left]);
    now = applyDocumentOperations(now, exact);
    return exact;
  });
}

/**
 * The same for a step that is undone after others have replaced what it changed. Where they have planned so much on the
 * new version that the two don't fit, only the old one goes back.
 */
export function undoneOnSuccessors(state: HoldsDocument, step: Ops, remote: Ops, undoing: Undoing): Undoing {
  if (!state.document?.schedule) return undoing;
  try {
    const own = notBuiltOn(state, inverseOf(step), remote);
    const { carried, after } = carrying(remote, own.operations, state);
    if (carried.length === 0) return undoing;
    const undone = applyDocumentOperations(state, undoing.operations);
    const exact = exactWhereLeft(undone, carried);
    return { operations: [...undoing.operations, ...exact], remote: [...own.remote, ...after] };
  } catch {
    return undoing;
  }
}

type Answered = {
  /** A writer's operations since the last answer of the service. */
  readonly sent: Ops;
  readonly buffer: Ops;
  /** What others did before the sent operations, and after them. */
  readonly earlier: Ops;
  readonly later: Ops;
};

/** The same for an answer of the service, whoever has replaced something. It follows all that the answer brings. */
export function carriedByAnswer(document: Document | undefined, answered: Answered): Ops {
  if (!document?.schedule) return [];
  const { sent, buffer, earlier, later } = answered;
  const crossed = (others: Ops, mine: Ops) => [...carriedOver(others, mine), ...carriedOver(mine, others)];
  const first = crossed(earlier, [...sent, ...buffer]);
  if (later.length === 0) return first;
  const unsent = transformOpLists(transformOpLists(earlier, sent)[0], buffer)[1].flat();
  const [laterNow] = transformOpLists(later, unsent);
  return [...transformOpLists(laterNow, first)[1].flat(), ...crossed(later, unsent)];
}
