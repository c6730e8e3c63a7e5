import { createHash } from "node:crypto";
import {
  HEAD_OF_BLOCK,
  lengthInBlock,
  openBlock,
  type PackedOps,
  packedChange,
  START_OF_BLOCK,
} from "./change-block";

/** One accepted step in the life of a draft. */
export type Change = {
  readonly "change-id": number;
  readonly "envelope-id": string | null;
  readonly account: string | null;
  readonly "inserted-at": Date;
  /** Transit text of the operations as they were applied. */
  readonly ops: string;
};

/** A long one comes compressed already. */
type NewChange = Omit<Change, "ops"> & { readonly ops: string | PackedOps };

/**
 * A row is a change, or a block of old ones, whose `ops` are no text (`change-block.ts`). A block stands at the id of
 * its last change, with the time of its earliest and the account that made all of them, if it was one. Those after a
 * block are younger than all in it, and the newest change of a draft is in none, but for a long change, which has a
 * block of its own from the beginning.
 */
export const CHANGES_SCHEMA = `
CREATE TABLE IF NOT EXISTS changes (
  draft_id TEXT NOT NULL, change_id INTEGER NOT NULL, envelope_id TEXT, account_id TEXT,
  inserted_at INTEGER NOT NULL, ops TEXT NOT NULL, PRIMARY KEY (draft_id, change_id)
) WITHOUT ROWID;
CREATE UNIQUE INDEX IF NOT EXISTS changes_by_envelope ON changes (draft_id, envelope_id);
CREATE TABLE IF NOT EXISTS packed_envelopes (
  mark INTEGER NOT NULL, change_id INTEGER NOT NULL, PRIMARY KEY (mark, change_id)
) WITHOUT ROWID;
`;

type ChangeRow = {
  readonly change_id: number;
  readonly envelope_id: string | null;
  readonly account_id: string | null;
  readonly inserted_at: number;
  readonly ops: string | Buffer;
};

const columns = "change_id, envelope_id, account_id, inserted_at, ops";
/** Leaves out what the changes did, which may be long. */
const withoutOps = columns.replace(
  "ops",
  `iif(typeof(ops) = 'blob', substr(ops, 1, ${HEAD_OF_BLOCK}), '') AS ops`,
);

const changeOf = (row: ChangeRow, ops: string): Change => ({
  "change-id": row.change_id,
  "envelope-id": row.envelope_id,
  account: row.account_id,
  "inserted-at": new Date(row.inserted_at),
  ops,
});

/**
 * Tells in 47 bits where a packed envelope may be; its block tells whether it is. The marks of one draft lie together,
 * so that few pages change at once.
 */
function marksOf(draftId: string): (envelopeId: string) => number {
  const hash = (text: string) => createHash("sha256").update(text).digest();
  const start = (hash(draftId).readUInt16LE() >>> 1) * 2 ** 32;
  return (envelopeId) => start + hash(envelopeId).readUInt32LE();
}

const MOST_ROWS = 500;
const MOST_REMEMBERED = 256 * 1024;
/** Of the operations in a block of many changes. */
const LENGTH_OF_OTHERS = 500_000;

type Database = {
  one<Row>(text: string, ...values: unknown[]): Row | undefined;
  all<Row>(text: string, ...values: unknown[]): Row[];
  run(text: string, ...values: unknown[]): unknown;
  transaction<Result>(work: () => Result): Result;
};

export function openChangeLog({ one, all, run, transaction }: Database) {
  /** One that isn't long. */
  let lastRead: { readonly stored: Buffer; readonly block: ReturnType<typeof openBlock> } | undefined;

  /** Whoever reads a log in steps meets the same block several times. */
  function blockOf(given: Buffer) {
    const stored = Buffer.from(given);
    if (stored.length > MOST_REMEMBERED) return openBlock(stored);
    if (!lastRead?.stored.equals(stored)) lastRead = { stored, block: openBlock(stored) };
    return lastRead.block;
  }

  const changesIn = (row: ChangeRow): readonly Change[] =>
    typeof row.ops === "string" ? [changeOf(row, row.ops)] : blockOf(row.ops).changes();

  /** Those after the first id, up to and with the last, whose operations hold the text. */
  function mentioning(draftId: string, text: string, after: number, last: number): Change[] {
    const rows = all<ChangeRow>(
      `SELECT ${columns} FROM changes WHERE draft_id = ? AND change_id > ? AND change_id <= ifnull(
        (SELECT change_id FROM changes WHERE draft_id = ? AND change_id >= ? ORDER BY change_id LIMIT 1), ?
      ) AND (typeof(ops) = 'blob' OR instr(ops, ?) > 0) ORDER BY change_id`,
      draftId,
      after,
      draftId,
      last,
      last,
      text,
    );
    return rows.flatMap((row) => {
      // To open a long one twice would take twice as long.
      const block = typeof row.ops === "string" ? undefined : blockOf(row.ops);
      if (block?.mayHold(text) === false) return [];
      return (block?.changes() ?? changesIn(row)).filter((change) => {
        const id = change["change-id"];
        return id > after && id <= last && (text === "" || change.ops.includes(text));
      });
    });
  }

  type Sized = { readonly change_id: number; readonly bytes: number };

  /** The rows that together reach so many bytes; the last may go beyond. */
  function firstOf(rows: readonly Sized[], bytesWanted: number): readonly Sized[] {
    let bytes = 0;
    const enough = rows.findIndex((row) => {
      bytes += row.bytes;
      return bytes >= bytesWanted;
    });
    return enough < 0 ? rows : rows.slice(0, enough + 1);
  }

  function marked(
    draftId: string,
    changes: readonly Change[],
  ): (readonly [mark: number, changeId: number])[] {
    const markOf = marksOf(draftId);
    return changes
      .flatMap(({ "envelope-id": envelopeId, "change-id": id }) =>
        envelopeId === null ? [] : [[markOf(envelopeId), id] as const],
      )
      .sort(([a], [b]) => a - b);
  }

  return {
    append(draftId: string, change: NewChange): void {
      run(
        `INSERT INTO changes (draft_id, ${columns}) VALUES (?, ?, ?, ?, ?, ?)`,
        draftId,
        change["change-id"],
        change["envelope-id"],
        change.account,
        change["inserted-at"].getTime(),
        typeof change.ops === "string" ? change.ops : packedChange(change, change.ops),
      );
    },
    /** The last change of a draft, without what it did. */
    last(draftId: string): Pick<Change, "change-id" | "inserted-at"> | undefined {
      const row = one<Pick<ChangeRow, "change_id" | "inserted_at">>(
        "SELECT change_id, inserted_at FROM changes WHERE draft_id = ? ORDER BY change_id DESC LIMIT 1",
        draftId,
      );
      return row && { "change-id": row.change_id, "inserted-at": new Date(row.inserted_at) };
    },
    /** When somebody other than this account last changed the draft. */
    lastTimeWithout(draftId: string, accountId: string): Date | undefined {
      const row = one<ChangeRow>(
        `SELECT ${withoutOps} FROM changes WHERE draft_id = ? AND account_id IS NOT ? ORDER BY change_id DESC LIMIT 1`,
        draftId,
        accountId,
      );
      return row && changesIn(row).findLast(({ account }) => account !== accountId)?.["inserted-at"];
    },
    /** Who has changed the draft since it began. Each block that several have written takes a step. */
    *writers(draftId: string): Generator<undefined, ReadonlySet<string | null>> {
      const next = (after: number, which: string) =>
        one<ChangeRow>(
          `SELECT ${withoutOps} FROM changes WHERE draft_id = ? AND change_id > ? ${which} ORDER BY change_id LIMIT 1`,
          draftId,
          after,
        );
      const start = next(-1, "");
      const later = all<{ account_id: string | null }>(
        "SELECT DISTINCT account_id FROM changes WHERE draft_id = ? AND change_id > ?",
        draftId,
        start?.change_id,
      );
      const found = new Set(later.map((row) => row.account_id));
      for (
        let row = start;
        row;
        row = next(row.change_id, "AND account_id IS NULL AND typeof(ops) = 'blob'")
      ) {
        // The first change only says who made the draft.
        for (const { account } of changesIn(row).slice(row === start ? 1 : 0)) found.add(account);
        yield;
      }
      return found;
    },
    firstId(draftId: string): number | undefined {
      const row = one<ChangeRow>(
        `SELECT ${withoutOps} FROM changes WHERE draft_id = ? ORDER BY change_id LIMIT 1`,
        draftId,
      );
      return row && changesIn(row)[0]!["change-id"];
    },
    /** The last one before a moment. It looks back from the newest, so it is quick for recent days. */
    lastIdBefore(draftId: string, time: Date): number | undefined {
      const row = one<ChangeRow>(
        `SELECT ${withoutOps} FROM changes WHERE draft_id = ? AND inserted_at < ? ORDER BY change_id DESC LIMIT 1`,
        draftId,
        time.getTime(),
      );
      return row && changesIn(row).findLast((change) => change["inserted-at"] < time)?.["change-id"];
    },
    /** Those after the first id, up to and with the last. */
    between: (draftId: string, after: number, last: number): Change[] => mentioning(draftId, "", after, last),
    mentioning,
    /** About how long the operations of those between are. */
    lengthBetween(draftId: string, after: number, last: number): number {
      const range = "draft_id = ? AND change_id > ? AND change_id <= ?";
      const texts = one<{ length: number | null }>(
        `SELECT sum(octet_length(ops)) AS length FROM changes WHERE ${range} AND typeof(ops) = 'text'`,
        draftId,
        after,
        last,
      );
      const blocks = all<{ start: Buffer }>(
        `SELECT substr(ops, 1, ${START_OF_BLOCK}) AS start FROM changes WHERE ${range} AND typeof(ops) = 'blob'`,
        draftId,
        after,
        last,
      );
      return blocks.reduce(
        (sum, { start }) => sum + (lengthInBlock(Buffer.from(start)) ?? LENGTH_OF_OTHERS),
        texts?.length ?? 0,
      );
    },
    /** The first of those between, as many as fit into the bytes, but one at least. */
    firstBetween(draftId: string, after: number, last: number, bytesWanted: number): Change[] {
      const rows = all<Sized>(
        `SELECT change_id, octet_length(ops) AS bytes FROM changes WHERE draft_id = ? AND change_id > ?
        ORDER BY change_id LIMIT ?`,
        draftId,
        after,
        MOST_ROWS,
      );
      const end = firstOf(rows, bytesWanted).at(-1)?.change_id;
      return end === undefined ? [] : mentioning(draftId, "", after, Math.min(last, end));
    },
    /** Gives the operations of the removed ones: so many at most, or those of one block. */
    removeOldest(draftId: string, most: number): string[] {
      const rows = all<Pick<ChangeRow, "change_id"> & { readonly type: string }>(
        "SELECT change_id, typeof(ops) AS type FROM changes WHERE draft_id = ? ORDER BY change_id LIMIT ?",
        draftId,
        most,
      );
      const block = rows.findIndex(({ type }) => type === "blob");
      const last = rows.at(block < 0 ? -1 : Math.max(0, block - 1))?.change_id;
      if (last === undefined) return [];
      return transaction(() => {
        const removed = mentioning(draftId, "", -1, last);
        if (block === 0)
          for (const mark of marked(draftId, removed))
            run("DELETE FROM packed_envelopes WHERE mark = ? AND change_id = ?", ...mark);
        run("DELETE FROM changes WHERE draft_id = ? AND change_id <= ?", draftId, last);
        return removed.map(({ ops }) => ops);
      });
    },
    idOfEnvelope(draftId: string, envelopeId: string): number | undefined {
      const row = one<{ change_id: number }>(
        "SELECT change_id FROM changes WHERE draft_id = ? AND envelope_id = ?",
        draftId,
        envelopeId,
      );
      if (row) return row.change_id;
      const places = all<{ change_id: number }>(
        "SELECT change_id FROM packed_envelopes WHERE mark = ?",
        marksOf(draftId)(envelopeId),
      );
      return places
        .flatMap(({ change_id: id }) => mentioning(draftId, "", id - 1, id))
        .find((change) => change["envelope-id"] === envelopeId)?.["change-id"];
    },
    /** The next draft in the order of the ids. */
    draftAfter: (draftId: string): string | undefined =>
      one<{ draft_id: string }>(
        "SELECT draft_id FROM changes WHERE draft_id > ? ORDER BY draft_id LIMIT 1",
        draftId,
      )?.draft_id,
    /**
     * The oldest changes that are in no block yet, but for the newest of all. The last may go beyond the bytes. No more
     * can join those that a block follows.
     */
    loose(
      draftId: string,
      most: number,
      bytesWanted: number,
    ): { readonly changes: readonly Change[]; readonly areAll: boolean } {
      const rows = all<Sized & { readonly type: string }>(
        `SELECT change_id, octet_length(ops) AS bytes, typeof(ops) AS type FROM changes WHERE draft_id = ? AND change_id >= (
          SELECT change_id FROM changes WHERE draft_id = ? AND typeof(ops) = 'text' ORDER BY change_id LIMIT 1
        ) AND change_id < (SELECT max(change_id) FROM changes WHERE draft_id = ?) ORDER BY change_id LIMIT ?`,
        draftId,
        draftId,
        draftId,
        most,
      );
      const block = rows.findIndex(({ type }) => type === "blob");
      const last = firstOf(block < 0 ? rows : rows.slice(0, block), bytesWanted).at(-1);
      return {
        changes: last ? mentioning(draftId, "", rows[0]!.change_id - 1, last.change_id) : [],
        areAll: block > 0 && last === rows[block - 1],
      };
    },
    /** Puts a block in the place of the changes that it holds, unless they have been removed meanwhile. */
    replace(draftId: string, changes: readonly Change[], block: Buffer): void {
      const [first, last] = [changes[0]!["change-id"], changes.at(-1)!["change-id"]];
      const accounts = new Set(changes.map(({ account }) => account));
      const marks = marked(draftId, changes);
      transaction(() => {
        const range = "draft_id = ? AND change_id >= ? AND change_id <= ?";
        const there = one<{ count: number }>(
          `SELECT count(*) AS count FROM changes WHERE ${range} AND typeof(ops) = 'text'`,
          draftId,
          first,
          last,
        );
        if (there?.count !== changes.length) return;
        run(`DELETE FROM changes WHERE ${range}`, draftId, first, last);
        run(
          `INSERT INTO changes (draft_id, ${columns}) VALUES (?, ?, NULL, ?, ?, ?)`,
          draftId,
          last,
          accounts.size === 1 ? changes[0]!.account : null,
          Math.min(...changes.map((change) => change["inserted-at"].getTime())),
          block,
        );
        for (const mark of marks)
          run("INSERT OR IGNORE INTO packed_envelopes (mark, change_id) VALUES (?, ?)", ...mark);
      });
    },
    /** The rows of all drafts in parts: each call goes on behind the last key. `texts` gives what a row holds. */
    everything: (last: readonly [draftId: string, changeId: number]) =>
      all<ChangeRow & { readonly draft_id: string }>(
        `SELECT draft_id, ${columns} FROM changes WHERE (draft_id, change_id) > (?, ?) ORDER BY draft_id, change_id LIMIT 100`,
        ...last,
      ).map((row) => ({
        key: [row.draft_id, row.change_id] as const,
        texts: () => changesIn(row).map(({ ops }) => ops),
      })),
  };
}
