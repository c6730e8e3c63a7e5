// What is asked of the browser's database, and how its transactions do it.
import {
  type Dict,
  decode,
  dict,
  encode,
  entries,
  getIn,
  type Path,
  print,
  read,
  setOf,
  type ValueSet,
} from "@model/data";
import type { DocumentOperation } from "@model/operations/types";
import type { Topic } from "../routes/topics";
import type { WorkOwner } from "../state/account";

type OperationList = readonly DocumentOperation[];
type StoreName = "wip" | "ops-buffers" | "state-cache";

/**
 * Work is kept through the end of a login, so a browser may hold that of several accounts. Each record names its
 * own, and commands that name an account see nothing of the others'.
 */
type OfAccount = WorkOwner;

/** The record of a draft's work that the service has not acknowledged. Other entries are kept as they are. */
export type WorkInProgress = OfAccount & {
  readonly topic?: Topic;
  readonly outbox?: { readonly buffer?: readonly OperationList[] | null; readonly [key: string]: unknown };
  /** Lists that were written after the record, already at the end of the outbox's buffer. */
  readonly "buffered-ops"?: readonly OperationList[];
  readonly [key: string]: unknown;
};

/** Stored work that can't be decoded. It was put aside under `work-id` and stays there until that is cleaned. */
export type UnreadableWork = {
  readonly topic: Topic;
  readonly "unreadable?": true;
  readonly "work-id": string;
  readonly raw: string;
  readonly "ops-count": number;
};

/**
 * Work that stands beside a draft's own record: that of a window that had to leave with unsent edits, or one that
 * couldn't be read when its draft opened, and which a new record was about to replace. Opening the draft sends such
 * records one after the other and cleans each by its `work-id`.
 */
export type LeftWork = WorkInProgress & {
  readonly "work-id": string;
  /** Another window has sent some of it already, nobody knows how much. It becomes a copy of the draft. */
  readonly "copy?"?: boolean;
  /** Holds all of the draft's own record, as that was at the time, and more. */
  readonly "replaces-record?"?: boolean;
  /** An older record is another window's, in whose place the first one of this window never came. */
  readonly "record-since"?: Date;
};

type Commands = {
  ":db/init-wip": (record: WorkInProgress) => null;
  /** A window's first record: one that is there already is another window's, and becomes left work. */
  ":db/first-wip": (record: WorkInProgress) => null;
  /** Stores the record beside the draft's own one. */
  ":db/leave-wip": (record: LeftWork) => null;
  /** Removes the record that the work replaces. A full disk does that, too, when it can't take the work. */
  ":db/drop-replaced": (work: LeftWork) => null;
  /** Makes left work of the draft's own record. */
  ":db/leave-record": (what: { readonly topic: Topic }) => null;
  /** All that have a record or left work, whosever it is. */
  ":db/work-topics": (what?: object) => readonly Topic[];
  /** Those of the topics that have a record, or left work that can still be sent. */
  ":db/find-work": (what: OfAccount & { readonly topics: readonly Topic[] }) => readonly Topic[];
  /** Does nothing, after everything that was asked for before. */
  ":db/flush": (what?: object) => null;
  ":db/add-wip": (row: { readonly topic: Topic; readonly ops: OperationList }) => number;
  /** Without operations the row goes away: edits that cancel each other leave nothing to recover. */
  ":db/update-wip": (row: {
    readonly topic: Topic;
    readonly ops: OperationList | null;
    readonly "update-id": number;
  }) => number | null;
  ":db/clean-wip": (what: {
    readonly topic: Topic;
    readonly "work-id"?: string;
    /** An older record is another window's, and becomes left work. */
    readonly "record-since"?: Date | undefined;
  }) => null;
  ":db/reset-wip": (what: { readonly topic: Topic }) => null;
  ":db/list": (what: OfAccount & { readonly store: StoreName }) => readonly unknown[];
  ":db/read-wip": (what: OfAccount & { readonly topic: Topic }) => WorkInProgress | UnreadableWork | null;
  ":db/read-left-wips": (what: OfAccount & { readonly topic: Topic }) => readonly LeftWork[];
  ":db/read-all-wips": (what?: OfAccount) => {
    readonly wips?: readonly string[];
    readonly buffers?: readonly Row[];
  };
  ":db/set-cache": (what: { readonly content: Dict<Path, unknown> }) => null;
  ":db/read-cache": (what: { readonly path: Path }) => unknown;
  ":db/hydrate-cache": (what?: object) => Dict<Path, unknown>;
  ":db/clear": (what?: OfAccount & { readonly "cache-only?"?: boolean }) => null;
  ":db/re-open": (what?: { readonly attempt?: number }) => null;
  ":db/drop-handle": (what?: object) => null;
};

export type DatabaseCommandKind = keyof Commands;
export type DatabaseCommand = {
  [Kind in DatabaseCommandKind]: readonly [kind: Kind, ...payload: Parameters<Commands[Kind]>];
}[DatabaseCommandKind];
export type DatabaseResult<Kind extends DatabaseCommandKind> = ReturnType<Commands[Kind]>;

type Row = { readonly id: number; readonly topic: string; readonly ops: string };

/** How many answers each transaction still waits for. */
const awaited = new Map<IDBTransaction, number>();

/**
 * What a request reads, for when its transaction is done. `then` may ask the same transaction for more. A long text
 * that its transaction doesn't wait for comes too late. Writes don't wait: a closing page takes its answers along.
 */
function answer<T>(request: IDBRequest<T>, then?: (answer: T) => void): () => T {
  const transaction = request.transaction!;
  awaited.set(transaction, (awaited.get(transaction) ?? 0) + 1);
  request.onsuccess = () => {
    then?.(request.result);
    awaited.set(transaction, awaited.get(transaction)! - 1);
    commitWhenDone(transaction);
  };
  return () => request.result;
}

/**
 * WebKit keeps a page that was left frozen for "Back". A transaction that waits there for its page to end it would
 * hold up every later page.
 */
function commitWhenDone(transaction: IDBTransaction): void {
  if (awaited.get(transaction)) return;
  awaited.delete(transaction);
  transaction.commit();
}

/** So what only reads ends there, and begins anew when the page comes back. */
if (typeof window === "object")
  window.addEventListener("pagehide", ({ persisted }) => {
    if (!persisted) return;
    for (const transaction of awaited.keys()) if (transaction.mode === "readonly") transaction.abort();
  });

/**
 * Issues the requests of one transaction and takes the result when it is on disk. Throws when the transaction
 * can't even start.
 */
function inTransaction<T>(
  database: IDBDatabase,
  stores: readonly StoreName[],
  mode: IDBTransactionMode,
  work: (store: (name: StoreName) => IDBObjectStore) => () => T,
): Promise<T> {
  const transaction = database.transaction(stores, mode);
  const result = work((name) => transaction.objectStore(name));
  commitWhenDone(transaction);
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => {
      try {
        resolve(result());
      } catch (error) {
        reject(error);
      }
    };
    // The abort that follows is the answer; past this point an error counts as one that nobody handles.
    transaction.onerror = (event) => event.stopPropagation();
    transaction.onabort = () => {
      awaited.delete(transaction);
      const isLeft = mode === "readonly" && !transaction.error;
      if (isLeft) resolve(Promise.resolve().then(() => inTransaction(database, stores, mode, work)));
      else reject(transaction.error ?? new Error("db--aborted"));
    };
  });
}

const nothing = () => null;

export const isForeignWork = (work: unknown, asker: OfAccount | undefined): boolean => {
  const [owner, email] = [getIn(work, [":account-id"]), getIn(work, [":account-email"])];
  const isSamePerson = email ? email === asker?.["account-email"] : false;
  return owner !== undefined && owner !== asker?.["account-id"] && !isSamePerson;
};

const writtenAt = (record: unknown): number => Number(getIn(record, [":persisted-at"]));

export function replacesRecord(work: LeftWork, record: unknown): boolean {
  const time = writtenAt(record);
  const isOlder = time < Number(work["record-since"]);
  return Boolean(work["replaces-record?"]) && !isOlder && !(time > Number(work["persisted-at"]));
}

/** Beside a draft's own record, which stands under its printed topic. */
const leftKey = (topic: Topic, workId: string): string => print([topic, workId]);

/** Safe: only this module writes the keys. */
function topicOfKey(key: IDBValidKey): Topic {
  const parts = read(String(key)) as readonly unknown[];
  return (Array.isArray(parts[0]) ? parts[0] : parts) as unknown as Topic;
}

const operationsOf = (rows: readonly Row[]): OperationList[] =>
  rows
    .map((row) => decode(row.ops) as OperationList | null)
    .filter((ops) => ops !== null && ops.length > 0) as OperationList[];

function withRows(text: string | undefined, rows: readonly Row[]): WorkInProgress | null {
  const lists = operationsOf(rows);
  if (text === undefined && lists.length === 0) return null;
  const record = (text === undefined ? {} : decode(text)) as WorkInProgress;
  const buffer = [...(record.outbox?.buffer ?? []), ...lists];
  return { ...record, outbox: { ...record.outbox, buffer }, "buffered-ops": lists };
}

type Context = {
  readonly database: IDBDatabase;
  readonly newId: () => string;
  /** Printed topics whose record couldn't be read when the draft opened; nothing may replace it unseen. */
  readonly unread: Set<string>;
};

/** The draft's record with the rows written after it; `undefined` where there is none. */
type Stored = { text: string | undefined; rows: readonly Row[] };

function readStored(
  store: (name: StoreName) => IDBObjectStore,
  key: string,
  then?: (stored: Stored) => void,
): Stored {
  const stored: Stored = { text: undefined, rows: [] };
  answer(store("wip").get(key), (text) => {
    stored.text = text;
  });
  answer(store("ops-buffers").index("topic").getAll(key), (rows) => {
    stored.rows = rows;
    then?.(stored);
  });
  return stored;
}

/** Work that a record would replace unread is put beside it, as text when it can't be decoded. */
function putAside(wips: IDBObjectStore, topic: Topic, workId: string, { text, rows }: Stored): void {
  let aside: string;
  try {
    const record = withRows(text, rows);
    if (!record) return;
    aside = encode({ topic, ...record, "work-id": workId });
  } catch {
    aside = encode(unreadable(topic, workId, { text, rows }));
  }
  wips.put(aside, leftKey(topic, workId));
}

const unreadable = (topic: Topic, workId: string, { text, rows }: Stored): UnreadableWork => ({
  topic,
  "unreadable?": true,
  "work-id": workId,
  raw: JSON.stringify({ wip: text, ops: rows.map((row) => row.ops) }),
  "ops-count": rows.length,
});

/** Replaces the draft's record and its rows by an encoded record, or by nothing. */
function writeWork(
  context: Context,
  topic: Topic | undefined,
  record?: string,
  isFirst = false,
  since?: Date,
) {
  if (!topic) return Promise.resolve(null);
  const key = print(topic);
  const isUnread = isFirst || context.unread.has(key);
  return inTransaction(context.database, ["wip", "ops-buffers"], "readwrite", (store) => {
    if (isUnread || since)
      readStored(store, key, (stored) => {
        if (isUnread || writtenAt(decodedOrNull(stored.text)) < Number(since))
          putAside(store("wip"), topic, context.newId(), stored);
      });
    const buffers = store("ops-buffers");
    answer(buffers.index("topic").getAllKeys(key), (ids) => {
      for (const id of ids) buffers.delete(id);
      if (record) store("wip").put(record, key);
      else store("wip").delete(key);
    });
    return () => {
      context.unread.delete(key);
      return null;
    };
  });
}

function dropReplaced(store: (name: StoreName) => IDBObjectStore, work: LeftWork): void {
  if (!work["replaces-record?"]) return;
  const key = print(work.topic);
  readStored(store, key, ({ text, rows }) => {
    if (!replacesRecord(work, decodedOrNull(text))) return;
    store("wip").delete(key);
    for (const row of rows) store("ops-buffers").delete(row.id);
  });
}

type Wanted = OfAccount & { readonly topic: Topic };

async function readWork(context: Context, wanted: Wanted): Promise<WorkInProgress | UnreadableWork | null> {
  const { topic } = wanted;
  const key = print(topic);
  const { database } = context;
  context.unread.add(key);
  const stored = await inTransaction(database, ["wip", "ops-buffers"], "readonly", (store) => {
    const found = readStored(store, key);
    return () => found;
  });
  context.unread.delete(key);
  try {
    const work = withRows(stored.text, stored.rows);
    // Its writer gets it as left work.
    return isForeignWork(work, wanted) ? writeWork(context, topic, undefined, true) : work;
  } catch {
    const work = unreadable(topic, context.newId(), stored);
    await inTransaction(database, ["wip", "ops-buffers"], "readwrite", (store) => {
      store("wip").put(encode(work), leftKey(topic, work["work-id"]));
      store("wip").delete(key);
      for (const row of stored.rows) store("ops-buffers").delete(row.id);
      return nothing;
    });
    return work;
  }
}

function readLeft(database: IDBDatabase, wanted: Wanted): Promise<readonly LeftWork[]> {
  const start = `[${print(wanted.topic)} `;
  return inTransaction(database, ["wip"], "readonly", (store) => {
    const texts = answer<string[]>(store("wip").getAll(IDBKeyRange.bound(start, `${start}\uffff`)));
    return () => {
      const records: LeftWork[] = [];
      for (const text of texts()) {
        try {
          const record = decode(text) as LeftWork;
          if (record["work-id"] && !isForeignWork(record, wanted)) records.push(record);
        } catch {
          // Put aside because it can't be read; the service gets it as text.
        }
      }
      const time = (record: LeftWork) => Number(record["persisted-at"] ?? 0);
      return records.sort((a, b) => time(a) - time(b));
    };
  });
}

const topicsWithWork = (database: IDBDatabase): Promise<ValueSet<Topic>> =>
  inTransaction(database, ["wip"], "readonly", (store) => {
    const keys = answer(store("wip").getAllKeys());
    return () => setOf(keys().map(topicOfKey));
  });

async function findWork(
  database: IDBDatabase,
  topics: readonly Topic[],
  asker: OfAccount,
): Promise<readonly Topic[]> {
  const known = await topicsWithWork(database);
  const found: Topic[] = [];
  for (const topic of topics.filter((each) => known.has(each))) {
    const hasRecord = await inTransaction(database, ["wip"], "readonly", (store) => {
      const text = answer(store("wip").get(print(topic)));
      return () => text() !== undefined && !isForeignWork(decodedOrNull(text()), asker);
    });
    if (hasRecord || (await readLeft(database, { ...asker, topic })).some((work) => !work["unreadable?"]))
      found.push(topic);
  }
  return found;
}

const decodedOrNull = (text: unknown): unknown => {
  try {
    return typeof text === "string" ? decode(text) : null;
  } catch {
    return null; // a cache may lose an entry
  }
};

type OwnWork = { wips: readonly (readonly [key: IDBValidKey, text: string])[]; rows: readonly Row[] };

/** All records and rows but those of other accounts. */
function readOwnWork(
  store: (name: StoreName) => IDBObjectStore,
  asker: OfAccount | undefined,
  then?: (own: OwnWork) => void,
): OwnWork {
  const own: OwnWork = { wips: [], rows: [] };
  const keys = answer(store("wip").getAllKeys());
  const texts = answer<string[]>(store("wip").getAll());
  answer<Row[]>(store("ops-buffers").getAll(), (rows) => {
    const all = keys().map((key, k) => [key, texts()[k]!] as const);
    const foreign = new Set(
      all.filter(([, text]) => isForeignWork(decodedOrNull(text), asker)).map(([key]) => key),
    );
    own.wips = all.filter(([key]) => !foreign.has(key));
    own.rows = rows.filter(({ topic }) => !foreign.has(topic));
    then?.(own);
  });
  return own;
}

/** Starts a command. Throws when it can't be started, which no repetition helps. */
export function startCommand(
  context: Context,
  [kind, payload]: DatabaseCommand,
  record?: string,
): Promise<unknown> {
  const { database } = context;
  switch (kind) {
    case ":db/init-wip":
      return writeWork(context, payload.topic, record);
    case ":db/leave-wip":
      return inTransaction(database, ["wip", "ops-buffers"], "readwrite", (store) => {
        // Safe: work of no draft is never left.
        store("wip").put(encode(payload), leftKey(payload.topic!, payload["work-id"]));
        dropReplaced(store, payload);
        return nothing;
      });
    case ":db/drop-replaced":
      return inTransaction(database, ["wip", "ops-buffers"], "readwrite", (store) => {
        dropReplaced(store, payload);
        return nothing;
      });
    case ":db/first-wip":
      return writeWork(context, payload.topic, record, true);
    case ":db/leave-record":
      return writeWork(context, payload.topic, undefined, true);
    case ":db/work-topics":
      return topicsWithWork(database).then((topics) => [...topics]);
    case ":db/find-work":
      return findWork(database, payload.topics, payload);
    case ":db/flush":
      return Promise.resolve(null);
    case ":db/clean-wip": {
      const workId = payload["work-id"];
      if (workId === undefined)
        return writeWork(context, payload.topic, undefined, false, payload["record-since"]);
      return inTransaction(database, ["wip"], "readwrite", (store) => {
        store("wip").delete(leftKey(payload.topic, workId));
        return nothing;
      });
    }
    case ":db/reset-wip":
      return writeWork(context, payload.topic);
    case ":db/add-wip":
      return inTransaction(database, ["ops-buffers"], "readwrite", (store) => {
        const request = store("ops-buffers").add({ topic: print(payload.topic), ops: encode(payload.ops) });
        return () => request.result;
      });
    case ":db/update-wip":
      return inTransaction(database, ["ops-buffers"], "readwrite", (store) => {
        const id = payload["update-id"];
        if (!payload.ops || payload.ops.length === 0) {
          store("ops-buffers").delete(id);
          return nothing;
        }
        const request = store("ops-buffers").put({
          id,
          topic: print(payload.topic),
          ops: encode(payload.ops),
        });
        return () => request.result;
      });
    case ":db/list":
      return inTransaction(database, [payload.store], "readonly", (store) => {
        const all = answer(store(payload.store).getAll());
        const isOwn = (text: unknown) => !isForeignWork(decodedOrNull(text), payload);
        return () => (payload.store === "wip" ? all().filter(isOwn) : all());
      });
    case ":db/read-wip":
      return readWork(context, payload);
    case ":db/read-left-wips":
      return readLeft(database, payload);
    case ":db/read-all-wips":
      return inTransaction(database, ["wip", "ops-buffers"], "readonly", (store) => {
        const own = readOwnWork(store, payload);
        return () => {
          const unsent = own.wips
            .map(([, text]) => text)
            .filter((text) => !getIn(decodedOrNull(text), [":uploaded?"]));
          return unsent.length > 0 ? { wips: unsent, buffers: own.rows } : {};
        };
      });
    case ":db/set-cache":
      return inTransaction(database, ["state-cache"], "readwrite", (store) => {
        const cache = store("state-cache");
        for (const [path, value] of entries(payload.content)) {
          if (value === null) cache.delete(print(path));
          else cache.put(encode(value), print(path));
        }
        return nothing;
      });
    case ":db/read-cache":
      return inTransaction(database, ["state-cache"], "readonly", (store) => {
        const text = answer(store("state-cache").get(print(payload.path)));
        return () => decodedOrNull(text());
      });
    case ":db/hydrate-cache":
      return inTransaction(database, ["state-cache"], "readonly", (store) => {
        const paths = answer(store("state-cache").getAllKeys());
        const values = answer(store("state-cache").getAll());
        return () =>
          dict(paths().map((path, index) => [read(String(path)) as Path, decodedOrNull(values()[index])]));
      });
    case ":db/clear":
      return inTransaction(database, ["state-cache", "wip", "ops-buffers"], "readwrite", (store) => {
        store("state-cache").clear();
        if (payload?.["cache-only?"]) return nothing;
        readOwnWork(store, payload, ({ wips, rows }) => {
          for (const [key] of wips) store("wip").delete(key);
          for (const { id } of rows) store("ops-buffers").delete(id);
        });
        return nothing;
      });
    default:
      throw new Error(`No matching clause: ${String(kind)}`);
  }
}
