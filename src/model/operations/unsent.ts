import { equal } from "@model/data";
import { type Document, mainOrder, orderIds } from "@model/document/paragraph";
import { documentHash } from "./applying/document-hash";
import { opsParagraphIds } from "./applying/document-operations";
import { applied, documentDifference } from "./applying/rebuild-document";
import { exactOperations } from "./making/exact-operations";
import { areEnds, transformOpLists } from "./transform";
import type { DocumentOperation } from "./types";
import { inverse } from "./undoing/inverse";
import type { OperationList } from "./undoing/squash";
import { leavingOut } from "./undoing/undo";

type Operations = readonly DocumentOperation[];

/** A writer's operations since the document at `base`, and the others' that come in now. */
type Answered = {
  readonly base: Document;
  readonly sent: Operations;
  readonly buffer: Operations;
  /** What stands before the sent operations in the service's order, what has become of them there, and what follows. */
  readonly earlier: Operations;
  readonly own: Operations;
  readonly later: Operations;
  /** The earlier and later ones, as they follow the sent ones. */
  readonly missed: Operations;
};

type Rebased = {
  /** What others did, for the shown document. */
  readonly remote: Operations;
  readonly unsent: readonly OperationList[];
};

/** An exchange keeps its own while its paragraphs are gone. */
const flagsOf = ([kind, params]: DocumentOperation): DocumentOperation[1] =>
  (kind === ":no-op" && params.exchange) || params;

// Safe: every kind of operation may carry the flags.
const flagged = ([kind, params]: DocumentOperation, flag: object) =>
  (kind === ":no-op" && params.exchange
    ? [kind, { ...params, exchange: { ...params.exchange, ...flag } }]
    : [kind, { ...params, ...flag }]) as DocumentOperation;

const withoutSent = (operation: DocumentOperation) => flagged(operation, { "sent?": undefined });

const isMoveInOrder = ([kind, params]: DocumentOperation): boolean =>
  kind === ":paragraphs/move" && equal(params["from-path"], params["to-path"]);

/** What came back, or gave way, only because the writer's edit met another one. Others may have built on it. */
const isForOthers = (operation: DocumentOperation): boolean =>
  "revived?" in flagsOf(operation) || ("restoring?" in flagsOf(operation) && !isMoveInOrder(operation));

/**
 * What stays when an edit is taken back, since others may have built on it: not what the writer had before them when
 * they undid the edit, nor what came for an edit that no paragraph is to stay for. And a paragraph can't return to a
 * container that is gone.
 */
const stays = (operation: DocumentOperation, isEverywhere: boolean): boolean =>
  "homeless?" in operation[1] || (isForOthers(operation) && !flagsOf(operation)["sent?"] && !isEverywhere);

/** An exchange of paragraphs that are gone does nothing, but tells others as what they come back. */
const leavesTraces = ([kind, params]: DocumentOperation): boolean =>
  kind !== ":no-op" || "exchange" in params;

/** Going through them takes a tenth of a second. More come from replacing a word everywhere, which goes well without. */
const MOST_OPERATIONS = 3000;
/** Each of them that changes the order keeps a copy of it: with more ids the writer would wait, and memory run out. */
const MOST_IDS = 2_000_000;

function areTooMany(operations: Operations, base: Document): boolean {
  const arranging = operations.filter(([kind]) => kind !== ":change-content" && kind !== ":set-fields");
  const ids = orderIds({ document: base }, mainOrder);
  return operations.length > MOST_OPERATIONS || arranging.length * ids.length > MOST_IDS;
}

/** Where the writer was, and what of their operations had led there without those that they undid. */
type Moment = { readonly document: Document; readonly hash: string; readonly left: readonly Piece[] };
type Piece = { readonly place: number; readonly operation: DocumentOperation; readonly from: Moment };

const momentOf = (document: Document, left: readonly Piece[]): Moment => ({
  document,
  hash: documentHash(document),
  left,
});

const nextMoment = (from: Moment, place: number, operation: DocumentOperation): Moment =>
  momentOf(applied(from.document, [operation]), [...from.left, { place, operation, from }]);

/**
 * The same moment without its last operation and the removal that this takes back, as pasting what was cut does. Only a
 * removal from the place `unsent` on counts.
 */
function withoutReturned({ document, left }: Moment, unsent: number): Moment | undefined {
  const [kind, params] = left.at(-1)!.operation;
  if (kind !== ":insert-paragraphs-after") return undefined;
  const at = left.findLastIndex(
    ({ place, operation }) =>
      place >= unsent &&
      operation[0] === ":remove-paragraphs-after" &&
      equal(operation[1].paragraphs, params.paragraphs),
  );
  if (at < 0) return undefined;
  let now = left[at]!.from;
  for (const { place, operation } of left.slice(at + 1, -1)) {
    const [exact, ...more] = exactOperations({ document: now.document }, [operation]);
    // What doesn't fit as one operation was made for the place that the removal had left.
    if (!exact || more.length > 0) return undefined;
    now = nextMoment(now, place, exact);
  }
  return documentDifference(now.document, document) ? undefined : now;
}

/**
 * The moment that the operation has led back to, if it is known: one since which nothing else was touched, or `newest`,
 * the last one with its hash. That alone may be another, since marks, formats and translations aren't in the hash.
 */
function knownMoment(operation: DocumentOperation, now: Moment, next: Moment, newest: Moment | undefined) {
  const isNext = (moment: Moment | undefined) =>
    moment?.hash === next.hash && !documentDifference(moment.document, next.document);
  const ids = opsParagraphIds([operation]);
  for (const piece of now.left.toReversed()) {
    if ([...opsParagraphIds([piece.operation])].some((id) => !ids.has(id))) break;
    if (isNext(piece.from)) return piece.from;
  }
  return isNext(newest) ? newest : undefined;
}

/**
 * What is left of the operations when those of the buffer take away what they lead back over. An undo that leads to a
 * known moment leaves what was left there; so a redo puts words back, and they stay where others write in them.
 */
function withoutUndone(base: Document, sent: Operations, buffer: Operations): readonly Piece[] {
  let now = momentOf(base, []);
  const moments = new Map([[now.hash, now]]);
  const ends = [sent, buffer].flatMap(areEnds);
  for (const [place, operation] of [...sent, ...buffer].entries()) {
    const next = nextMoment(now, place, operation);
    const isUndo = ends[place] && place >= sent.length && operation[1]["undo?"];
    const known = isUndo && knownMoment(operation, now, next, moments.get(next.hash));
    if (known) {
      // The very same document, or all that is equal would be compared again and again.
      now = known;
      continue;
    }
    now = (isUndo && withoutReturned(next, sent.length)) || next;
    if (ends[place]) moments.set(now.hash, now);
  }
  return now.left;
}

/**
 * What a writer undoes before the service has answered counts as never done: co-writers' operations come to the
 * document as if it had not been there, and what the service made of it is taken back.
 */
function rebaseUndone({ base, sent, buffer, ...answer }: Answered): Rebased | undefined {
  const operations = [...sent, ...buffer];
  if (!buffer.some(([, params]) => params["undo?"]) || areTooMany(operations, base)) return undefined;
  const left = withoutUndone(base, sent, buffer);
  if (left.length === operations.length) return undefined;
  const kept = left.filter(({ place }) => place < sent.length).length;
  const unsent = left.slice(kept).map(({ operation }) => operation);
  const [beforeUndone, keptNow] = transformOpLists(answer.earlier, sent.slice(0, kept));
  const undone = sent
    .slice(kept)
    .map((each) => (isForOthers(each) ? flagged(each, { "sent?": true }) : each));
  const undoneNow = transformOpLists(beforeUndone, undone)[1].flat();
  // A service of another version may have made something else of them.
  if (!equal([...keptNow.flat(), ...undoneNow.map(withoutSent)], answer.own)) return undefined;
  const state = { document: applied(base, [...answer.earlier, ...keptNow.flat()]) };
  const done = exactOperations(state, undoneNow).filter(leavesTraces).reverse();
  const back = done.map((operation) => withoutSent(inverse(operation)));
  const isEverywhere = buffer.some(([, params]) => params["undo?"] && params["everywhere?"]);
  const undoing = leavingOut(back, new Set(back.filter((_, k) => stays(done[k]!, isEverywhere))));
  const [since, undoingNow] = transformOpLists(
    answer.later,
    undoing.operations.map((operation) => flagged(operation, { "undo?": true })),
  );
  const [remote, unsentNow] = transformOpLists([...beforeUndone, ...undoing.remote, ...since], unsent);
  return { remote, unsent: [...undoingNow, ...unsentNow] };
}

export function rebaseUnsent(answered: Answered): Rebased {
  const rebased = rebaseUndone(answered);
  if (rebased) return rebased;
  const [remote, unsent] = transformOpLists(answered.missed, answered.buffer);
  return { remote, unsent };
}
