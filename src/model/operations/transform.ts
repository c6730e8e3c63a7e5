import { finishAtOnce, InvariantError } from "@model/data";
import { fieldPath } from "@model/document/paragraph-text";
import { withExchanges, withoutExchanges } from "./making/dual-ops";
import { withoutTransfers, withTransfers } from "./making/transfer-ops";
import type { TransformedPair } from "./pairs/arrange-paragraphs";
import { withHandings, withoutHandings } from "./pairs/handed-fields";
import { withoutOrigins } from "./pairs/origins";
import { areOrderedAlike, orderedBy, type TextOperation, textOperation } from "./pairs/pair-basics";
import { transformKeeping } from "./pairs/waiting";
import { type TransformOptions, transformRowsInSteps } from "./text/transform-text";
import { touchedBy } from "./touched-by";
import type { DocumentOperation, TextChange } from "./types";

type Operations = readonly DocumentOperation[];

export type ListOptions = TransformOptions & {
  /** Hears of work before it is done, in pairs of typed letters, and may throw to end it. */
  spend?(work: number): void;
};

/** Two operations that go through the rules cost about as much as so many pairs of letters. */
const RULE_WORK = 20;
/** And so many when they are the only ones in their rows. */
const MEETING_WORK = 400;

/** No real pair needs more; a rule that answers with ever more operations must not hang the application. */
const maximumSteps = (...operations: Operations): number =>
  // A long block falls into a piece for each of its ids when a co-writer has sorted them.
  operations.reduce(
    (steps, [kind, params]) => steps + (kind === ":paragraphs/move" ? 8 * params["paragraph-ids"].length : 0),
    300,
  );

type Steps = { left: number };

/** The remote operations as they apply after the local one, and the local one as it applies after all of them. */
export function transformOpList(
  base: Operations,
  operation: DocumentOperation,
  options?: TransformOptions,
  steps?: Steps,
): TransformedPair {
  const after: DocumentOperation[] = [];
  let current: Operations = [operation];
  for (const remote of base) {
    if (current.length === 0) {
      after.push(remote);
      continue;
    }
    const budget = steps ?? { left: maximumSteps(remote, operation) };
    let remotes: Operations = [remote];
    const next: DocumentOperation[] = [];
    for (const local of current) {
      if (--budget.left < 0)
        throw new InvariantError("Operations can't be transformed", { remote, operation });
      const [newRemotes, locals] =
        remotes.length === 1
          ? transformKeeping(remotes[0]!, local, options)
          : transformOpList(remotes, local, options, budget);
      remotes = newRemotes;
      next.push(...locals);
    }
    after.push(...remotes);
    current = next;
  }
  return [after, current];
}

const isText = (operation: DocumentOperation): operation is TextOperation =>
  operation[0] === ":change-content";

/** Not what comes back: the same may come back on the other side, and counts once. */
const isTyping = (operation: DocumentOperation): operation is TextOperation =>
  isText(operation) && !operation[1]["revived?"];

/** Rows of typing, and each of the other operations between them. */
function runsOf(operations: Operations): readonly Operations[] {
  const runs: DocumentOperation[][] = [];
  for (const operation of operations) {
    const run = runs.at(-1);
    if (run && isTyping(run[0]!) && isTyping(operation)) run.push(operation);
    else runs.push([operation]);
  }
  return runs;
}

/** The places of each field's changes, in rows that meet others alike. */
function byField(operations: readonly TextOperation[]): ReadonlyMap<string, readonly (readonly number[])[]> {
  const fields = new Map<string, number[][]>();
  operations.forEach((operation, place) => {
    const key = `${operation[1]["paragraph-id"]} ${fieldPath(operation[1].field).join(" ")}`;
    const rows = fields.get(key) ?? [];
    const row = rows.at(-1);
    if (row && areOrderedAlike(operations[row[0]!]!, operation)) row.push(place);
    else fields.set(key, [...rows, [place]]);
  });
  return fields;
}

/** The same as pair by pair, but after hours of typing offline it takes milliseconds and not seconds. */
function* transformTyping(
  remote: readonly TextOperation[],
  local: readonly TextOperation[],
  options: ListOptions | undefined,
): Generator<undefined, TransformedPair> {
  const remoteChanges = remote.map(([, { change }]) => change);
  const localChanges = local.map(([, { change }]) => change);
  const remoteFields = byField(remote);
  function* cross(remotePlaces: readonly number[], places: readonly number[]): Generator<undefined, void> {
    const theirs = remotePlaces.map((place) => remoteChanges[place]!);
    const ours = places.map((place) => localChanges[place]!);
    options?.spend?.(theirs.flat().length * ours.flat().length);
    const order = orderedBy(remote[remotePlaces[0]!]!, local[places[0]!]!, options);
    const [bases, changes] = yield* transformRowsInSteps(theirs, ours, order);
    for (const [k, place] of remotePlaces.entries()) remoteChanges[place] = bases![k]!;
    for (const [k, place] of places.entries()) localChanges[place] = changes![k]!;
  }
  for (const [key, rows] of byField(local)) {
    for (const row of rows) for (const remoteRow of remoteFields.get(key) ?? []) yield* cross(remoteRow, row);
  }
  const rewritten = (operations: readonly TextOperation[], changes: readonly TextChange[]) =>
    operations.flatMap((operation, k) =>
      changes[k] === operation[1].change ? [operation] : textOperation(operation, changes[k]!),
    );
  return [rewritten(remote, remoteChanges), rewritten(local, localChanges)];
}

const editsIn = (operations: Operations): number =>
  operations.reduce((sum, each) => sum + (isText(each) ? each[1].change.length : 1), 0);

const paragraphsIn = (operations: Operations): number =>
  operations.reduce((sum, [, params]) => sum + ("paragraphs" in params ? params.paragraphs.length : 0), 0);

function* transformRuns(
  remote: Operations,
  local: Operations,
  options: ListOptions | undefined,
): Generator<undefined, TransformedPair> {
  const areMany = remote.length * local.length > 8;
  if (areMany && remote.every(isTyping) && local.every(isTyping))
    return yield* transformTyping(remote, local, options);
  const length = paragraphsIn(remote) + paragraphsIn(local);
  options?.spend?.(RULE_WORK * editsIn(remote) * editsIn(local) + MEETING_WORK + length);
  let after = remote;
  const rebased: DocumentOperation[] = [];
  for (const operation of local) {
    const [newRemote, operations] = transformOpList(after, operation, options);
    after = newRemote;
    rebased.push(...operations);
    yield;
  }
  return [after, rebased];
}

/** Only its place, when that alone has changed: a long text may find another one for each line that meets it. */
function withoutKnown(
  operation: DocumentOperation,
  before: DocumentOperation | undefined,
): DocumentOperation {
  const isMoved =
    operation[0] === ":insert-paragraphs-after" &&
    operation[0] === before?.[0] &&
    operation[1].paragraphs === before[1].paragraphs;
  return isMoved ? [operation[0], { ...operation[1], paragraphs: [] }] : operation;
}

/** The remote runs in their order, to be found by what they touch. */
class RemoteRuns {
  private readonly runs: Operations[];
  /** For each paragraph the places of the runs that touch it, rising. */
  private readonly places = new Map<string, number[]>();

  constructor(operations: Operations) {
    this.runs = [...runsOf(operations)];
  }

  /** Comes first: a long script may have come in many pieces. */
  *enterAll(): Generator<undefined, void> {
    for (const [place, run] of this.runs.entries()) {
      this.set(place, run);
      yield;
    }
  }

  at(place: number): Operations | undefined {
    return this.runs[place];
  }

  set(place: number, run: Operations): void {
    const before = this.runs[place]!;
    this.runs[place] = run;
    for (const name of namesIn(before === run ? run : run.map((each) => withoutKnown(each, before[0])))) {
      const places = this.places.get(name) ?? [];
      this.places.set(name, places);
      const at = firstFrom(places, place);
      if (places[at] !== place) places.splice(at, 0, place);
    }
  }

  /** The first place from this one on whose run shares something with the operations. */
  nextMeeting(operations: Operations, from: number): number {
    let next = this.runs.length;
    for (const name of namesIn(operations)) {
      const places = this.places.get(name) ?? [];
      next = Math.min(next, places[firstFrom(places, from)] ?? next);
    }
    return next;
  }

  all(): Operations {
    return this.runs.flat();
  }
}

const namesIn = (operations: Operations): ReadonlySet<string> => new Set(operations.flatMap(touchedBy));

/** The index of the first of the rising numbers that is at least this one. */
function firstFrom(numbers: readonly number[], least: number): number {
  let [low, high] = [0, numbers.length];
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (numbers[middle]! < least) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** What is stored and sent as two operations is one while it is transformed. */
const joined = (operations: Operations): Operations => withHandings(withTransfers(withExchanges(operations)));
const parted = (operations: Operations): Operations =>
  withoutHandings(withoutTransfers(withoutExchanges(operations)));

/** Which of them are not the first half of a transfer or exchange: between the halves, words are there twice. */
export const areEnds = (operations: Operations): readonly boolean[] =>
  joined(operations).flatMap((each) => parted([each]).map((_, k, halves) => k === halves.length - 1));

const replacesDocument = ([kind]: DocumentOperation): boolean => kind === ":start-with";

type TransformedLists = readonly [remote: Operations, local: readonly Operations[]];

function* transformInSteps(
  remote: Operations,
  local: Operations,
  options: ListOptions | undefined,
): Generator<undefined, TransformedLists> {
  if (remote.length === 0 || local.length === 0) return [remote, local.length > 0 ? [local] : []];
  const remoteRuns = new RemoteRuns(joined(remote));
  yield* remoteRuns.enterAll();
  const allMeet = remote.some(replacesDocument) || local.some(replacesDocument);
  const operations: Operations[] = [];
  for (const run of runsOf(joined(local))) {
    let current = run;
    const next = (from: number) => (allMeet ? from : remoteRuns.nextMeeting(current, from));
    for (let place = next(0); remoteRuns.at(place); place = next(place + 1)) {
      yield;
      const after: Operations[] = [];
      for (const remoteRun of runsOf(remoteRuns.at(place)!)) {
        const [newRemote, rebased] = yield* transformRuns(remoteRun, current, options);
        current = rebased;
        after.push(newRemote);
      }
      remoteRuns.set(place, after.flat());
      yield;
    }
    operations.push(current);
    yield;
  }
  const left = withoutOrigins(parted(operations.flat()));
  return [parted(remoteRuns.all()), left.length > 0 ? [left] : []];
}

/**
 * The remote operations as they apply after all local ones, and the local ones as they apply after them: one list,
 * or none when nothing is left to do. Runs that share no paragraph pass each other without a look.
 */
export const transformOpLists = (
  remote: Operations,
  local: Operations,
  options?: ListOptions,
): TransformedLists => finishAtOnce(transformInSteps(remote, local, options));

/**
 * What the service does with a late envelope. Given the operations since its base, in order, it gives the
 * envelope's lists as they apply now, to store and send on, and those operations as its writer must apply them
 * on top of the envelope, to send back with the acknowledgement.
 */
export const rebaseEnvelope = (
  since: Operations,
  lists: readonly Operations[],
  options?: ListOptions,
): RebasedEnvelope => finishAtOnce(rebaseEnvelopeInSteps(since, lists, options));

type RebasedEnvelope = { readonly lists: readonly Operations[]; readonly since: Operations };

/** The same in steps, between which other work can go on. */
export function* rebaseEnvelopeInSteps(
  since: Operations,
  lists: readonly Operations[],
  options?: ListOptions,
): Generator<undefined, RebasedEnvelope> {
  let after = since;
  const rebased: Operations[] = [];
  for (const list of lists) {
    const [newSince, operations] = yield* transformInSteps(after, list, options);
    after = newSince;
    rebased.push(...operations);
  }
  return { lists: rebased, since: after };
}
