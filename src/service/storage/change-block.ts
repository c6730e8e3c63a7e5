import { isDeepStrictEqual, promisify } from "node:util";
import { deflateRaw, inflateRawSync } from "node:zlib";
import { InvariantError } from "@model/data";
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

export async function packChanges(changes: readonly Change[]): Promise<Buffer> {
  const ops = changes.map((change) => Buffer.from(change.ops));
  const accounts = [...new Set(changes.map(({ account }) => account))];
  const places = new Map(accounts.map((account, place) => [account, place]));
  const envelopes = changes.map((change) => change["envelope-id"]);
  const isUuid = (id: string | null): id is string => id !== null && UUID.test(id);
  const ids = envelopes.filter(isUuid).map((id) => Buffer.from(id.replaceAll("-", ""), "hex"));
  const columns: Columns = {
    ids: differences(changes.map((change) => change["change-id"])),
    times: differences(changes.map((change) => change["inserted-at"].getTime())),
    accounts,
    by: changes.map(({ account }) => places.get(account)!),
    envelopes: envelopes.map((id) => (isUuid(id) ? 1 : id)),
    lengths: ops.map(({ length }) => length),
  };
  const count = Buffer.alloc(COUNT_BYTES);
  count.writeUInt32LE(ids.length);
  const text = Buffer.concat([Buffer.from(`${JSON.stringify(columns)}\n`), ...ops]);
  const block = Buffer.concat([count, ...ids, await compress(text, { level: 9 })]);
  // The changes themselves are deleted for it.
  if (!isDeepStrictEqual(openBlock(block).changes(), changes))
    throw new InvariantError("Packed changes read differently", { first: changes[0]?.["change-id"] });
  return block;
}

export function openBlock(block: Buffer) {
  const text = inflateRawSync(block.subarray(COUNT_BYTES + ID_BYTES * block.readUInt32LE(0)));
  let changes: readonly Change[] | undefined;
  return {
    /** False when no change in it can hold the text, which is told much sooner than by reading them. */
    mayHold: (part: string): boolean => text.includes(part),
    changes(): readonly Change[] {
      changes ??= readChanges(block, text);
      return changes;
    },
  };
}

function readChanges(block: Buffer, text: Buffer): Change[] {
  let idAt = COUNT_BYTES;
  let opsAt = text.indexOf(LINE_BREAK) + 1;
  // Safe: only the function above writes blocks.
  const columns = JSON.parse(text.toString("utf8", 0, opsAt)) as Columns;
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
    return {
      "change-id": changeId,
      "envelope-id": envelope === 1 ? nextId() : envelope,
      account: columns.accounts[columns.by[index]!]!,
      "inserted-at": new Date(time),
      ops: text.toString("utf8", start, opsAt),
    };
  });
}
