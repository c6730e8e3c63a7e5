import { setImmediate as othersTurn } from "node:timers/promises";
import { promisify } from "node:util";
import { gunzipSync, gzip, gzipSync } from "node:zlib";
import { decode, encode, size } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { applyDocumentOperations } from "@model/operations/document-operations";
import type { DocumentOperation } from "@model/operations/types";
import { encodeInTurns, inTurns } from "@service/in-turns";
import { log } from "@service/log";
import type { Change } from "@service/storage/change-log";
import type { Store } from "@service/storage/store";

const compress = promisify(gzip);

/** So many changes are replayed at most when a draft is opened. */
const CHANGES_BETWEEN_DOCUMENTS = 1000;
const RECENT_CHANGES = 500;
/** Reading them takes some 10 ms. */
const CHANGES_AT_ONCE = 500;
/**
 * Drafts beyond this many paragraphs and recent changes, each of which takes some 700 bytes, leave the memory; they
 * come back when somebody needs them.
 */
const MOST_IN_MEMORY = 500_000;

export type LoggedChange = Omit<Change, "ops"> & { readonly ops: readonly DocumentOperation[] };

export type Head = { readonly "change-id": number; readonly document: Document };

type OpenDraft = {
  head: Head;
  /** The last changes in their order, without gaps, up to the head. */
  recent: LoggedChange[];
  storedAt: number;
};

const weightOf = ({ head, recent }: OpenDraft): number => size(head.document.paragraphs) + recent.length;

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

const packed = (document: Document): Buffer => Buffer.from(encode(document));

/** What `create` takes as `stored`. Others are answered while a long document is written. */
export const storedForm = async (document: Document): Promise<Buffer> =>
  compress(await encodeInTurns(document));

const unpacked = (stored: Buffer): Document => decode(gunzipSync(stored).toString("utf8")) as Document;

const applyAll = (document: Document, changes: readonly LoggedChange[]): Document =>
  changes.reduce((state, { ops }) => applyDocumentOperations(state, ops), { document }).document;

/**
 * The documents of all drafts. Each is the result of its log: a stored document and the changes since. The
 * heads of the drafts in use stay in memory.
 */
export function openDocuments(store: Store, mostInMemory = MOST_IN_MEMORY) {
  const open = new Map<string, OpenDraft>();
  const running = new Set<Promise<void>>();
  let weight = 0;
  store.onRollback(() => {
    open.clear();
    weight = 0;
  });

  function rebuild(
    draftId: string,
    changeId: number,
  ): { document: Document; changes: LoggedChange[]; from: number } | undefined {
    const stored = store.documents.nearest(draftId, changeId);
    if (!stored) return undefined;
    const changes = store.changes.between(draftId, stored["change-id"], changeId).map(readOps);
    return { document: applyAll(unpacked(stored.document), changes), changes, from: stored["change-id"] };
  }

  function keep(draftId: string, draft: OpenDraft): OpenDraft {
    open.set(draftId, draft);
    weight += weightOf(draft);
    for (const [id, other] of open) {
      if (weight <= mostInMemory || id === draftId) break;
      open.delete(id);
      weight -= weightOf(other);
    }
    return draft;
  }

  function draftOf(draftId: string): OpenDraft {
    const known = open.get(draftId);
    if (known) {
      // The map's order tells which draft was used last.
      open.delete(draftId);
      open.set(draftId, known);
      return known;
    }
    const last = store.changes.last(draftId);
    const rebuilt = last && rebuild(draftId, last["change-id"]);
    if (!last || !rebuilt) throw new Error(`Draft ${draftId} has no document`);
    return keep(draftId, {
      head: { "change-id": last["change-id"], document: rebuilt.document },
      recent: rebuilt.changes.slice(-RECENT_CHANGES),
      storedAt: rebuilt.from,
    });
  }

  /** Compressing is done beside the main thread; until the document is stored, the log alone is enough. */
  function storeDocument(draftId: string, { "change-id": changeId, document }: Head): void {
    const task = compress(packed(document))
      .then((stored) => {
        // The draft may have been removed meanwhile.
        if (store.changes.last(draftId)) store.documents.put(draftId, changeId, stored);
      })
      .catch((error: unknown) => log.error("A document could not be stored", error))
      .finally(() => running.delete(task));
    running.add(task);
  }

  return {
    /**
     * Starts a log. A branch copy goes on with the numbers of the draft that it was made from. `stored` is what the
     * document was read from, in the form in which it is kept.
     */
    create(
      draftId: string,
      document: Document,
      account: string | null,
      { changeId = 1, stored }: { readonly changeId?: number; readonly stored?: Buffer | undefined } = {},
    ): void {
      store.transaction(() => {
        store.documents.put(draftId, changeId, stored ?? gzipSync(packed(document), { level: 1 }));
        if (stored)
          keep(draftId, { head: { "change-id": changeId, document }, recent: [], storedAt: changeId });
        const start = { "change-id": changeId, "envelope-id": null, account, "inserted-at": new Date() };
        store.changes.append(draftId, { ...start, ops: encode([]) });
      });
    },

    /** Removes a part of all that the draft has ever held, for good, and gives its texts; none once all has gone. */
    removeSome(draftId: string): readonly string[] {
      const draft = open.get(draftId);
      if (draft) weight -= weightOf(draft);
      open.delete(draftId);
      const ops = store.changes.removeOldest(draftId, CHANGES_AT_ONCE);
      // After the changes: until the last of them has gone, a document may still be on its way to the disk.
      return ops.length > 0
        ? ops
        : store.documents.removeAll(draftId).map((first) => gunzipSync(first).toString("utf8"));
    },

    head: (draftId: string): Head => draftOf(draftId).head,

    /** The document as it was after the change; nothing when the log doesn't know it. */
    at(draftId: string, changeId: number): Document | undefined {
      const { head } = draftOf(draftId);
      if (changeId === head["change-id"]) return head.document;
      return changeId > head["change-id"] ? undefined : rebuild(draftId, changeId)?.document;
    },

    /** The same for many changes, by their ids: each document goes on from the one before, where that is near. */
    atAll(draftId: string, changeIds: Iterable<number>): ReadonlyMap<number, Document> {
      const found = new Map<number, Document>();
      const last = draftOf(draftId).head["change-id"];
      let before: Head | undefined;
      for (const id of [...changeIds].filter((each) => each <= last).sort((a, b) => a - b)) {
        const isNear = before && id - before["change-id"] <= CHANGES_BETWEEN_DOCUMENTS;
        const document = isNear
          ? applyAll(before!.document, store.changes.between(draftId, before!["change-id"], id).map(readOps))
          : rebuild(draftId, id)?.document;
        if (!document) continue;
        found.set(id, document);
        before = { "change-id": id, document };
      }
      return found;
    },

    /** The changes after that one; nothing when the log doesn't know it. */
    since(draftId: string, baseId: number): readonly LoggedChange[] | undefined {
      const { head, recent } = draftOf(draftId);
      const last = head["change-id"];
      if (baseId === last) return [];
      if (baseId > last || !Number.isSafeInteger(baseId)) return undefined;
      if (recent.length >= last - baseId) return recent.slice(baseId - last);
      if (!store.documents.nearest(draftId, baseId)) return undefined;
      return store.changes.between(draftId, baseId, last).map(readOps);
    },

    /** The changes after one, up to and with another. */
    between: (draftId: string, after: number, last: number): readonly LoggedChange[] =>
      store.changes.between(draftId, after, last).map(readOps),

    /** The same for a span of any length: others get their turn in between. `id` stands somewhere in each change. */
    async *inTurns(draftId: string, after: number, last: number, id = ""): AsyncGenerator<LoggedChange> {
      for (let start = after; start < last && !store.isClosed(); start += CHANGES_AT_ONCE) {
        const end = Math.min(last, start + CHANGES_AT_ONCE);
        yield* inTurns(store.changes.mentioning(draftId, id, start, end).map(readOps));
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
      store.changes.append(draftId, { ...logged, ops: encode(ops) });
      weight -= weightOf(draft);
      draft.head = { "change-id": logged["change-id"], document };
      draft.recent.push(logged);
      if (draft.recent.length > 2 * RECENT_CHANGES) draft.recent = draft.recent.slice(-RECENT_CHANGES);
      weight += weightOf(draft);
      if (logged["change-id"] - draft.storedAt >= CHANGES_BETWEEN_DOCUMENTS) {
        draft.storedAt = logged["change-id"];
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
