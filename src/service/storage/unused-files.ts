// Pictures lie in one folder, and copies of a script share them. When something that names one is removed for good,
// the file goes too, unless a record, a document or a change that undo can bring back still names it.
import { readdir, readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { gunzip } from "node:zlib";
import { inTurns, othersTurn } from "@service/in-turns";
import { log } from "@service/log";
import type { Service } from "@service/start";
import { removeFile } from "./files";
import { newId } from "./ids";
import { recordKind, type Store } from "./store";

declare module "./store" {
  interface Records {
    /** By file. The one list outlives a restart. */
    ":unused-files": {
      readonly id: string;
      readonly list: "waiting";
      /** Tells this release from a later one. */
      readonly release?: string;
    };
  }
}

recordKind(":unused-files", ["list"]);

const unpacked = promisify(gunzip);

/** What looks like the id of a file; to look for another one costs nothing. */
const fileIds = (text: string): readonly string[] => text.match(/[a-km-np-z2-9]{32}/g) ?? [];

/** For texts that are removed in the same transaction. `removeUnusedFiles` does the rest. Gives the files' ids. */
export function releaseFilesIn(store: Store, texts: Iterable<string>): readonly string[] {
  const ids = [...new Set([...texts].flatMap(fileIds))];
  const release = newId();
  for (const id of ids) store.put(":unused-files", id, { id, list: "waiting", release });
  return ids;
}

/** Any other error ends the search: what can't be read may name a file. */
const ifThere = <Found>(found: Promise<Found>): Promise<Found | undefined> =>
  found.catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT") return undefined;
    throw error;
  });

type RecordKey = readonly [kind: string, id: string];
type ChangeKey = readonly [draftId: string, changeId: number];

async function* allTexts({ store: { everything }, settings }: Service): AsyncGenerator<string> {
  for (let last: RecordKey = ["", ""]; ; ) {
    const records = everything.records(last);
    for (const { kind, value } of records) if (kind !== ":unused-files") yield value;
    const end = records.at(-1);
    if (!end) break;
    last = [end.kind, end.id];
    await othersTurn();
  }
  for (let last: ChangeKey = ["", 0]; ; ) {
    const rows = everything.changes(last);
    for await (const { texts } of inTurns(rows)) yield* texts();
    const end = rows.at(-1);
    if (!end) break;
    last = end.key;
    await othersTurn();
  }
  // Whatever a later document has more has come by a change.
  for (let first = everything.firstDocument(""); first; first = everything.firstDocument(first.draft_id))
    yield (await unpacked(first.document)).toString("utf8");
  // Work that a writer may want back.
  const reports = join(settings.dataDir, "reports");
  for (const name of (await ifThere(readdir(reports))) ?? [])
    yield (await ifThere(readFile(join(reports, name), "utf8"))) ?? "";
}

/** Removes those that nothing names. False when the service was stopped before all was looked through. */
async function removeUnnamed(service: Service, ids: readonly string[]): Promise<boolean> {
  const { store } = service;
  const unused = new Set(ids);
  for await (const text of allTexts(service)) {
    for (const id of fileIds(text)) unused.delete(id);
    if (store.isClosed()) return false;
  }
  for (const id of unused) await removeFile(service, id);
  return !store.isClosed();
}

const DAY_MS = 24 * 60 * 60_000;
const SEARCH_EVERY_MS = 30 * DAY_MS;
/** A window may long keep work that names a picture and has come to no draft yet. */
const LONGEST_AWAY_MS = 180 * DAY_MS;

/** What uploads that came to nothing have left, and accounts that were closed before their pictures went along. */
async function removeForgotten(service: Service): Promise<void> {
  const { store, settings } = service;
  const since = Date.now() - Number(store.meta.get("files searched") ?? 0);
  if (since >= 0 && since < SEARCH_EVERY_MS) return;
  const folder = join(settings.dataDir, "files");
  const old: string[] = [];
  for (const name of (await ifThere(readdir(folder))) ?? []) {
    const info = fileIds(name)[0] === name && (await ifThere(stat(join(folder, name))));
    if (info && Date.now() - info.mtimeMs > LONGEST_AWAY_MS) old.push(name);
  }
  if (old.length > 0 && !(await removeUnnamed(service, old))) return;
  if (!store.isClosed()) store.meta.set("files searched", String(Date.now()));
}

const searching = new WeakSet<Store>();

/** Looks through everything that is stored, in small steps between everybody's edits. */
export async function removeUnusedFiles(service: Service): Promise<void> {
  const { store } = service;
  if (searching.has(store)) return;
  searching.add(store);
  try {
    // First: what is released meanwhile is found below.
    await removeForgotten(service);
    while (!store.isClosed()) {
      const released = store.find(":unused-files", "list", "waiting");
      if (released.length === 0) return;
      const ids = released.map(({ id }) => id);
      if (!(await removeUnnamed(service, ids))) return;
      store.transaction(() => {
        // What was released again meanwhile may have been found in a text that has gone since.
        for (const { id, release } of released)
          if (store.get(":unused-files", id)?.release === release) store.remove(":unused-files", id);
      });
    }
  } catch (error) {
    if (!store.isClosed()) log.error("Unused files could not be removed; the next round tries again", error);
  } finally {
    searching.delete(store);
  }
}
