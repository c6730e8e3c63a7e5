import { equal, InvariantError } from "@model/data";
import { type Document, mainOrder, orderIds, type Paragraph, paragraphById } from "@model/document/paragraph";
import { emptyRichText, type ParagraphId, splitRichText } from "@model/document/rich-text";
import { documentHash } from "../applying/document-hash";
import { applyDocumentOperations } from "../applying/document-operations";
import { documentDifference, rebuildDocument } from "../applying/rebuild-document";
import { exactOperations } from "../making/exact-operations";
import { flagged } from "../making/flagged";
import { frontOps } from "../making/transfer-ops";
import { withOwnParams } from "../own-params";
import { originOf, revival } from "../pairs/origins";
import { isKind } from "../pairs/pair-basics";
import { type Random, randomOf } from "../random";
import { isInsert } from "../text/text-change";
import { rebaseEnvelope, transformOpLists } from "../transform";
import type { DocumentOperation } from "../types";
import { grownStep, isTyping, type OperationList, squashOpLists } from "../undoing/squash";
import { bringBack, movingTo, stepDoneNow, undoStep } from "../undoing/undo";
import { rebaseUnsent } from "../unsent";
import { checkOrders, type Entry, Ledger, noteOrder } from "./ledger";
import { type Holder, isDeletion, newSource, plainWorld, type World } from "./random-edits";

/*
 * Writers and a service that follow the editing protocol with the real operations, over lines that delay, lose
 * and repeat their messages. Change n is the n-th envelope that the service has taken.
 */

type Envelope = {
  readonly base: number;
  readonly operations: OperationList;
  readonly entries: readonly Entry[];
};

type Answer =
  | {
      readonly kind: "changes";
      readonly base: number;
      readonly head: number;
      readonly ordered: OperationList;
    }
  /** What came before the envelope that is on its way, for its writer to take in below it. */
  | {
      readonly kind: "below";
      readonly envelope: Envelope;
      readonly base: number;
      readonly head: number;
      readonly ordered: OperationList;
    }
  | {
      readonly kind: "ack";
      readonly base: number;
      readonly envelope: Envelope;
      readonly head: number;
      /** All since the base in their order: those before the envelope's, its own, and those after them. */
      readonly earlier: OperationList;
      readonly own: OperationList;
      readonly later: OperationList;
      readonly missed: OperationList;
      readonly hash: string;
    };

type SessionOptions = {
  /** Whoever has an envelope on its way takes in typing that came before it change by change. */
  readonly inParts?: boolean;
  /** Writers also paste what they have cut. */
  readonly pastes?: boolean;
  /** Writers part a line behind what they have typed in front of it. */
  readonly parts?: boolean;
  /** Whoever writes in a line that others have just taken away brings it back. */
  readonly writesOn?: boolean;
  /** What the service takes of the operations that it gets. It may throw. */
  checked?(operations: OperationList): OperationList;
};

class Service {
  private readonly log: { readonly envelope: Envelope; readonly operations: OperationList }[] = [];
  /** How many envelopes came after a change that their writer didn't know. */
  conflicts = 0;

  constructor(
    public state: Holder,
    private readonly options: SessionOptions,
  ) {}

  private operations(from: number, to?: number): OperationList {
    return this.log.slice(from, to).flatMap(({ operations }) => operations);
  }

  changesSince(base: number): Answer {
    return { kind: "changes", base, head: this.log.length, ordered: this.operations(base) };
  }

  /** The envelope as its writer has it after taking in each change by itself. */
  private rebasedInTurn(envelope: Envelope, to: number): OperationList {
    return this.log
      .slice(envelope.base, to)
      .reduce((late, { operations }) => rebaseEnvelope(operations, [late]).lists.flat(), envelope.operations);
  }

  /** The answer for the envelope's writer, and for all others when it is new. */
  take(envelope: Envelope): readonly [own: readonly Answer[], others: Answer | undefined] {
    const known = this.log.findIndex((change) => change.envelope.entries === envelope.entries);
    const at = known < 0 ? this.log.length : known;
    const { checked = (operations) => operations.map(withOwnParams) } = this.options;
    const sent = checked(envelope.operations);
    const { since, lists } = rebaseEnvelope(this.operations(envelope.base, at), [sent]);
    if (known < 0) {
      this.state = applyDocumentOperations(this.state, lists.flat());
      checkOrders(this.state);
      this.log.push({ envelope, operations: lists.flat() });
      for (const entry of envelope.entries) noteOrder(entry, this.log.length, lists.flat());
      if (at > envelope.base) this.conflicts++;
    }
    const own = known < 0 ? lists.flat() : this.log[at]!.operations;
    const isSame =
      this.options.inParts &&
      isTyping(this.operations(envelope.base, at)) &&
      equal(this.rebasedInTurn(envelope, at), own);
    const parts = isSame
      ? this.log.slice(envelope.base, at).map(({ operations }, k): Answer => {
          const base = envelope.base + k;
          return { kind: "below", envelope, base, head: base + 1, ordered: operations };
        })
      : [];
    const base = isSame ? at : envelope.base;
    const ack: Answer = {
      kind: "ack",
      envelope,
      base,
      head: this.log.length,
      earlier: this.operations(base, at),
      own,
      later: this.operations(at + 1),
      missed: [...(isSame ? [] : since), ...this.operations(at + 1)],
      hash: documentHash(this.state.document),
    };
    return [[...parts, ack], known < 0 ? this.changesSince(at) : undefined];
  }
}

type Taking = Extract<DocumentOperation, readonly [":remove-paragraphs-after" | ":paragraphs/move", unknown]>;

/** Who writes in a speech goes on in the dual dialogue that is made of it. */
const takesAway = (operation: DocumentOperation): operation is Taking =>
  (operation[0] === ":remove-paragraphs-after" &&
    !operation[1]["only-refs?"] &&
    !operation[1]["dual-texts"]) ||
  (operation[0] === ":paragraphs/move" && !equal(operation[1]["from-path"], operation[1]["to-path"]));

type Step = { readonly change: OperationList; readonly remote: OperationList };

const withRemote = (stack: readonly Step[], remote: OperationList): readonly Step[] => {
  const newest = stack.at(-1);
  return newest ? stack.with(-1, { ...newest, remote: [...newest.remote, ...remote] }) : stack;
};

class Writer {
  base = 0;
  inFlight: Envelope | undefined;
  /** Messages on their way to the service, and from it. */
  up: Envelope[] = [];
  down: Answer[] = [];
  isOnline = true;
  private baseDocument: Document;
  private buffer: readonly OperationList[] = [];
  private entries: Entry[] = [];
  private readonly pasted = new Set<DocumentOperation>();
  private takenAway: readonly Taking[] = [];
  /** What the writer had after the newest answer. */
  private received: Holder;
  private readonly history: Record<"undos" | "redos", readonly Step[]> = { undos: [], redos: [] };

  constructor(
    private readonly number: number,
    public state: Holder,
    private readonly ledger: Ledger,
  ) {
    this.baseDocument = state.document;
    this.received = state;
  }

  edit(change: OperationList): void {
    const newest = this.history.undos.at(-1);
    const moved = newest?.remote.length ? stepDoneNow(this.state, newest.change, newest.remote) : newest;
    const grown = moved && grownStep(moved.change, change);
    if (grown) this.history.undos = withRemote(this.history.undos.slice(0, -1), moved.remote);
    const step = { change: grown ?? change, remote: [] };
    if (step.change.length > 0) this.history.undos = [...this.history.undos, step];
    this.history.redos = [];
    this.apply(change);
  }

  /** As the application does in the gap that a co-writer has left: no step of the writer's own. */
  writeOn(random: Random, letters: string): void {
    const taking = this.takenAway.length > 0 ? random.pick(this.takenAway) : undefined;
    this.takenAway = [];
    if (!taking) return;
    const [kind, params] = taking;
    const isMove = kind === ":paragraphs/move";
    const from = (isMove ? params["from-path"] : params.path) ?? mainOrder;
    const given = isMove ? params["paragraph-ids"] : params.paragraphs.map(({ id }) => id);
    const at = random.below(given.length);
    const id = given[at]!;
    const to = isMove ? params["to-path"]! : mainOrder;
    const old = isMove ? paragraphById(this.state, id) : params.paragraphs[at];
    const place = (isMove ? params["from-id"] : params["after-paragraph-id"]) ?? null;
    const order = orderIds(this.state, from);
    const origin = isMove ? undefined : originOf(taking, id);
    const isThere = (state: Holder) =>
      isMove
        ? !orderIds(state, to).includes(id)
        : [id, origin?.paragraph.id].some((each) => paragraphById(state, each));
    // What others had brought back by then, the writer may have joined to another line since.
    if (
      [this.received, this.state].some(isThere) ||
      old?.kind !== ":action" ||
      old.title ||
      (from.length > 2 && !paragraphById(this.state, from[2] as string))
    )
      return;
    const after = place !== null && order.includes(place) ? place : null;
    const returning: readonly DocumentOperation[] = isMove
      ? [
          [
            ":paragraphs/move",
            { "paragraph-ids": [id], "from-path": to, "to-path": from, "to-id": after, "revived?": true },
          ],
        ]
      : revival({ path: from, after, gone: given.slice(0, at) }, [old], origin);
    const back = exactOperations(this.state, returning);
    this.history.undos = withRemote(this.history.undos, back);
    this.history.redos = withRemote(this.history.redos, back);
    this.apply(back);
    const p = random.below((old.content?.t.length ?? 0) + 1);
    this.edit([[":change-content", { "paragraph-id": id, change: [{ p, i: letters }] }]]);
  }

  /** What the writer removed last goes to another place, once, as it is by now. */
  paste(random: Random): void {
    const { undos } = this.history;
    const isCut = ([kind, params]: DocumentOperation) =>
      kind === ":remove-paragraphs-after" && !params["dual-texts"];
    const step = undos.findLastIndex(({ change }) => change.some(isCut));
    const operations = undos.slice(Math.max(step, 0)).flatMap(({ change, remote }) => [...change, ...remote]);
    const at = operations.findIndex(isCut);
    const [removal, ...since] = operations.slice(at);
    if (step < 0 || removal?.[0] !== ":remove-paragraphs-after" || this.pasted.has(removal)) return;
    this.pasted.add(removal);
    const returning = bringBack(this.state, removal, since);
    const path =
      returning && random.pick(returning.path.length > 2 ? [returning.path, mainOrder] : [returning.path]);
    if (!returning || !path) return;
    const after = random.pick([null, ...orderIds(this.state, path)]);
    this.edit(exactOperations(this.state, [...returning.operations, ...movingTo(returning, path, after)]));
  }

  /** Enter behind words that the writer has just typed in front of a line, and the next time Backspace, which takes it back. */
  part(newId: () => ParagraphId): void {
    const { change = [], remote = [] } = this.history.undos.at(-1) ?? {};
    const typing = change.find((each) => isKind(each, ":change-content"));
    const order = orderIds(this.state);
    const at = typing ? order.indexOf(typing[1]["paragraph-id"]) : -1;
    if (!typing || at < 0 || remote.length > 0) return;
    const { "paragraph-id": id, "other-id": below, change: edits } = typing[1];
    const place = { path: mainOrder, "after-paragraph-id": order[at - 1] ?? null };
    const line = paragraphById(this.state, id)!;
    if (below && below === order[at + 1] && change.length === 3) {
      const emptied = { ...line, content: emptyRichText };
      const removal = [":remove-paragraphs-after", { ...place, paragraphs: [emptied] }] as const;
      this.edit([...frontOps(line.content!, id, below, below), removal]);
      return;
    }
    const [typed] = edits;
    if (change.length > 1 || edits.length > 1 || !typed || !isInsert(typed) || typed.p > 0) return;
    const above: Paragraph = { id: newId(), kind: ":action", content: emptyRichText };
    const [words] = splitRichText(line.content!, typed.i.length);
    this.edit([
      [":insert-paragraphs-after", { ...place, "goes-on?": true, paragraphs: [above] }],
      ...frontOps(words, id, above.id, id),
    ]);
  }

  undo(from: "undos" | "redos"): void {
    const step = this.history[from].at(-1);
    if (!step) return;
    const { operations, remote } = undoStep(this.state, step.change, step.remote);
    const to = from === "undos" ? "redos" : "undos";
    this.history[from] = withRemote(this.history[from].slice(0, -1), remote);
    this.history[to] = [...this.history[to], { change: operations, remote: [] }];
    const entry = this.apply(flagged(operations, "undo?"));
    // Who deletes a note, or a line with alternates, again deletes all that it holds by now. So does taking back that it was pasted.
    const wasThere = from === "redos" || step.change.some(([, params]) => params["undo?"]);
    if (!wasThere || entry.removedHolders.length === 0) this.ledger.checkUndoing(entry);
  }

  private apply(change: OperationList): Entry {
    const before = this.state;
    this.state = applyDocumentOperations(before, change);
    const entry = this.ledger.note(this.number, this.base, before, this.state, change);
    this.entries.push(entry);
    this.buffer = [...this.buffer.slice(0, -1), ...squashOpLists(this.buffer.at(-1), change)];
    this.publish();
    return entry;
  }

  private publish(): void {
    if (this.inFlight || this.buffer.length === 0) return;
    this.inFlight = { base: this.base, operations: this.buffer.flat(), entries: this.entries };
    this.buffer = [];
    this.entries = [];
    if (this.isOnline) this.up.push(this.inFlight);
  }

  receive(answer: Answer): void {
    const isOwn = answer.kind !== "changes" && answer.envelope.entries === this.inFlight?.entries;
    const fits = (answer.kind === "changes" ? !this.inFlight : isOwn) && answer.base === this.base;
    if (!fits) return;
    const staysInFlight = answer.kind === "below" ? this.inFlight! : undefined;
    const ordered =
      answer.kind === "ack" ? [...answer.earlier, ...answer.own, ...answer.later] : answer.ordered;
    const [missed, sent] = transformOpLists(ordered, staysInFlight?.operations ?? []);
    const { remote, unsent } = rebaseUnsent({
      ...(answer.kind === "ack" ? answer : { earlier: ordered, own: sent.flat(), later: [], missed }),
      base: this.baseDocument,
      sent: this.inFlight?.operations ?? [],
      buffer: this.buffer.flat(),
    });
    const { base, document, difference } = rebuildDocument({
      base: this.baseDocument,
      ordered,
      unsent: [...sent.flat(), ...unsent.flat()],
      shown: applyDocumentOperations(this.state, remote).document,
    });
    // The application would mend the difference; here it shows a gap in the transform.
    if (difference) throw new InvariantError("The rebuilt document differs", difference);
    if (answer.kind === "ack" && documentHash(base) !== answer.hash)
      throw new InvariantError("The hash differs");
    this.takenAway = remote.filter(takesAway);
    this.state = { document };
    this.received = this.state;
    this.baseDocument = base;
    this.base = answer.head;
    this.history.undos = withRemote(this.history.undos, remote);
    this.history.redos = withRemote(this.history.redos, remote);
    this.buffer = unsent;
    this.inFlight = staysInFlight && { ...staysInFlight, base: answer.head, operations: sent.flat() };
    this.publish();
  }
}

/** Runs one session of a few writers and throws when anything goes wrong. Gives the number of its conflicts. */
export function simulateSession(
  seed: number,
  { randomDocument, randomStep, "keepsOrder?": keepsOrder }: World = plainWorld,
  options: SessionOptions = {},
): number {
  const [random, source] = [randomOf(seed), newSource()];
  const start = randomDocument(random, source);
  const [service, ledger] = [new Service(start, options), new Ledger(start)];
  const writers = Array.from({ length: 2 + random.below(3) }, (_, k) => new Writer(k, start, ledger));
  // Where nobody deletes, not one letter may be missing.
  const manner = random.pick(["only adding", "deleting", "undoing"] as const);

  const serve = (writer: Writer) => {
    const envelope = writer.up.shift();
    if (!envelope) return;
    const [own, others] = service.take(envelope);
    writer.down.push(...own);
    for (const other of writers) if (others && other !== writer && other.isOnline) other.down.push(others);
  };
  const deliver = (writer: Writer) => {
    const answer = writer.down.shift();
    if (answer) writer.receive(answer);
  };
  const rejoin = (writer: Writer) => {
    writer.isOnline = true;
    if (writer.inFlight) writer.up.push(writer.inFlight);
    else writer.down.push(service.changesSince(writer.base));
  };
  const isWanted: Parameters<World["randomStep"]>[3] = (operation) =>
    manner !== "only adding" || !isDeletion(operation);

  for (let turn = 20 + random.below(100); turn > 0; turn--) {
    const writer = random.pick(writers);
    const choice = random.below(40);
    if (options.writesOn && random.once(3)) writer.writeOn(random, source.newLetters(1));
    else if (options.parts && random.once(6)) writer.part(source.newId);
    else if (options.pastes && manner !== "only adding" && random.once(8)) writer.paste(random);
    else if (choice < 5 && manner === "undoing") writer.undo(random.once(4) ? "redos" : "undos");
    else if (choice < 16) writer.edit(randomStep(random, writer.state, source, isWanted));
    else if (choice < 25) serve(writer);
    else if (choice < 36) deliver(writer);
    else if (choice < 38) rejoin(writer);
    else if (choice < 39) writer.down.push(...writer.down.slice(0, 1));
    else {
      // What the writer sent last may still arrive; the answers are lost.
      if (random.once(2)) serve(writer);
      Object.assign(writer, { isOnline: false, up: [], down: [] });
    }
  }

  do {
    for (const writer of writers) {
      rejoin(writer);
      while (writer.up.length > 0 || writer.down.length > 0) {
        serve(writer);
        deliver(writer);
      }
    }
  } while (writers.some((writer) => writer.inFlight || writer.down.length > 0));

  for (const writer of writers) {
    const difference = documentDifference(writer.state.document, service.state.document);
    if (difference) throw new InvariantError("The documents differ in the end", difference);
  }
  ledger.check(service.state);
  if (keepsOrder) ledger.checkReading(service.state);
  return service.conflicts;
}
