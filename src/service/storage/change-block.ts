import { isDeepStrictEqual, promisify } from "node:util";
import { constants, deflateRaw, deflateRawSync, inflateRawSync } from "node:zlib";
import { InvariantError, indexByPosition } from "@model/data";
import type { Change } from "./change-log";

const compress = promisify(deflateRaw);

/**
 * A block holds some hundred changes of one draft: the number of envelope ids, these with 16 bytes each (they don't
 * compress), and compressed the columns, a line break, and the operations of one change after the other.
 */
type Columns = {
  /** Each as the difference to the one before. */
  readonly ids: readonly number[];
  readonly times: readonly number[];
  readonly accounts: readonly (string | null)[];
  /** For each change the place of its account in `accounts`. */
  readonly by: readonly number[];
  /** 1 for the next of the 16 bytes; a text that isn't written as a UUID stands here itself. */
  readonly envelopes: readonly (string | null | 1)[];
  /** Of the operations, in bytes. */
  readonly lengths: readonly number[];
};

const UUID = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;
const ID_BYTES = 16;
const COUNT_BYTES = 4;
const LINE_BREAK = 10;

const differences = (numbers: readonly number[]): number[] =>
  numbers.map((each, index) => each - (numbers[index - 1] ?? 0));

type Packed = { readonly ids: readonly Buffer[]; readonly columns: Columns };

function packColumns(changes: readonly Omit<Change, "ops">[], lengths: readonly number[]): Packed {
  const accounts = [...new Set(changes.map(({ account }) => account))];
  const places = indexByPosition(accounts);
  const envelopes = changes.map((change) => change["envelope-id"]);
  const isUuid = (id: string | null): id is string => id !== null && UUID.test(id);
  const ids = envelopes.filter(isUuid).map((id) => Buffer.from(id.replaceAll("-", ""), "hex"));
  const columns: Columns = {
    ids: differences(changes.map((change) => change["change-id"])),
    times: differences(changes.map((change) => change["inserted-at"].getTime())),
    accounts,
    by: changes.map(({ account }) => places.get(account)!),
    envelopes: envelopes.map((id) => (isUuid(id) ? 1 : id)),
    lengths,
  };
  return { ids, columns };
}

const headOf = ({ columns }: Packed): Buffer => Buffer.from(`${JSON.stringify(columns)}\n`);

function blockOf({ ids }: Packed, compressed: readonly Buffer[]): Buffer {
  const count = Buffer.alloc(COUNT_BYTES);
  count.writeUInt32LE(ids.length);
  return Buffer.concat([count, ...ids, ...compressed]);
}

export async function packChanges(changes: readonly Change[]): Promise<Buffer> {
  const ops = changes.map((change) => Buffer.from(change.ops));
  const packed = packColumns(
    changes,
    ops.map(({ length }) => length),
  );
  const text = Buffer.concat([headOf(packed), ...ops]);
  const block = blockOf(packed, [await compress(text, { level: 9 })]);
  // The changes themselves are deleted for it.
  if (!isDeepStrictEqual(openBlock(block).changes(), changes))
    throw new InvariantError("Packed changes read differently", { first: changes[0]?.["change-id"] });
  return block;
}

/** The compressed operations of one long change, and how many bytes they had. */
export type PackedOps = { readonly parts: readonly Buffer[]; readonly length: number };

const BYTES_AT_ONCE = 256 * 1024;

/** Compresses a text that comes in pieces, in steps, between which other work can go on. */
export function* packOpsInSteps(pieces: Iterable<string>): Generator<undefined, PackedOps> {
  const parts: Buffer[] = [];
  let length = 0;
  let waiting: string[] = [];
  let waitingLength = 0;
  function* compressWaiting(): Generator<undefined, void> {
    const bytes = Buffer.from(waiting.join(""));
    waiting = [];
    waitingLength = 0;
    length += bytes.length;
    for (let at = 0; at < bytes.length; at += BYTES_AT_ONCE) {
      const part = bytes.subarray(at, at + BYTES_AT_ONCE);
      // So the next part can follow.
      parts.push(deflateRawSync(part, { level: 1, finishFlush: constants.Z_SYNC_FLUSH }));
      yield;
    }
  }
  for (const piece of pieces) {
    waiting.push(piece);
    waitingLength += piece.length;
    if (waitingLength >= BYTES_AT_ONCE) yield* compressWaiting();
    else yield;
  }
  yield* compressWaiting();
  parts.push(deflateRawSync(Buffer.alloc(0)));
  return { parts, length };
}

/** A block of this one change. */
export function packedChange(change: Omit<Change, "ops">, { parts, length }: PackedOps): Buffer {
  const packed = packColumns([change], [length]);
  return blockOf(packed, [deflateRawSync(headOf(packed), { finishFlush: constants.Z_SYNC_FLUSH }), ...parts]);
}

type Head = { readonly columns: Columns; readonly opsAt: number };

/** What the first bytes of a block tell; nothing when they don't hold all columns. */
function readHead(start: Buffer): Head | undefined {
  const columnsAt = COUNT_BYTES + ID_BYTES * start.readUInt32LE(0);
  if (columnsAt >= start.length) return undefined;
  const text = inflateRawSync(start.subarray(columnsAt), { finishFlush: constants.Z_SYNC_FLUSH });
  const end = text.indexOf(LINE_BREAK);
  if (end < 0) return undefined;
  // Safe: only the functions above write blocks.
  return { columns: JSON.parse(text.toString("utf8", 0, end)) as Columns, opsAt: end + 1 };
}

/** Enough for the columns of a long change. */
export const START_OF_BLOCK = 2000;
/** The same for a block of many. */
export const HEAD_OF_BLOCK = 64 * 1024;

const lengthOf = ({ columns }: Head): number => columns.lengths.reduce((sum, length) => sum + length, 0);

/** How long the operations of a block are, told by its first bytes; nothing when they don't hold all columns. */
export function lengthInBlock(start: Buffer): number | undefined {
  const head = readHead(start);
  return head && lengthOf(head);
}

/** The operations are read when somebody asks for them; for all else the head is enough. */
export function openBlock(block: Buffer) {
  const head = readHead(block.subarray(0, START_OF_BLOCK)) ?? readHead(block.subarray(0, HEAD_OF_BLOCK));
  if (!head) throw new InvariantError("A block without columns", { bytes: block.length });
  let text: Buffer | undefined;
  const readText = (): Buffer => {
    // It comes out in one piece. To join the usual small ones takes longer than all the rest.
    const chunkSize = head.opsAt + lengthOf(head) + 1;
    text ??= inflateRawSync(block.subarray(COUNT_BYTES + ID_BYTES * block.readUInt32LE(0)), { chunkSize });
    return text;
  };
  let changes: readonly Change[] | undefined;
  return {
    /** False when no change in it can hold the text, which is told much sooner than by reading them. */
    mayHold: (part: string): boolean => readText().includes(part),
    changes(): readonly Change[] {
      changes ??= readChanges(block, head, readText);
      return changes;
    },
  };
}

function readChanges(block: Buffer, { columns, opsAt: firstAt }: Head, readText: () => Buffer): Change[] {
  let idAt = COUNT_BYTES;
  let opsAt = firstAt;
  const nextId = (): string => {
    const hex = block.toString("hex", idAt, idAt + ID_BYTES);
    idAt += ID_BYTES;
    return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-${hex.slice(12, 16)}-${hex.slice(16, 20)}-${hex.slice(20)}`;
  };
  let changeId = 0;
  let time = 0;
  return columns.ids.map((step, index) => {
    const envelope = columns.envelopes[index]!;
    const start = opsAt;
    changeId += step;
    time += columns.times[index]!;
    opsAt += columns.lengths[index]!;
    const end = opsAt;
    let ops: string | undefined;
    return {
      "change-id": changeId,
      "envelope-id": envelope === 1 ? nextId() : envelope,
      account: columns.accounts[columns.by[index]!]!,
      "inserted-at": new Date(time),
      // Of a long change that takes as long as all before, and who reads in steps leaves it to the next.
      get ops() {
        ops ??= readText().toString("utf8", start, end);
        return ops;
      },
    };
  });
}
