// Brings what windows send into the order of the draft.

import { equal } from "@model/data";
import type { DocumentOperation } from "@model/operations/types";
import { mayGoOn } from "@service/hung-work";
import { longerSteps } from "@service/in-turns";
import { noteWriting } from "@service/journal/journal";
import { log } from "@service/log";
import type { Connection } from "@service/requests/connections";
import { serveMessage, takesLong } from "@service/requests/registry";
import { type Fields, fieldsOf, Refusal, requiredUuid, wholeNumber } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { NoRoom } from "@service/storage/allowance";
import { checkOperationLists } from "./check-operations";
import type { LoggedChange } from "./documents";
import { allowedDraft, refuseAccess, subscribe, tellSetBack, wasSetBack } from "./joining";
import {
  areManyTexts,
  changesAfter,
  documentsAhead,
  headOf,
  listOf,
  listsOf,
  operationsOf,
  partsOf,
  publishPart,
} from "./publishing";
import { Conflict, rebase, rebaseInSteps } from "./rebase";
import { draftIdOf } from "./topic";
import { TooMuch } from "./weight";

type Operations = readonly DocumentOperation[];

const MB = 1024 * 1024;
/** Edits that have missed more become a copy of the draft: reading these takes a second, and everybody waits. */
export const MOST_CHANGES_TO_REBASE = 50_000;
/** Some 250,000 lines. They all have to be in the memory. */
const MOST_LENGTH_TO_REBASE = 32 * MB;

const isOfEnvelope = (change: LoggedChange, id: string): boolean =>
  change["envelope-id"]?.startsWith(id) === true;

type Envelope = {
  readonly id: string;
  readonly base: number;
  readonly ops: Operations;
};

type Accepted = {
  /** What its writer has missed, rebased to follow the envelope. */
  readonly missed: Operations;
  /** The changes since the envelope's base: those before it, its own with what came in between, and those after it. */
  readonly earlier: readonly LoggedChange[];
  readonly own: readonly LoggedChange[];
  readonly later: readonly LoggedChange[];
};

function requireHarmless(id: string): void {
  if (!mayGoOn(() => id)) throw new Conflict("The service has hung over it");
}

/**
 * Brings an envelope into the order of the draft. One that has come before is answered again and never applied
 * twice. A long one goes there in steps, between which others may write.
 */
export function* accept(
  service: Service,
  draftId: string,
  { id, base, ops }: Envelope,
  accountId: string,
  writer?: Connection,
): Generator<undefined, Accepted | undefined> {
  const { documents, store } = service;
  requireHarmless(id);
  const isTooOld =
    changesAfter(service, draftId, base) > MOST_CHANGES_TO_REBASE ||
    documents.lengthSince(draftId, base) > MOST_LENGTH_TO_REBASE;
  if (isTooOld) throw new Conflict("The base is too old");
  const since = yield* longerSteps(documents.sinceInSteps(draftId, base));
  if (!since) return undefined;
  const isKnown = documents.changeOfEnvelope(draftId, id) !== undefined;
  const isOwn = (change: LoggedChange): boolean => isOfEnvelope(change, id);
  const first = since.findIndex(isOwn);
  const earlier = first >= 0 ? since.slice(0, first) : isKnown ? [] : since;
  const changes = [...earlier];

  let ordered = operationsOf(earlier);
  const parts: Operations[] = [];
  function* rebaseParts(): Generator<undefined, void> {
    for (const own of partsOf(ops)) {
      const rebased = yield* rebaseInSteps(ordered, own);
      ordered = rebased.ordered;
      parts.push(rebased.late);
    }
  }
  yield* documents.writeLongEdit(draftId, accountId, longerSteps(rebaseParts()));
  // Who writes without a window doesn't wait.
  if (changesAfter(service, draftId, since.at(-1)?.["change-id"] ?? base) > 0)
    return yield* accept(service, draftId, { id, base, ops }, accountId, writer);
  let part = 0;
  /** What came between the parts and after them, as it follows all that are there. */
  let others: DocumentOperation[] = [];
  const follow = (change: LoggedChange): void => {
    changes.push(change);
    if (isOwn(change)) {
      const end = change["envelope-id"] === id ? parts.length : part + 1;
      others = [...rebase(others, parts.slice(part, end).flat()).ordered];
      part = end;
    } else for (const operation of change.ops) others.push(operation);
  };
  since.slice(earlier.length).forEach(follow);

  if (!isKnown) {
    const ahead = documentsAhead(service, draftId, parts);
    const next =
      part > 0
        ? new Map()
        : yield* parts.length > 1 ? ahead : documents.writeLongEdit(draftId, accountId, ahead);
    for (;;) {
      documents.since(draftId, changes.at(-1)?.["change-id"] ?? base)!.forEach(follow);
      if (part >= parts.length) break;
      // Nobody would look for the words in a copy that is closed.
      if (store.get(":drafts", draftId)?.["merged-at"]) throw new Conflict("The copy has been merged");
      const own = parts[part]!;
      const ops = others.length > 0 ? rebase(others, own).late : own;
      const change = { ops, account: accountId, "envelope-id": id };
      follow(store.transaction(() => publishPart(service, draftId, change, { next, part, parts, writer })));
      if (part < parts.length) yield;
    }
    noteWriting(store, accountId, ops);
  }
  const from = Math.max(0, changes.findIndex(isOwn));
  const to = changes.findLastIndex(isOwn) + 1;
  return {
    missed: [...ordered, ...others],
    earlier: changes.slice(0, from),
    own: changes.slice(from, to),
    later: changes.slice(to),
  };
}

/** Each change is held against the whole envelope. Going through so many pairs takes some 50 ms, and everybody waits. */
const MOST_PAIRS_IN_TURN = 50_000;

/**
 * Whether the answer may bring what came before the envelope change by change: only where its writer then makes the
 * same of the envelope as the draft has.
 */
function mayComeInParts({ earlier, own }: Accepted, { ops }: Envelope): boolean {
  if (earlier.length * ops.length > MOST_PAIRS_IN_TURN || !areManyTexts(operationsOf(earlier))) return false;
  try {
    const late = earlier.reduce((rest, change) => rebase(change.ops, rest).late, ops);
    return equal(late, operationsOf(own));
  } catch {
    return false;
  }
}

export function readEnvelope(fields: Fields): Envelope {
  const id = requiredUuid(fields, "envelope-id");
  requireHarmless(id);
  return {
    id,
    base: wholeNumber(fields, "base-id"),
    ops: checkOperationLists(fields["opss"]),
  };
}

takesLong(":editor/opss");
serveMessage(":editor/opss", function* (service, connection, payload) {
  const fields = fieldsOf(payload);
  const draftId = draftIdOf(fields["topic"]);
  const account = service.connections.accountOf(connection);
  // The client keeps its unsent work through a forced sign-out.
  if (!account) return connection.send(":logout", { "force?": true });
  if (!allowedDraft(service, account.id, draftId, "author"))
    return refuseAccess(service, connection, draftId);
  let envelope: Envelope;
  let accepted: Accepted | undefined;
  const joins = fields["join?"] === true;
  try {
    envelope = readEnvelope(fields);
    if (joins && (yield* wasSetBack(service, draftId, fields)))
      return tellSetBack(service, connection, draftId);
    accepted = yield* accept(service, draftId, envelope, account.id, connection);
  } catch (error) {
    if (!(error instanceof Conflict) && !(error instanceof Refusal)) {
      // After it has connected again the client sends the envelope anew, and what isn't written yet will be.
      connection.drop();
      throw error;
    }
    if (error instanceof NoRoom) throw error;
    log.info(`Draft ${draftId}: an edit could not be merged: ${error.message}`);
    if (error instanceof TooMuch)
      connection.send(":notifications/show", { kind: ":error", message: error.body["error"] });
    connection.send(":backend/request-fork", { topic: fields["topic"] });
    return;
  }
  if (!accepted) return tellSetBack(service, connection, draftId);
  if (joins) subscribe(service, draftId, connection);
  const { missed, earlier, own, later } = accepted;
  const answer = { topic: fields["topic"], "envelope-id": envelope.id };
  const comesInParts = fields["in-parts?"] === true && !joins && mayComeInParts(accepted, envelope);
  if (comesInParts) {
    for (const { "change-id": id, ops } of earlier)
      connection.send(":backend/remote-ops", {
        ...answer,
        opss: listOf(ops),
        "base-id": id - 1,
        "change-id": id,
      });
  }
  const before = comesInParts ? [] : earlier;
  const [from, length] = [before, own].map((changes) => operationsOf(changes).length);
  connection.send(":backend/ack", {
    ...answer,
    "base-id": envelope.base + (comesInParts ? earlier.length : 0),
    opss: listOf(comesInParts ? operationsOf(later) : missed),
    ...headOf(service, draftId),
    // From these the writer can rebuild the document exactly as it stands here.
    "ordered-opss": listsOf([...before, ...own, ...later]),
    "own-place": [from!, from! + length!],
    ...(joins && { "joined?": true, sessions: service.presence.others(draftId, connection) }),
  });
});
