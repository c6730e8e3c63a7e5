import { accessSync, constants, mkdirSync } from "node:fs";
import { join } from "node:path";
import { decode, encode, equal, InvariantError, type Keyword, lookup } from "@model/data";
import { log } from "@service/log";
import Database from "libsql";
import { CHANGES_SCHEMA, openChangeLog } from "./change-log";
import { storageTrouble } from "./trouble";

/**
 * Every kind of record that the service keeps, by its id. The folder that owns a kind declares it and
 * registers the fields to find it by:
 *
 *     declare module "../store" {
 *       interface Records { ":folders": Folder }
 *     }
 *     recordKind(":folders", ["project-id"]);
 */
// biome-ignore lint/suspicious/noEmptyInterface: the features fill it
export interface Records {}

export type RecordKind = keyof Records;

const indexedFields = new Map<Keyword, readonly string[]>();
const accessFields = new Map<Keyword, readonly string[]>();

/**
 * Registers a kind of record with the fields that `find` can look for; they hold texts. Those in `access` say who may
 * see or write what: they change by `changingAccess` alone.
 */
export function recordKind<Kind extends RecordKind>(
  kind: Kind,
  fields: readonly Extract<keyof Records[Kind], string>[] = [],
  access: readonly Extract<keyof Records[Kind], string>[] = [],
): void {
  indexedFields.set(kind as Keyword, fields);
  accessFields.set(kind as Keyword, access);
}

/** Hears of a record before it is written; what is missing is new, or is being removed. */
type AccessListener = (kind: RecordKind, before: unknown, after: unknown) => void;

export type StoredDocument = { readonly "change-id": number; readonly document: Buffer };

/** A folder that this build must leave alone, with a sentence for whoever starts it. */
export class DataFolderError extends Error {}

/**
 * Goes up by one with each thing that older builds can't read, such as a new kind of operation in the logs. They then
 * refuse the folder, instead of failing draft by draft.
 */
const FORMAT = 1;

const SCHEMA = `
CREATE TABLE IF NOT EXISTS meta (name TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS records (
  kind TEXT NOT NULL, id TEXT NOT NULL, value TEXT NOT NULL, PRIMARY KEY (kind, id)
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS record_fields (
  kind TEXT NOT NULL, field TEXT NOT NULL, value TEXT NOT NULL, id TEXT NOT NULL,
  PRIMARY KEY (kind, field, value, id)
) WITHOUT ROWID;
${CHANGES_SCHEMA}CREATE TABLE IF NOT EXISTS documents (
  draft_id TEXT NOT NULL, change_id INTEGER NOT NULL, document BLOB NOT NULL, PRIMARY KEY (draft_id, change_id)
);
`;

function noteFormat(db: Database.Database): void {
  try {
    db.exec(`PRAGMA user_version=${FORMAT}`);
  } catch (error) {
    // On a full disk people must still be able to read.
    log.error("The data folder's format could not be noted; the next start tries again", error);
  }
}

type FieldRow = readonly [kind: RecordKind | Keyword, id: string, field: string, text: string];

/** Records that stay in memory as values, and the length of their texts, which take several times as much. */
const MOST_DECODED = 20_000;
const MOST_DECODED_LENGTH = 50_000_000;

/** What a record takes besides its text: its id, and the fields to find it by. */
const BYTES_BESIDE = 300;

/** Of 4 KB each. To give them back takes some 3 ms. */
const PAGES_AT_ONCE = 64;
const MOST_PAGES_TO_REWRITE = 50_000;
/** So many times smaller an odd change can be in its block; most are a tenth. */
const MOST_PACKED = 50;

/** Hears by how many bytes a record grows before it does, and may throw. */
type GrowthHandler = (bytes: number) => void;

/** Gets the record as it was; nothing where there was none. */
type WriteHandler = (kind: RecordKind, id: string, before: unknown) => void;

export type Store = ReturnType<typeof openStore>;

/**
 * The only place that talks to the database. Everything runs at once and in order; what `transaction` has
 * returned is on disk.
 */
export function openStore(dataDir: string) {
  mkdirSync(dataDir, { recursive: true, mode: 0o700 });
  // The library's own error has no code.
  accessSync(dataDir, constants.W_OK);
  const db = new Database(join(dataDir, "service.db"));
  try {
    // The orders of changes are kept in this process, so no other one may write.
    db.exec("PRAGMA locking_mode=EXCLUSIVE");
    const { user_version: format } = db.prepare("PRAGMA user_version").get() as { user_version: number };
    if (format > FORMAT)
      throw new DataFolderError(
        `A newer version has written in the data folder ${dataDir}, and this one can't read it. Start the newer one, or put back the copy of the folder from before the update.`,
      );
    // Only a new database takes this; see `giveRoomBack`. On a full disk an older one would refuse to open for it.
    const { page_count: pages } = db.prepare("PRAGMA page_count").get() as { page_count: number };
    if (pages === 0) db.exec("PRAGMA auto_vacuum=INCREMENTAL");
    try {
      db.exec("PRAGMA journal_mode=WAL");
    } catch (error) {
      // On a full disk people must still be able to read. The next start changes it.
      if (!storageTrouble(error)) throw error;
    }
    db.exec("PRAGMA synchronous=FULL");
    // People copy the folder while the service runs. The copy is sound as long as this file isn't written meanwhile
    // and its log begun anew, so that happens after 64 MB of changes instead of 4.
    db.exec("PRAGMA wal_autocheckpoint=16384");
    db.exec(SCHEMA);
    if (format < FORMAT) noteFormat(db);
  } catch (error) {
    db.close();
    if (String((error as { code?: unknown }).code).startsWith("SQLITE_BUSY"))
      throw new DataFolderError(
        `Another running service already uses the data folder ${dataDir}. Stop it first.`,
      );
    throw error;
  }

  const statements = new Map<string, Database.Statement<unknown[]>>();
  const sql = (text: string): Database.Statement<unknown[]> => {
    let statement = statements.get(text);
    if (!statement) {
      statement = db.prepare(text);
      statements.set(text, statement);
    }
    return statement;
  };
  const one = <Row>(text: string, ...values: unknown[]) => sql(text).get(...values) as Row | undefined;
  const all = <Row>(text: string, ...values: unknown[]) => sql(text).all(...values) as Row[];
  let writes = 0;
  const run = (text: string, ...values: unknown[]) => {
    writes++;
    return sql(text).run(...values);
  };

  let depth = 0;
  let afterwards: (() => void)[] = [];
  let decoded = new Map<string, unknown>();
  let decodedLength = 0;
  /** The lists that `find` has given, by what was looked for. */
  const found = new Map<string, readonly unknown[]>();
  function forgetDecoded(): void {
    decoded = new Map();
    decodedLength = 0;
    found.clear();
  }
  function remember(key: string, value: unknown, { length }: string): void {
    if (decoded.size > MOST_DECODED || decodedLength + length > MOST_DECODED_LENGTH) forgetDecoded();
    decoded.set(key, value);
    decodedLength += length;
  }
  const rollbackHandlers: (() => void)[] = [];
  const writeHandlers: WriteHandler[] = [];
  const onWrite: WriteHandler = (...written) => {
    for (const handler of writeHandlers) handler(...written);
  };
  let onGrowth: GrowthHandler | undefined;

  /** Runs the work whole or not at all. Inside another transaction it becomes a part of that one. */
  function transaction<Result>(work: () => Result): Result {
    const before = { writes, tasks: afterwards.length };
    const [begin, commit, rollback] =
      depth === 0
        ? ["BEGIN IMMEDIATE", "COMMIT", "ROLLBACK"]
        : [`SAVEPOINT s${depth}`, `RELEASE s${depth}`, `ROLLBACK TO s${depth}`];
    db.exec(begin!);
    depth++;
    let result: Result;
    try {
      result = work();
      db.exec(commit!);
    } catch (error) {
      afterwards.length = before.tasks;
      if (db.inTransaction) db.exec(rollback!);
      if (db.inTransaction) db.exec(commit!);
      if (writes !== before.writes) {
        forgetDecoded();
        for (const handler of rollbackHandlers) handler();
      }
      throw error;
    } finally {
      depth--;
    }
    if (depth > 0) return result;
    const tasks = afterwards;
    afterwards = [];
    for (const task of tasks) task();
    return result;
  }

  /** What others are told about a change waits until the change is on disk. */
  function afterCommit(task: () => void): void {
    if (depth > 0) afterwards.push(task);
    else task();
  }

  const fieldsOf = (kind: Keyword, value: unknown): Map<string, string> => {
    const fields = new Map<string, string>();
    for (const field of indexedFields.get(kind) ?? []) {
      const text = lookup(value as { readonly [key: string]: unknown }, `:${field}`);
      if (typeof text === "string") fields.set(field, text);
    }
    return fields;
  };

  const listKey = (kind: RecordKind, field: string, text: string) => `${String(kind)} ${field} ${text}`;
  function forgetLists(kind: RecordKind, fields: ReadonlyMap<string, string>): void {
    for (const [field, text] of fields) found.delete(listKey(kind, field, text));
  }

  const fieldOf = (value: unknown, field: string): unknown =>
    (value as Readonly<Record<string, unknown>> | undefined)?.[field];
  let accessListener: AccessListener | undefined;

  function checkAccess(kind: RecordKind, before: unknown, after: unknown): void {
    const changed = accessFields
      .get(kind as Keyword)
      ?.find((field) => !equal(fieldOf(before, field), fieldOf(after, field)));
    if (changed === undefined) return;
    if (!accessListener) throw new InvariantError("Access may not change here", { kind, changed });
    accessListener(kind, before, after);
  }

  /** Only the work that it runs may write who has access to what. */
  function changingAccess<Result>(listener: AccessListener, work: () => Result): Result {
    const outer = accessListener;
    accessListener = listener;
    try {
      return work();
    } finally {
      accessListener = outer;
    }
  }

  const enterField = (...row: FieldRow) =>
    run("INSERT OR REPLACE INTO record_fields (kind, id, field, value) VALUES (?, ?, ?, ?)", ...row);
  const dropField = (...row: FieldRow) =>
    run("DELETE FROM record_fields WHERE kind = ? AND id = ? AND field = ? AND value = ?", ...row);

  function get<Kind extends RecordKind>(
    kind: Kind,
    id: string | null | undefined,
  ): Records[Kind] | undefined {
    if (typeof id !== "string") return undefined;
    const key = `${String(kind)} ${id}`;
    if (decoded.has(key)) return decoded.get(key) as Records[Kind];
    const row = one<{ value: string }>("SELECT value FROM records WHERE kind = ? AND id = ?", kind, id);
    if (!row) return undefined;
    const value = decode(row.value);
    remember(key, value, row.value);
    return value as Records[Kind];
  }

  const bytesOf = (kind: RecordKind, id: string): number =>
    one<{ bytes: number }>(
      "SELECT octet_length(value) AS bytes FROM records WHERE kind = ? AND id = ?",
      kind,
      id,
    )?.bytes ?? -BYTES_BESIDE;

  /** `text` is the encoded value, for whoever has written a long one in steps. */
  function put<Kind extends RecordKind>(
    kind: Kind,
    id: string,
    value: Records[Kind],
    text = encode(value),
  ): Records[Kind] {
    transaction(() => {
      const old = get(kind, id);
      checkAccess(kind, old, value);
      onGrowth?.(Buffer.byteLength(text) - bytesOf(kind, id));
      const before = fieldsOf(kind as Keyword, old);
      const after = fieldsOf(kind as Keyword, value);
      run("INSERT OR REPLACE INTO records (kind, id, value) VALUES (?, ?, ?)", kind, id, text);
      for (const [field, text] of before) if (after.get(field) !== text) dropField(kind, id, field, text);
      for (const [field, text] of after) if (before.get(field) !== text) enterField(kind, id, field, text);
      for (const fields of [before, after]) forgetLists(kind, fields);
      remember(`${String(kind)} ${id}`, value, text);
      onWrite(kind, id, old);
    });
    return value;
  }

  function remove(kind: RecordKind, id: string): void {
    transaction(() => {
      const old = get(kind, id);
      checkAccess(kind, old, undefined);
      if (old) onGrowth?.(-BYTES_BESIDE - bytesOf(kind, id));
      const fields = fieldsOf(kind as Keyword, old);
      for (const [field, text] of fields) dropField(kind, id, field, text);
      forgetLists(kind, fields);
      run("DELETE FROM records WHERE kind = ? AND id = ?", kind, id);
      decoded.delete(`${String(kind)} ${id}`);
      if (old) onWrite(kind, id, old);
    });
  }

  function idsOf(kind: RecordKind, field: string, text: string): string[] {
    if (!indexedFields.get(kind as Keyword)?.includes(field))
      throw new Error(`${String(kind)} can't be found by ${field}`);
    const rows = all<{ id: string }>(
      "SELECT id FROM record_fields WHERE kind = ? AND field = ? AND value = ? ORDER BY id",
      kind,
      field,
      text,
    );
    return rows.map(({ id }) => id);
  }

  /** The records whose registered field holds exactly this text: the same list as long as none of them changes. */
  function find<Kind extends RecordKind>(
    kind: Kind,
    field: Extract<keyof Records[Kind], string>,
    text: string | null | undefined,
  ): readonly Records[Kind][] {
    if (typeof text !== "string") return [];
    const key = listKey(kind, field, text);
    const known = found.get(key);
    if (known) return known as readonly Records[Kind][];
    const memory = decoded;
    const records = idsOf(kind, field, text).map((id) => get(kind, id)!);
    if (found.size > MOST_DECODED) found.clear();
    // What is too much to be kept isn't kept here either.
    if (memory === decoded) found.set(key, records);
    return records;
  }

  /** Removes what `find` would give. */
  function removeAll<Kind extends RecordKind>(
    kind: Kind,
    field: Extract<keyof Records[Kind], string>,
    text: string,
  ): void {
    transaction(() => {
      for (const id of idsOf(kind, field, text)) remove(kind, id);
    });
  }

  const meta = {
    get: (name: string): string | undefined =>
      one<{ value: string }>("SELECT value FROM meta WHERE name = ?", name)?.value,
    set: (name: string, value: string) =>
      run("INSERT OR REPLACE INTO meta (name, value) VALUES (?, ?)", name, value),
  };

  // A field that became findable in this version is entered for the records that are already there.
  for (const [kind, fields] of indexedFields) {
    const name = `fields ${kind}`;
    const known = fields.join(" ");
    if (meta.get(name) === known) continue;
    transaction(() => {
      run("DELETE FROM record_fields WHERE kind = ?", kind);
      for (const { id, value } of all<{ id: string; value: string }>(
        "SELECT id, value FROM records WHERE kind = ?",
        kind,
      )) {
        for (const [field, text] of fieldsOf(kind, decode(value))) enterField(kind, id, field, text);
      }
      meta.set(name, known);
    });
  }

  const pragma = (name: string): number => one<Record<string, number>>(`PRAGMA ${name}`)![name]!;

  // An older database can give room back only after it was written anew, which takes 6 ms for each MB that stays.
  const pagesInUse = pragma("page_count") - pragma("freelist_count");
  if (pragma("auto_vacuum") === 0 && pagesInUse < Math.min(pragma("freelist_count"), MOST_PAGES_TO_REWRITE))
    try {
      db.exec("PRAGMA auto_vacuum=INCREMENTAL; VACUUM");
    } catch (error) {
      log.error("The database could not be made smaller; the next start tries again", error);
    }

  let isClosed = false;
  const changes = openChangeLog({ one, all, run, transaction });
  return {
    transaction,
    changingAccess,
    afterCommit,
    /** For whoever keeps in memory what it wrote: after a rollback nothing of that may be trusted. */
    onRollback: (handler: () => void): void => void rollbackHandlers.push(handler),
    onGrowth(handler: GrowthHandler): void {
      onGrowth = handler;
    },
    /** Follows every stored or removed record, still inside its transaction. */
    onWrite: (handler: WriteHandler): void => void writeHandlers.push(handler),
    get,
    put,
    remove,
    find,
    removeAll,
    /** Short notes of the service about its own folder. */
    meta,
    changes,
    documents: {
      /** Gives the first of them, if there is any: whatever a later one has more has come by a change. */
      removeAll(draftId: string): Buffer[] {
        const first = all<{ document: Buffer }>(
          "SELECT document FROM documents WHERE draft_id = ? ORDER BY change_id LIMIT 1",
          draftId,
        );
        run("DELETE FROM documents WHERE draft_id = ?", draftId);
        return first.map(({ document }) => Buffer.from(document));
      },
      put(draftId: string, changeId: number, document: Buffer): void {
        run(
          "INSERT OR REPLACE INTO documents (draft_id, change_id, document) VALUES (?, ?, ?)",
          draftId,
          changeId,
          document,
        );
      },
      /** About as many have to be read for the draft as it is now: its newest document and the changes since. */
      bytesToRead(draftId: string): number {
        const row = one<{ end: Buffer; changes: number | null }>(
          `SELECT substr(document, -4) AS end, (
            SELECT sum(octet_length(ops) * iif(typeof(ops) = 'blob', ${MOST_PACKED}, 1)) FROM changes
            WHERE draft_id = ? AND changes.change_id > documents.change_id
          ) AS changes FROM documents WHERE draft_id = ? ORDER BY change_id DESC LIMIT 1`,
          draftId,
          draftId,
        );
        // A gzip file ends with its length before it was packed.
        return row ? Buffer.from(row.end).readUInt32LE() + (row.changes ?? 0) : 0;
      },
      /** The newest one that is not younger than the change. */
      nearest(draftId: string, changeId: number): StoredDocument | undefined {
        const row = one<{ change_id: number; document: Buffer }>(
          "SELECT change_id, document FROM documents WHERE draft_id = ? AND change_id <= ? ORDER BY change_id DESC LIMIT 1",
          draftId,
          changeId,
        );
        return row && { "change-id": row.change_id, document: Buffer.from(row.document) };
      },
    },
    /** All that is stored, in parts: each call goes on behind the last key. */
    everything: {
      records: (last: readonly [kind: string, id: string]) =>
        all<{ kind: string; id: string; value: string }>(
          "SELECT kind, id, value FROM records WHERE (kind, id) > (?, ?) ORDER BY kind, id LIMIT 200",
          ...last,
        ),
      changes: changes.everything,
      /** That of the next draft. */
      firstDocument: (draftId: string) =>
        one<{ draft_id: string; document: Buffer }>(
          "SELECT draft_id, document FROM documents WHERE draft_id > ? ORDER BY draft_id, change_id LIMIT 1",
          draftId,
        ),
    },
    /** Makes the file smaller by a part of what was deleted. False once that is little: new rows take its place. */
    giveRoomBack(): boolean {
      const free = pragma("freelist_count");
      if (free < pragma("page_count") / 20) return false;
      db.exec(`PRAGMA incremental_vacuum(${PAGES_AT_ONCE})`);
      return pragma("freelist_count") < free;
    },
    /** For work that goes on in steps. */
    isClosed: (): boolean => isClosed,
    close(): void {
      isClosed = true;
      try {
        // The library keeps the file locked until its statements are collected; this lets go of it now.
        db.exec("PRAGMA journal_mode=DELETE; PRAGMA locking_mode=NORMAL; SELECT 1 FROM meta");
      } finally {
        db.close();
      }
    },
  };
}
