import { type Dict, dict, equal, finishAtOnce, type Path } from "@model/data";
import { isOrderPath } from "@model/document/orders";
import type { Document } from "@model/document/paragraph";
import { documentHash, hashInSteps } from "@model/operations/applying/document-hash";
import { isDelete } from "@model/operations/text/text-change";
import type { DocumentOperation } from "@model/operations/types";
import { isTyping } from "@model/operations/undoing/squash";
import type { Role } from "@model/sharing/roles";
import { hasLiveEdits } from "@service/ai/edits/live-sessions";
import { writeAuditLog } from "@service/audit-log/write";
import { finishInTurns, longerSteps } from "@service/in-turns";
import { noteWriting } from "@service/journal/journal";
import { log } from "@service/log";
import { type Connection, message, messageToMany } from "@service/requests/connections";
import {
  onDisconnect,
  type StateUpdates,
  type Steps,
  serveMessage,
  serveQuery,
  takesLong,
} from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  optionalId,
  optionalText,
  Refusal,
  requiredUuid,
  wholeNumber,
} from "@service/requests/request-checks";
import { draftInfo, scriptEntries, scriptView, updatesOf } from "@service/scripts/views";
import { draftFor, roleInDraft } from "@service/sharing/access";
import type { Service } from "@service/start";
import { NoRoom } from "@service/storage/allowance";
import { checkOperationLists, isField } from "./check-operations";
import { type LoggedChange, packedSize } from "./documents";
import {
  applied,
  appliedInSteps,
  Conflict,
  rebase,
  rebaseInSteps,
  writtenIn,
  writtenInParts,
} from "./rebase";
import type { Draft } from "./records";
import { takeSnapshot } from "./snapshots";
import { draftIdOf, signedInAccount } from "./topic";
import { MOST_BYTES_OF_EDIT, TooMuch, weigh } from "./weight";

type Operations = readonly DocumentOperation[];

/** One list of operations for each change, as messages carry them. */
const listsOf = (changes: readonly LoggedChange[]): readonly Operations[] =>
  changes.map(({ ops }) => ops).filter((ops) => ops.length > 0);

const listOf = (operations: Operations): readonly Operations[] => (operations.length > 0 ? [operations] : []);

export const operationsOf = (changes: readonly LoggedChange[]): Operations =>
  changes.flatMap(({ ops }) => ops);

/** The draft's record with its document, and everything that its screen asks for next. */
function draftEntries(service: Service, accountId: string, draftId: string): StateUpdates {
  const { draft, script } = draftFor(service.store, accountId, draftId, "readonly");
  const { collaborators } = scriptView(service, accountId, script);
  const { "change-id": changeId, document } = service.documents.head(draft.id);
  const record = { ...draftInfo(service, accountId, draft, collaborators), "change-id": changeId, document };
  return updatesOf([...scriptEntries(service, accountId, script), [[":drafts", draft.id], record]]);
}

serveQuery(":drafts", (request, draftId) => draftEntries(request, request.account.id, String(draftId)));

serveQuery(":draft-infos", (request, draftId) => {
  const { draft, script } = draftFor(request.store, request.account.id, String(draftId), "readonly");
  const { collaborators } = scriptView(request, request.account.id, script);
  return dict([[[":draft-infos", draft.id], draftInfo(request, request.account.id, draft, collaborators)]]);
});

serveMessage(":editor/open", (service, connection, payload) => {
  const fields = fieldsOf(payload);
  const { topic } = fields;
  const openId = optionalId(fields, "open-id");
  let data: Dict<Path, unknown> = dict();
  let changeId: number | null = null;
  try {
    const draftId = draftIdOf(topic);
    data = draftEntries(service, signedInAccount(service, connection).id, draftId);
    changeId = service.documents.head(draftId)["change-id"];
  } catch (error) {
    // Told at once, the client needn't wait for an answer that never comes.
    if (!(error instanceof Refusal)) throw error;
  }
  connection.send(":backend/opened", { topic, "open-id": openId, "change-id": changeId, data });
});

/** The other drafts of the script that the account may see, with the windows that have them open. */
function alternateSessions(service: Service, accountId: string, draft: Draft): Dict<string, unknown> {
  const others = service.store.find(":drafts", "script-id", draft["script-id"]);
  return dict(
    others
      .filter(({ id }) => id !== draft.id && service.presence.watchers(id).size > 0)
      .filter(({ id }) => allowedDraft(service, accountId, id, "readonly"))
      .map(({ id }) => [id, service.presence.others(id)] as const),
  );
}

function announce(service: Service, draftId: string, connection: Connection, what: "joined" | "left"): void {
  const { store, presence } = service;
  const joined = message(`:backend/collab-${what}`, { "session-id": connection.key });
  for (const other of presence.watchers(draftId)) if (other !== connection) other.sendText(joined);
  const alternate = message(`:backend/alt-collab-${what}`, {
    "session-id": connection.key,
    "alt-topic": [":drafts", draftId],
  });
  for (const { id } of store.find(":drafts", "script-id", store.get(":drafts", draftId)?.["script-id"])) {
    if (id === draftId) continue;
    for (const other of presence.watchers(id)) {
      if (other !== connection && allowedDraft(service, other.accountId, draftId, "readonly"))
        other.sendText(alternate);
    }
  }
}

function subscribe(service: Service, draftId: string, connection: Connection): void {
  if (!service.presence.join(draftId, connection)) return;
  announce(service, draftId, connection, "joined");
  writeAuditLog(service, { action: "open", "account-id": connection.accountId, "draft-id": draftId });
}

const leaveListeners: ((service: Service, draftId: string) => void)[] = [];

/** Runs when no window has a draft open any more. */
export const afterLastLeaves = (listener: (typeof leaveListeners)[number]): void =>
  void leaveListeners.push(listener);

function unsubscribe(service: Service, draftId: string, connection: Connection): void {
  if (service.presence.leave(draftId, connection)) announce(service, draftId, connection, "left");
  if (service.presence.watchers(draftId).size === 0)
    for (const listener of leaveListeners) listener(service, draftId);
}

/**
 * Whether the draft was never as the window has it: a backup has been restored, and perhaps others have gone on in it.
 * The window tells its base and what its text was like there.
 */
export function* wasSetBack(
  { documents }: Service,
  draftId: string,
  fields: Fields,
): Generator<undefined, boolean> {
  const [baseId, hash] = [wholeNumber(fields, "base-id"), optionalText(fields, "base-hash", 100)];
  const known = hash && (yield* documents.hashAt(draftId, baseId));
  return known ? known !== hash : baseId > documents.head(draftId)["change-id"];
}

/** The window then brings all that it has more. `workId` names what it has kept of a draft that it doesn't show. */
export function tellSetBack(
  { store, documents }: Service,
  connection: Connection,
  draftId: string,
  workId?: string,
): void {
  log.info(`Draft ${draftId}: a window has newer words than the service`);
  const head = store.get(":drafts", draftId) && documents.head(draftId);
  connection.send(":backend/draft-set-back", { topic: [":drafts", draftId], "work-id": workId, ...head });
}

/** Where the draft stands; with the hash a client can tell whether it has the same text. */
const headOf = ({ documents }: Service, draftId: string) => ({
  "change-id": documents.head(draftId)["change-id"],
  "doc-hash": documents.hashOfHead(draftId),
});

/** The draft, when the account has at least this role in it. */
export function allowedDraft(
  service: Service,
  accountId: string,
  draftId: string,
  role: Role,
): Draft | undefined {
  try {
    return draftFor(service.store, accountId, draftId, role).draft;
  } catch (error) {
    if (error instanceof Refusal) return undefined;
    throw error;
  }
}

/** Tells a window that it may not write in the draft, or not even see it. `isOwn`: its writer wanted it so. */
export function refuseAccess(service: Service, connection: Connection, draftId: string, isOwn = false): void {
  // Deleted drafts keep their records for half a year, so this one is younger than a backup that has been restored.
  if (!service.store.get(":drafts", draftId)) {
    tellSetBack(service, connection, draftId);
    return;
  }
  const mayRead = allowedDraft(service, connection.accountId, draftId, "readonly") !== undefined;
  if (!mayRead) unsubscribe(service, draftId, connection);
  connection.send(":backend/access-refused", {
    topic: [":drafts", draftId],
    "may-read?": mayRead,
    "own?": isOwn,
  });
}

const MB = 1024 * 1024;
/** A window that has missed more loads the draft anew, which is cheaper for both sides. */
const MOST_CHANGES_ON_JOINING = 5000;
const MOST_LENGTH_ON_JOINING = 2 * MB;
/** Edits that have missed more become a copy of the draft: reading these takes a second, and everybody waits. */
export const MOST_CHANGES_TO_REBASE = 50_000;
/** Some 250,000 lines. They all have to be in the memory. */
const MOST_LENGTH_TO_REBASE = 32 * MB;

const changesAfter = ({ documents }: Service, draftId: string, baseId: number): number =>
  documents.head(draftId)["change-id"] - baseId;

/** Subscribes the window and tells it what happened after its base. */
function* join(service: Service, connection: Connection, fields: Fields): Steps {
  const draftId = draftIdOf(fields["topic"]);
  const draft = allowedDraft(service, signedInAccount(service, connection).id, draftId, "readonly");
  // The client has opened its cached copy and would go on writing in it.
  if (!draft) {
    refuseAccess(service, connection, draftId);
    return;
  }
  if (yield* wasSetBack(service, draftId, fields)) return tellSetBack(service, connection, draftId);
  const baseId = wholeNumber(fields, "base-id");
  const isFarBehind =
    changesAfter(service, draftId, baseId) > MOST_CHANGES_ON_JOINING ||
    service.documents.lengthSince(draftId, baseId) > MOST_LENGTH_ON_JOINING;
  const since = isFarBehind ? [] : service.documents.since(draftId, baseId);
  if (!since) return tellSetBack(service, connection, draftId);
  subscribe(service, draftId, connection);
  connection.send(":backend/subscribed", {
    topic: fields["topic"],
    sessions: service.presence.others(draftId, connection),
    "base-id": baseId,
    ...headOf(service, draftId),
    opss: listsOf(since),
    ...(isFarBehind && { "far-behind?": true }),
    account: null,
    "no-cursor?": true,
    role: roleInDraft(service.store, connection.accountId, draftId),
    "tracking-base-id": draft["tracking-base-id"] ?? null,
    "alt-draft-sessions": alternateSessions(service, connection.accountId, draft),
    "catch-up": null,
    "pending-import?": false,
    meeting: null,
    "ai-edits-running?": hasLiveEdits(service, connection.accountId, draftId),
  });
}

serveMessage(":editor/join", (service, connection, payload) => join(service, connection, fieldsOf(payload)));

serveMessage(":editor/leave", (service, connection, payload) =>
  unsubscribe(service, draftIdOf(fieldsOf(payload)["topic"]), connection),
);

onDisconnect((service, connection) => {
  for (const draftId of service.presence.draftsOf(connection)) unsubscribe(service, draftId, connection);
});

const QUIET_MS = 30 * 60_000;

/** Half a page, more than one sees go without noticing. */
const PASSAGE_LETTERS = 1000;

function removesPassage(operations: Operations): boolean {
  let letters = 0;
  for (const [kind, params] of operations) {
    if (kind === ":remove-paragraphs-after")
      for (const { content } of params.paragraphs) letters += content?.t.length ?? 0;
    // A word that is replaced in many places isn't one.
    if (kind === ":change-content")
      for (const edit of params.change)
        if (isDelete(edit) && edit.d.length >= PASSAGE_LETTERS) letters += edit.d.length;
  }
  return letters >= PASSAGE_LETTERS;
}

/** Keeps the state before a new spell of work, one within long spells, and the one before a passage goes. */
function keepNowAndThen(service: Service, draftId: string, headId: number, operations: Operations): void {
  const last = service.store.changes.last(draftId);
  const isAfterQuiet = last !== undefined && Date.now() - last["inserted-at"].getTime() > QUIET_MS;
  if (!isAfterQuiet && headId % 1000 !== 0 && !removesPassage(operations)) return;
  const draft = service.store.get(":drafts", draftId);
  if (draft) takeSnapshot(service, draft, { accountId: draft["created-by"], changeId: headId });
}

type PublishListener = (
  service: Service,
  draftId: string,
  before: Document,
  operations: Operations,
  accountId: string,
) => void;

const publishListeners: PublishListener[] = [];

/** Runs after every change of a draft, in its transaction: the writer's acknowledgement waits for it. */
export const afterPublish = (listener: PublishListener): void => void publishListeners.push(listener);

type NewChange = {
  readonly ops: Operations;
  readonly account: string;
  readonly "envelope-id": string | null;
};

/** A co-writer's page takes in so many between two keys. */
const TEXTS_AT_ONCE = 500;
/** To try and store operations of this weight, some thousand paragraphs, takes some 20 ms. */
const WEIGHT_AT_ONCE = 512 * 1024;

const isLongEdit = (operations: Operations): boolean => weigh(operations, WEIGHT_AT_ONCE) > WEIGHT_AT_ONCE;

const areManyTexts = (operations: Operations): boolean =>
  operations.length > TEXTS_AT_ONCE && isTyping(operations);

/**
 * A word that is replaced everywhere comes to co-writers in parts; all other edits come whole. If the service ends in
 * between, it goes on behind the parts that are stored, and must then find the same ones: so the edit is parted as its
 * writer has sent it, and not as others have changed it meanwhile.
 */
function partsOf(operations: Operations): readonly Operations[] {
  if (!areManyTexts(operations)) return [operations];
  const count = Math.ceil(operations.length / TEXTS_AT_ONCE);
  const parts = Array.from({ length: count }, (_, part) =>
    operations.slice(part * TEXTS_AT_ONCE, (part + 1) * TEXTS_AT_ONCE),
  );
  return parts.some(isLongEdit) ? [operations] : parts;
}

const isOfEnvelope = (change: LoggedChange, id: string): boolean =>
  change["envelope-id"]?.startsWith(id) === true;

const tried = new WeakMap<Operations, ReadonlyMap<Document, Document>>();

/**
 * Tries a long edit while others are answered, and makes it first if these are the steps to it; only who writes in its
 * draft waits. `publish` then takes less time. What writes there without a window doesn't wait, and the edit may no
 * longer fit.
 */
export function editAhead(
  service: Service,
  draftId: string,
  edit: Operations | Generator<undefined, Operations>,
): Promise<Operations> {
  const { documents } = service;
  const { document } = documents.head(draftId);
  function* steps() {
    const ops = "next" in edit ? yield* edit : edit;
    if (documents.head(draftId).document === document)
      tried.set(ops, yield* documentsAhead(service, draftId, partsOf(ops)));
    return ops;
  }
  return finishInTurns(documents.writeLongEdit(draftId, "", steps()));
}

/** The document with the operations, found at once if they have been tried. */
export function withEdit(document: Document, ops: Operations): Document {
  const next = tried.get(ops);
  // An edit in parts leads from each document to the next.
  return (next?.has(document) ? [...next.values()].at(-1) : undefined) ?? applied(document, ops);
}

/** Adds operations after the head and tells everybody who has the draft open, but not their writer. */
export function publish(service: Service, draftId: string, change: NewChange): LoggedChange {
  const parts = partsOf(change.ops);
  // Either all of them fit or none is written.
  const known = tried.get(change.ops);
  const next = known?.has(service.documents.head(draftId).document)
    ? known
    : finishAtOnce(documentsAhead(service, draftId, parts));
  return service.store.transaction(
    () =>
      parts
        .map((ops, part) => publishPart(service, draftId, { ...change, ops }, { next, part, parts }))
        .at(-1)!,
  );
}

type Part = {
  /** For a document the one with this part, as far as that is known. */
  readonly next: ReadonlyMap<Document, Document>;
  readonly part: number;
  readonly parts: readonly Operations[];
  readonly writer?: Connection | undefined;
};

function publishPart(
  service: Service,
  draftId: string,
  { ops, account, "envelope-id": id }: NewChange,
  { next, part, parts, writer }: Part,
): LoggedChange {
  const { documents, presence } = service;
  const { "change-id": baseId, document } = documents.head(draftId);
  const isLast = part === parts.length - 1;
  keepNowAndThen(service, draftId, baseId, ops);
  const logged = documents.append(draftId, {
    ops,
    account,
    "envelope-id": id && !isLast ? `${id} ${part}` : id,
    document: next.get(document) ?? (parts.length > 1 ? writtenIn : applied)(document, ops),
  });
  const others = [...presence.watchers(draftId)].filter((other) => other !== writer);
  if (others.length > 0) {
    // Whoever joins before this is on disk gets it with the answer.
    const text = messageToMany(":backend/remote-ops", {
      topic: [":drafts", draftId],
      opss: listOf(logged.ops),
      "base-id": baseId,
      // To read so many texts anew for each part would take longer than all the rest.
      ...(isLast ? headOf(service, draftId) : { "change-id": logged["change-id"] }),
      account,
      ...(!writer && { "no-cursor?": true }),
    });
    for (const other of others) other.sendText(text);
  }
  for (const listener of publishListeners) listener(service, draftId, document, logged.ops, account);
  return logged;
}

/** Tries a long edit in steps before any of it is written. */
function* documentsAhead(
  { documents }: Service,
  draftId: string,
  parts: readonly Operations[],
): Generator<undefined, ReadonlyMap<Document, Document>> {
  const { document } = documents.head(draftId);
  if (parts.length > 1) return yield* writtenInParts(document, parts);
  const [operations = []] = parts;
  if (!isLongEdit(operations)) return new Map();
  yield;
  const next = yield* longerSteps(appliedInSteps(document, operations));
  // The answer tells it, and finds most of it done.
  yield* longerSteps(hashInSteps(next));
  documentHash(next);
  yield;
  if ((yield* longerSteps(packedSize(operations))) > MOST_BYTES_OF_EDIT) throw new TooMuch();
  return new Map([[document, next]]);
}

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
  return {
    id: requiredUuid(fields, "envelope-id"),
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

serveMessage(":editor/cursor", (service, connection, payload) => {
  const { topic, cursor } = fieldsOf(payload);
  const draftId = draftIdOf(topic);
  if (!service.presence.watchers(draftId).has(connection)) return;
  const fields = cursor === null || cursor === undefined ? undefined : fieldsOf(cursor);
  const text = message(":collab/cursor", {
    account: connection.accountId,
    cursor: fields
      ? {
          "paragraph-id": requiredUuid(fields, "paragraph-id"),
          "order-path": isOrderPath(fields["order-path"]) ? fields["order-path"] : null,
          ...(isField(fields["field"]) && { field: fields["field"] }),
          offset: wholeNumber(fields, "offset"),
          length:
            fields["length"] === undefined || fields["length"] === null ? 0 : wholeNumber(fields, "length"),
          ...(fields["macro?"] === true && {
            "macro?": true,
            "anchor-id": requiredUuid(fields, "anchor-id"),
            "anchor-offset": wholeNumber(fields, "anchor-offset"),
          }),
        }
      : null,
  });
  for (const other of service.presence.watchers(draftId)) if (other !== connection) other.sendText(text);
});
