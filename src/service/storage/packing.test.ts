/*
 * Checks that packing changes into blocks alters how a log is stored but not what can be read from
 * it. Random logs go into stores through the same helper, a packing round runs, and the answers
 * are compared with an unpacked store or with the log itself. Other tests look at the folder after
 * each step of a round, remove a draft in the middle of one, and follow the size of the file over
 * several starts.
 */
import { cpSync, statSync } from "node:fs";
import { join } from "node:path";
import { encode, finishAtOnce } from "@model/data";
import { randomOf } from "@model/operations/random";
import Database from "libsql";
import { expect, test, vi } from "vitest";
import { packOpsInSteps } from "./change-block";
import type { Change } from "./change-log";
import { openPacking } from "./packing";
import { openStore, type Store } from "./store";
import { testFolder, testStore } from "./test-store";

const START = 1_800_000_000_000;
const paragraphs = Array.from({ length: 20 }, () => crypto.randomUUID());
const accounts = ["ada", "bo", null];
const atOnce = { restMs: 0, pauseMs: 0 };

type Log = readonly Change[];

/** Letters and now and then a long text, by several people, with a clock that is sometimes set back. */
function randomLog(seed: number, length: number): Log {
  // The seed settles the numbers but not the envelope ids, which come from crypto.randomUUID.
  // Stores that are to be compared must be filled from one log, not from two calls with the same
  // seed.
  const random = randomOf(seed);
  const first = random.below(2000);
  let time = START;
  let account = accounts[0]!;
  let paragraph = paragraphs[0]!;
  return Array.from({ length }, (_, index) => {
    // A block carries the earliest time in it, so times that run backwards test whether searches
    // by time still find the right change.
    time += random.below(50) === 0 ? -random.below(100_000) : random.below(2000);
    // Accounts change seldom, so there are long runs by one account as well as places where two
    // meet.
    if (random.below(200) === 0) account = accounts[random.below(3)]!;
    if (random.below(40) === 0) paragraph = paragraphs[random.below(20)]!;
    // Quotes, line breaks and characters of several bytes make the length in letters differ from
    // that in bytes.
    const i = random.below(100) === 0 ? 'Ünïcode 🦉\n"\\ \u2028'.repeat(random.below(300)) : "x";
    const kind = random.below(10);
    return {
      "change-id": first + index,
      "envelope-id": kind === 0 ? null : kind === 1 ? `No-${seed}-${index}` : crypto.randomUUID(),
      account,
      "inserted-at": new Date(time),
      ops: encode([[":change-content", { "paragraph-id": paragraph, change: [{ p: index, i }] }]]),
    };
  });
}

const LONG = 2000;

/** `areLongPacked`: the long ones come compressed. */
function fill(store: Store, logs: ReadonlyMap<string, Log>, areLongPacked = false): void {
  store.transaction(() => {
    for (const [draft, log] of logs)
      for (const change of log) {
        const isPacked = areLongPacked && change.ops.length > LONG;
        // With the "u" flag a piece never ends inside a surrogate pair, so the owl stays whole.
        const pieces = change.ops.match(/[\s\S]{1,999}/gu)!;
        const ops = isPacked ? finishAtOnce(packOpsInSteps(pieces)) : change.ops;
        store.changes.append(draft, { ...change, ops });
      }
  });
}

/** All that can be read of a log, from many places in it. */
function readings({ changes }: Store, draft: string, log: Log, seed: number): readonly unknown[] {
  const random = randomOf(seed);
  // Reaches a little beyond both ends: for the ids 10 to 209 it gives 7 to 212.
  const ids = Array.from({ length: 40 }, () => log[0]!["change-id"] - 3 + random.below(log.length + 6));
  const all = changes.between(draft, -1, Number.MAX_SAFE_INTEGER);
  // Both stores get the same seed and so the same questions in the same order. The whole log is
  // asked for, so envelopes that haven't been appended yet must be unknown to both.
  return [
    all,
    changes.last(draft),
    changes.firstId(draft),
    [...accounts, "cy"].map((account) => changes.lastTimeWithout(draft, String(account))),
    accounts.map((account) => finishAtOnce(changes.writers(draft)).has(account)),
    log.map((change) => change["envelope-id"] && changes.idOfEnvelope(draft, change["envelope-id"])),
    log.slice(0, 50).map((change) => changes.idOfEnvelope("other", String(change["envelope-id"]))),
    ids.map((id) => changes.between(draft, id, id + random.below(900))),
    ids.map((id) => changes.mentioning(draft, paragraphs[id % 20]!, id, id + random.below(900))),
    ids.map(() => changes.lastIdBefore(draft, new Date(START - 1000 + random.below(log.length * 1000)))),
  ];
}

/** Of each row in the database. */
function textsOf({ everything }: Store): readonly (readonly string[])[] {
  const texts: string[][] = [];
  // Starts before every key, as no change id is below 0, and goes on behind the last key until a
  // call gives no rows.
  for (let last: readonly [string, number] = ["", -1]; ; ) {
    const rows = everything.changes(last);
    for (const row of rows) texts.push(row.texts());
    const end = rows.at(-1);
    if (!end) return texts;
    last = end.key;
  }
}

test.each([1, 2, 3])("a packed log reads as before from every place (seed %i)", async (seed) => {
  const [plain, store] = [testStore(), testStore()];
  // The logs have 200, 1100 and 2000 changes, so the first gets nothing new after the first round.
  const logs = new Map(["a", "b", "c"].map((draft, k) => [draft, randomLog(10 * seed + k, 200 + 900 * k)]));
  const { round } = openPacking(store, atOnce);
  // It grows between the rounds.
  for (const [from, to] of [
    [0, 700],
    [700, 750],
    [750, 9999],
  ]) {
    const part = new Map([...logs].map(([draft, log]) => [draft, log.slice(from, to)]));
    fill(plain, part);
    fill(store, part, seed !== 1);
    await round();
    for (const [draft, log] of logs)
      expect(readings(store, draft, log, seed)).toEqual(readings(plain, draft, log, seed));
  }
  expect(textsOf(store).flat()).toEqual(textsOf(plain).flat());
  // The plain store has a row for each of its 3300 changes; the packed one must have fewer than
  // 660.
  expect(textsOf(store).length).toBeLessThan(textsOf(plain).length / 5);

  const removed: string[] = [];
  // The empty text only lets the loop begin and is never pushed. One call may give fewer than 500,
  // as a block goes alone, so only an empty answer ends it.
  for (let some = [""]; some.length > 0; removed.push(...some)) some = store.changes.removeOldest("c", 500);
  expect(removed).toEqual(logs.get("c")!.map(({ ops }) => ops));
  const ids = logs.get("c")!.map((change) => store.changes.idOfEnvelope("c", String(change["envelope-id"])));
  // The marks of packed envelopes must lead nowhere either once their changes are gone.
  expect(new Set(ids)).toEqual(new Set([undefined]));
  expect(textsOf(store).flat()).toEqual(
    [...logs].slice(0, 2).flatMap(([, log]) => log.map(({ ops }) => ops)),
  );
});

test("a copy of the folder is sound before and after every step", async () => {
  const folder = testFolder();
  const store = testStore(folder);
  const log = randomLog(1, 2500);
  fill(store, new Map([["a", log]]));
  const rows: number[] = [];
  const checked =
    <Args extends unknown[], Result>(step: (...args: Args) => Result) =>
    (...args: Args): Result => {
      const result = step(...args);
      const copy = testFolder();
      // Copied while the store is still open, as if the service had stopped right after this step.
      cpSync(folder, copy, { recursive: true });
      const copied = openStore(copy);
      expect(copied.changes.between("a", -1, 9999)).toEqual(log);
      rows.push(textsOf(copied).length);
      copied.close();
      return result;
    };
  // The real functions are taken before the spies are set; a wrapper around a spy would call
  // itself without end.
  const [replace, giveRoomBack] = [checked(store.changes.replace), checked(store.giveRoomBack)];
  vi.spyOn(store.changes, "replace").mockImplementation(replace);
  vi.spyOn(store, "giveRoomBack").mockImplementation(giveRoomBack);
  await openPacking(store, atOnce).round();
  expect(rows.length).toBeGreaterThan(6);
  expect(rows.at(-1)).toBeLessThan(200);
});

test("a draft that is removed while it is packed doesn't come back", async () => {
  const store = testStore();
  fill(store, new Map([["a", randomLog(1, 400)]]));
  const { replace } = store.changes;
  vi.spyOn(store.changes, "replace").mockImplementation((...args) => {
    // One of the changes to be packed is now gone, so replace counts fewer rows than it was given
    // and must insert nothing. A block put in regardless would bring the removed change back.
    store.changes.removeOldest("a", 1);
    replace(...args);
    store.changes.removeOldest("a", 500);
  });
  await openPacking(store, atOnce).round();
  expect(store.changes.last("a")).toBeUndefined();
});

test("a database from before gets its room back at the next start", async () => {
  const folder = testFolder();
  const file = join(folder, "service.db");
  const db = new Database(file);
  // With a table already in it, the file is no new database when the store first opens it.
  db.exec(
    "PRAGMA journal_mode=WAL; CREATE TABLE meta (name TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID",
  );
  db.close();
  const log = randomLog(3, 6000);
  const sizes: number[] = [];
  for (const work of [
    (store: Store) => fill(store, new Map([["a", log]])),
    (store: Store) => openPacking(store, atOnce).round(),
    (store: Store) => expect(store.changes.between("a", -1, 99_999)).toEqual(log),
  ]) {
    const store = openStore(folder);
    await work(store);
    // Closed before measuring, so that the write-ahead log has gone into the file.
    store.close();
    sizes.push(statSync(file).size);
  }
  // Packing frees pages inside the file but doesn't shorten it; only the third start does.
  expect(sizes[1]).toBe(sizes[0]);
  expect(sizes[2]).toBeLessThan(sizes[0]! / 3);
});
