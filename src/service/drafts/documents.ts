import { promisify } from "node:util";
import { getHeapStatistics } from "node:v8";
import { gunzip, gunzipSync, gzip, gzipSync } from "node:zlib";
import { fairTurns } from "@engines/jobs/fair-turns";
import { decode, decodeInSteps, encode, encodeInPieces, finishAtOnce } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { documentHash, hashInSteps } from "@model/operations/applying/document-hash";
import { applyInSteps } from "@model/operations/applying/document-operations";
import type { DocumentOperation } from "@model/operations/types";
import { encodeInTurns, finishInTurns, inTurns, othersTurn } from "@service/in-turns";
import { log } from "@service/log";
import { refused } from "@service/requests/request-checks";
import { type PackedOps, packOpsInSteps } from "@service/storage/change-block";
import type { Change } from "@service/storage/change-log";
import type { Store, StoredDocument } from "@service/storage/store";
import { MOST_IN_DRAFT, weigh, weighDocument, weighInSteps } from "./weight";

const compress = promisify(gzip);
const decompress = promisify(gunzip);

const MB = 1024 * 1024;
/**
 * A document is stored again after changes of this length, some thousand letters, and no sooner than they are as long
 * as the document: so it costs no more than they do, neither room nor time.
 */
const LENGTH_BETWEEN_DOCUMENTS = 256 * 1024;
const WEIGHT_PER_LENGTH = 2;
/** To replay more would take longer than to begin anew from the document before. */
const CHANGES_TO_REPLAY = 1000;
const RECENT_CHANGES = 500;
const WEIGHT_OF_RECENT = 8 * MB;
/** To read them takes some 20 ms. */
const BYTES_READ_AT_ONCE = 512 * 1024;
/** About the same, compressed. */
const BYTES_PACKED_AT_ONCE = 64 * 1024;
const MOST_HASHES = 20_000;
const EARLIER_KEPT_MS = 5000;
/** Of changes that are replayed together. */
const BYTES_AT_ONCE = 2 * MB;
/** Reading them takes some 10 ms. */
const CHANGES_AT_ONCE = 500;
/** Drafts beyond this weight leave the memory; they come back when somebody needs them. */
const MOST_IN_MEMORY = getHeapStatistics().heap_size_limit / 5;
/** An older draft may hold more than would fit into the memory. It takes up to 60 bytes for each value. */
const MOST_VALUES = 10_000_000;
const MOST_OPENED = 1.5 * MOST_IN_DRAFT;

export type LoggedChange = Omit<Change, "ops"> & { readonly ops: readonly DocumentOperation[] };

export type Head = { readonly "change-id": number; readonly document: Document };

type Recent = { readonly change: LoggedChange; readonly weight: number };

type OpenDraft = {
  head: Head;
  /** The last changes in their order, without gaps, up to the head. */
  recent: Recent[];
  /** Of the changes since a document was stored. */
  length: number;
  /** Of the document when it was last weighed, and with the recent changes. */
  ofDocument: number;
  weight: number;
};

const weighAll = (recent: readonly Recent[]): number => recent.reduce((sum, { weight }) => sum + weight, 0);

function weighed(draft: Omit<OpenDraft, "ofDocument" | "weight">): OpenDraft {
  const ofDocument = weighDocument(draft.head.document);
  return { ...draft, ofDocument, weight: ofDocument + weighAll(draft.recent) };
}

/** Whether the document is to be stored again, going by its weight when it was last looked at. */
const isLongSince = ({ length, ofDocument }: OpenDraft): boolean =>
  length >= Math.max(LENGTH_BETWEEN_DOCUMENTS, ofDocument / WEIGHT_PER_LENGTH);

const asRecent = (change: LoggedChange): Recent => ({ change, weight: weigh(change.ops) });

/** The last of them that may stay in the memory. The newest is always asked for next. */
function latest(recent: Recent[]): Recent[] {
  let weight = 0;
  const before = recent.findLastIndex((each, at) => {
    weight += each.weight;
    return weight > WEIGHT_OF_RECENT || recent.length - at > RECENT_CHANGES;
  });
  return recent.slice(Math.min(before + 1, recent.length - 1));
}

async function textOf({ document }: StoredDocument): Promise<string> {
  const text = (await decompress(document)).toString("utf8");
  // Before this nobody else would get a turn between the caller's first two steps.
  await othersTurn();
  return text;
}

/** Counts what is kept on the disk for an account, and throws when that has no room for it. */
type Allowance = (draftId: string, accountId: string | null, bytes: number) => void;

type Options = { readonly mostInMemory: number; readonly allowance: Allowance };

type NewChange = {
  readonly ops: readonly DocumentOperation[];
  readonly account: string | null;
  readonly "envelope-id": string | null;
  /** The document with the operations applied. */
  readonly document: Document;
};

// Safe: only this module writes the column, with operations that have been checked.
const readOps = (change: Change): LoggedChange => ({
  ...change,
  ops: decode(change.ops) as readonly DocumentOperation[],
});

function* readInSteps(change: Change): Generator<undefined, LoggedChange> {
  yield;
  const ops = (yield* decodeInSteps(change.ops, MOST_VALUES)) as LoggedChange["ops"]; // safe: see above
  return { ...change, ops };
}

const forms = new WeakMap<Document, Buffer>();

/** What `create` takes as `stored`, and finds by itself. Others are answered while a long document is written. */
export async function storedForm(document: Document): Promise<Buffer> {
  const form = forms.get(document) ?? (await compress(await encodeInTurns(document)));
  forms.set(document, form);
  return form;
}

/** The same without waiting, for what works in steps itself. */
function* packInSteps(document: Document): Generator<undefined, void> {
  if (forms.has(document)) return;
  const parts: Buffer[] = [];
  let text = "";
  for (const piece of encodeInPieces(document)) {
    text += piece;
    if (text.length > BYTES_READ_AT_ONCE) {
      parts.push(gzipSync(text, { level: 1 }));
      text = "";
    }
    yield;
  }
  forms.set(document, Buffer.concat([...parts, gzipSync(text, { level: 1 })]));
}

const packed = new WeakMap<readonly DocumentOperation[], PackedOps>();

const sizeOf = ({ parts }: PackedOps): number => parts.reduce((sum, part) => sum + part.length, 0);

/** Writes the operations of a long edit in steps, as `append` then takes them, and tells how many bytes they take. */
export function* packedSize(ops: readonly DocumentOperation[]): Generator<undefined, number> {
  const form = packed.get(ops) ?? (yield* packOpsInSteps(encodeInPieces(ops)));
  packed.set(ops, form);
  return sizeOf(form);
}

/**
 * The documents of all drafts. Each is the result of its log: a stored document and the changes since. The
 * heads of the drafts in use stay in memory.
 */
export function openDocuments(
  store: Store,
  { mostInMemory = MOST_IN_MEMORY, allowance = () => {} }: Partial<Options> = {},
) {
  const open = new Map<string, OpenDraft>();
  const running = new Set<Promise<void>>();
  let weight = 0;

  function forget(draftId: string): void {
    weight -= open.get(draftId)?.weight ?? 0;
    open.delete(draftId);
  }

  function keep(draftId: string, draft: OpenDraft): OpenDraft {
    forget(draftId);
    // The map's order tells which draft was used last.
    open.set(draftId, draft);
    weight += draft.weight;
    for (const id of open.keys()) {
      if (weight <= mostInMemory || id === draftId) break;
      forget(id);
    }
    return draft;
  }

  /** Drafts that the running transaction has written in: after a rollback nothing of them may be trusted. */
  const written = new Set<string>();
  function willWrite(draftId: string): void {
    written.add(draftId);
    store.afterCommit(() => written.clear());
  }
  /** By draft and change, the latest last: windows that join again name the one where they stand. */
  const hashes = new Map<string, string>();
  function hashOf(draftId: string, { "change-id": changeId, document }: Head): string {
    const key = `${draftId} ${changeId}`;
    const hash = hashes.get(key) ?? documentHash(document);
    hashes.delete(key);
    hashes.set(key, hash);
    if (hashes.size > MOST_HASHES) hashes.delete(hashes.keys().next().value!);
    return hash;
  }
  store.onRollback(() => {
    hashes.clear();
    for (const draftId of written) forget(draftId);
  });

  /** The draft as it was after the change, from what was stored before, in steps. */
  function* rebuild(
    draftId: string,
    changeId: number,
    stored: StoredDocument,
    text: string,
  ): Generator<undefined, OpenDraft> {
    // Safe: only this module writes documents and changes.
    let document = (yield* decodeInSteps(text, MOST_VALUES)) as Document;
    let recent: Recent[] = [];
    let length = 0;
    for (let done = stored["change-id"]; done < changeId; ) {
      const changes: LoggedChange[] = [];
      for (const change of store.changes.firstBetween(draftId, done, changeId, BYTES_AT_ONCE)) {
        changes.push(yield* readInSteps(change));
        length += change.ops.length;
      }
      if (changes.length === 0) break;
      const ops = changes.flatMap((change) => change.ops);
      document = (yield* applyInSteps({ document }, ops)).document;
      yield* weighInSteps(document);
      if (weighDocument(document) > MOST_OPENED) throw new SyntaxError("The document is too long");
      recent = latest([...recent, ...changes.map(asRecent)]);
      done = changes.at(-1)!["change-id"];
      yield;
    }
    yield* weighInSteps(document);
    // Whoever opens the draft needs it.
    yield* hashInSteps(document);
    const head = { "change-id": changeId, document };
    return weighed({ head, recent, length });
  }

  function* draftAtInSteps(draftId: string, changeId: number): Generator<undefined, OpenDraft | undefined> {
    const stored = store.documents.nearest(draftId, changeId);
    if (!stored) return undefined;
    const text = gunzipSync(stored.document).toString("utf8");
    return yield* rebuild(draftId, changeId, stored, text);
  }

  const draftAt = (draftId: string, changeId: number): OpenDraft | undefined =>
    finishAtOnce(draftAtInSteps(draftId, changeId));

  /** Drafts that hold more than can be opened. To try again would cost as much each time. */
  const tooHeavy = new Set<string>();

  /** After an error in opening: false when it can't be told from a passing one. */
  function isTooHeavy(draftId: string, error: unknown): boolean {
    if (!(error instanceof SyntaxError)) return false;
    tooHeavy.add(draftId);
    log.error(`Draft ${draftId} can't be opened`, error);
    return true;
  }

  function draftOf(draftId: string): OpenDraft {
    const known = open.get(draftId);
    if (known) {
      open.delete(draftId);
      open.set(draftId, known);
      return known;
    }
    const last = store.changes.last(draftId);
    try {
      const rebuilt = last && !tooHeavy.has(draftId) ? draftAt(draftId, last["change-id"]) : undefined;
      if (rebuilt) return keep(draftId, rebuilt);
    } catch (error) {
      if (!isTooHeavy(draftId, error)) throw error;
    }
    if (tooHeavy.has(draftId)) throw refused("This draft holds more than can be opened here.");
    throw new Error(`Draft ${draftId} has no document`);
  }

  const longEdits = new Map<string, { readonly accountId: string; readonly end: Promise<void> }>();

  /** Who has the draft open writes on there, but the service takes that in only once this has been ended. */
  function letOthersWait(draftId: string, accountId: string): () => void {
    let leave = () => {};
    const end = new Promise<void>((resolve) => {
      leave = resolve;
    });
    const edit = { accountId, end };
    longEdits.set(draftId, edit);
    return () => {
      // Another one may have begun meanwhile.
      if (longEdits.get(draftId) === edit) longEdits.delete(draftId);
      leave();
    };
  }

  /** Each takes up to half of the memory. */
  const readers = fairTurns(2, 1);

  /** Whether the draft would have to be read before it is used, and that takes long. */
  const isAway = (draftId: string): boolean =>
    !open.has(draftId) && !tooHeavy.has(draftId) && store.documents.bytesToRead(draftId) > BYTES_READ_AT_ONCE;

  async function read(draftId: string): Promise<void> {
    const last = store.changes.last(draftId);
    const stored = last && store.documents.nearest(draftId, last["change-id"]);
    if (!stored || open.has(draftId) || tooHeavy.has(draftId)) return;
    try {
      const text = await textOf(stored);
      const draft = await finishInTurns(rebuild(draftId, last["change-id"], stored, text));
      // Somebody else may have needed it at once, and gone on.
      if (store.changes.last(draftId)?.["change-id"] === last["change-id"]) keep(draftId, draft);
    } catch (error) {
      if (!store.isClosed() && !isTooHeavy(draftId, error)) throw error;
    }
  }

  /** Reads a draft that is away while others are answered; to use it before holds everybody up. */
  async function load(draftId: string, accountId: string): Promise<void> {
    if (isAway(draftId)) await readers.run(accountId, () => read(draftId));
  }

  /** Long earlier states, for the requests that have waited for them. */
  const earlier = new Map<string, { readonly document: Document; readonly weight: number }>();
  const earlierKey = (draftId: string, changeId: number) => `${draftId} ${changeId}`;

  /** What a long earlier state is read from; nothing when it can be had at once. */
  function awayAt(draftId: string, changeId: number): StoredDocument | undefined {
    const isThere =
      earlier.has(earlierKey(draftId, changeId)) || open.get(draftId)?.head["change-id"] === changeId;
    const stored = isThere ? undefined : store.documents.nearest(draftId, changeId);
    if (!stored) return undefined;
    const isLong =
      stored.document.length >= BYTES_PACKED_AT_ONCE ||
      store.changes.lengthBetween(draftId, stored["change-id"], changeId) >= BYTES_READ_AT_ONCE;
    return isLong ? stored : undefined;
  }

  function keepEarlier(draftId: string, { head, ofDocument }: OpenDraft): void {
    const key = earlierKey(draftId, head["change-id"]);
    let room = mostInMemory / 2 - ofDocument;
    // The oldest go first: whoever has waited for the newest is about to use them.
    for (const [other, { weight: taken }] of [...earlier].reverse()) {
      room -= taken;
      if (room < 0) earlier.delete(other);
    }
    earlier.set(key, { document: head.document, weight: ofDocument });
    setTimeout(() => earlier.delete(key), EARLIER_KEPT_MS).unref();
  }

  async function readAt(draftId: string, changeId: number): Promise<void> {
    const stored = awayAt(draftId, changeId);
    if (!stored) return;
    const text = await textOf(stored);
    keepEarlier(draftId, await finishInTurns(rebuild(draftId, changeId, stored, text)));
  }

  /** The same for an earlier state, which `at` has for some seconds if it is long. */
  async function loadAt(draftId: string, changeId: number, accountId: string): Promise<void> {
    await load(draftId, accountId);
    if (awayAt(draftId, changeId)) await readers.run(accountId, () => readAt(draftId, changeId));
  }

  /** The document as it was after the change; nothing when the log doesn't know it. */
  function at(draftId: string, changeId: number): Document | undefined {
    const { head } = draftOf(draftId);
    if (changeId === head["change-id"]) return head.document;
    if (changeId > head["change-id"]) return undefined;
    return earlier.get(earlierKey(draftId, changeId))?.document ?? draftAt(draftId, changeId)?.head.document;
  }

  /** The log alone is enough until the document is stored. */
  function storeDocument(draftId: string, { "change-id": changeId, document }: Head): void {
    const task = storedForm(document)
      .then((stored) => {
        // The draft may have been removed meanwhile.
        if (store.isClosed() || !store.changes.last(draftId)) return;
        store.documents.put(draftId, changeId, stored);
      })
      .catch((error: unknown) => log.error("A document could not be stored", error))
      .finally(() => running.delete(task));
    running.add(task);
  }

  function since(draftId: string, baseId: number): readonly LoggedChange[] | undefined {
    const { head, recent } = draftOf(draftId);
    const last = head["change-id"];
    if (baseId === last) return [];
    if (baseId > last || !Number.isSafeInteger(baseId)) return undefined;
    if (recent.length >= last - baseId) return recent.slice(baseId - last).map(({ change }) => change);
    if (!store.documents.nearest(draftId, baseId)) return undefined;
    return store.changes.between(draftId, baseId, last).map(readOps);
  }

  return {
    /**
     * Starts a log. A branch copy goes on with the numbers of the draft that it was made from. `stored` is what the
     * document was read from, in the form in which it is kept. Of a long one wait for its `storedForm` before.
     */
    create(
      draftId: string,
      document: Document,
      account: string | null,
      { changeId = 1, stored }: { readonly changeId?: number; readonly stored?: Buffer | undefined } = {},
    ): void {
      const known = stored ?? forms.get(document);
      const packed = known ?? gzipSync(encode(document), { level: 1 });
      store.transaction(() => {
        willWrite(draftId);
        allowance(draftId, account, packed.length);
        store.documents.put(draftId, changeId, packed);
        if (known)
          keep(draftId, weighed({ head: { "change-id": changeId, document }, recent: [], length: 0 }));
        const start = { "change-id": changeId, "envelope-id": null, account, "inserted-at": new Date() };
        store.changes.append(draftId, { ...start, ops: encode([]) });
      });
    },

    /** Goes on with the changes of another draft after one, up to and with another. */
    copyChanges(
      draftId: string,
      sourceId: string,
      { after, last, account }: { readonly after: number; readonly last: number; readonly account: string },
    ): void {
      willWrite(draftId);
      // The memory may have it as it was before them.
      if (after < last) forget(draftId);
      for (let done = after; done < last; ) {
        const changes = store.changes.firstBetween(sourceId, done, last, BYTES_AT_ONCE);
        if (changes.length === 0) return;
        for (const change of changes) store.changes.append(draftId, { ...change, "envelope-id": null });
        allowance(
          draftId,
          account,
          changes.reduce((sum, { ops }) => sum + ops.length, 0),
        );
        done = changes.at(-1)!["change-id"];
      }
    },

    /** Removes a part of all that the draft has ever held, for good, and gives its texts; none once all has gone. */
    removeSome(draftId: string): readonly string[] {
      forget(draftId);
      const ops = store.changes.removeOldest(draftId, CHANGES_AT_ONCE);
      // After the changes: until the last of them has gone, a document may still be on its way to the disk.
      return ops.length > 0
        ? ops
        : store.documents.removeAll(draftId).map((first) => gunzipSync(first).toString("utf8"));
    },

    isAway,

    load,

    loadAt,

    /** What is being written in the draft in steps. Who writes there meanwhile makes it begin anew, all at once. */
    longEditIn: (draftId: string) => longEdits.get(draftId),

    letOthersWait,

    *writeLongEdit<Result>(
      draftId: string,
      accountId: string,
      steps: Generator<undefined, Result>,
    ): Generator<undefined, Result> {
      const end = letOthersWait(draftId, accountId);
      try {
        return yield* steps;
      } finally {
        end();
      }
    },

    head: (draftId: string): Head => draftOf(draftId).head,

    hashOfHead: (draftId: string): string => hashOf(draftId, draftOf(draftId).head),

    /** Of the document as it was after the change; nothing when the log doesn't know it. */
    *hashAt(draftId: string, changeId: number): Generator<undefined, string | undefined> {
      const known = hashes.get(`${draftId} ${changeId}`);
      if (known) return known;
      const { head } = draftOf(draftId);
      if (changeId > head["change-id"]) return undefined;
      const earlier = changeId < head["change-id"] ? yield* draftAtInSteps(draftId, changeId) : { head };
      return earlier && hashOf(draftId, earlier.head);
    },

    at,

    /** The same as `at`, while others are answered; nothing once the service has ended. */
    async atInTurns(draftId: string, changeId: number, accountId: string): Promise<Document | undefined> {
      await loadAt(draftId, changeId, accountId);
      return store.isClosed() ? undefined : at(draftId, changeId);
    },

    /** The same for many changes, by their ids, in steps: each document goes on from the one before, if that is near. */
    *atAll(
      draftId: string,
      changeIds: Iterable<number>,
    ): Generator<undefined, ReadonlyMap<number, Document>> {
      const { head } = draftOf(draftId);
      const found = new Map([[head["change-id"], head.document]]);
      let before: Head | undefined;
      for (const id of [...changeIds].filter((each) => each < head["change-id"]).sort((a, b) => a - b)) {
        let document: Document | undefined;
        if (before && id - before["change-id"] <= CHANGES_TO_REPLAY) {
          const changes = store.changes.between(draftId, before["change-id"], id).map(readOps);
          const ops = changes.flatMap((change) => change.ops);
          document = (yield* applyInSteps({ document: before.document }, ops)).document;
        } else document = (yield* draftAtInSteps(draftId, id))?.head.document;
        if (!document) continue;
        found.set(id, document);
        before = { "change-id": id, document };
      }
      return found;
    },

    /** Reads and packs the draft as it was then, in steps, so that the next seconds a copy of it is quickly made. */
    *prepareCopy(draftId: string, changeId: number): Generator<undefined, void> {
      const away = awayAt(draftId, changeId) && (yield* draftAtInSteps(draftId, changeId));
      const document = away?.head.document ?? at(draftId, changeId);
      if (document) yield* packInSteps(document);
      if (away) keepEarlier(draftId, away);
    },

    /** The changes after that one; nothing when the log doesn't know it. */
    since,

    /** About how long they are that would have to be read for it. */
    lengthSince(draftId: string, baseId: number): number {
      const { head, recent } = draftOf(draftId);
      const last = head["change-id"];
      return recent.length >= last - baseId ? 0 : store.changes.lengthBetween(draftId, baseId, last);
    },

    /** The same changes, read in steps. */
    *sinceInSteps(
      draftId: string,
      baseId: number,
    ): Generator<undefined, readonly LoggedChange[] | undefined> {
      const read: LoggedChange[] = [];
      for (let done = baseId; ; ) {
        const { head, recent } = draftOf(draftId);
        const last = head["change-id"];
        const isShort =
          recent.length >= last - done || store.changes.lengthBetween(draftId, done, last) < BYTES_AT_ONCE;
        if (isShort || !store.documents.nearest(draftId, baseId)) {
          const rest = since(draftId, done);
          return rest && [...read, ...rest];
        }
        for (const change of store.changes.firstBetween(draftId, done, last, BYTES_AT_ONCE)) {
          read.push(yield* readInSteps(change));
          done = change["change-id"];
        }
      }
    },

    /** The changes after one, up to and with another. */
    between: (draftId: string, after: number, last: number): readonly LoggedChange[] =>
      store.changes.between(draftId, after, last).map(readOps),

    /** The same for a span of any length: others get their turn in between. `id` stands somewhere in each change. */
    async *inTurns(draftId: string, after: number, last: number, id = ""): AsyncGenerator<LoggedChange> {
      for (let start = after; start < last && !store.isClosed(); start += CHANGES_AT_ONCE) {
        const end = Math.min(last, start + CHANGES_AT_ONCE);
        for await (const change of inTurns(store.changes.mentioning(draftId, id, start, end)))
          yield await finishInTurns(readInSteps(change));
        await othersTurn();
      }
    },

    /** The change that brought the envelope, when it has come before. */
    changeOfEnvelope: (draftId: string, envelopeId: string): number | undefined =>
      store.changes.idOfEnvelope(draftId, envelopeId),

    /** Adds a change after the head. When this returns outside of a transaction, the change is on disk. */
    append(draftId: string, change: NewChange): LoggedChange {
      const draft = draftOf(draftId);
      const { ops, account, "envelope-id": envelopeId, document } = change;
      const logged: LoggedChange = {
        "change-id": draft.head["change-id"] + 1,
        "envelope-id": envelopeId,
        account,
        "inserted-at": new Date(),
        ops,
      };
      const written = packed.get(ops) ?? encode(ops);
      willWrite(draftId);
      allowance(draftId, account, typeof written === "string" ? written.length : sizeOf(written));
      store.changes.append(draftId, { ...logged, ops: written });
      const recent = asRecent(logged);
      draft.head = { "change-id": logged["change-id"], document };
      draft.recent.push(recent);
      weight -= draft.weight;
      draft.weight += recent.weight;
      draft.length += written.length;
      const hasManyRecent =
        draft.recent.length > 2 * RECENT_CHANGES || weighAll(draft.recent) > 2 * WEIGHT_OF_RECENT;
      if (hasManyRecent) draft.recent = latest(draft.recent);
      if (hasManyRecent || isLongSince(draft)) Object.assign(draft, weighed(draft));
      weight += draft.weight;
      if (isLongSince(draft)) {
        draft.length = 0;
        const { head } = draft;
        // The writer's answer goes out first.
        store.afterCommit(() => void setImmediate(storeDocument, draftId, head));
      }
      return logged;
    },

    /** Waits for documents that are on their way to the disk. */
    settled: async (): Promise<void> => void (await Promise.all(running)),
  };
}

export type Documents = ReturnType<typeof openDocuments>;
