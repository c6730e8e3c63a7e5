// Pictures lie in one folder, and copies of a script share them. When something that names one is removed for good,
// the file goes too, unless a record, a document or a change that undo can bring back still names it.
import { setImmediate as othersTurn } from "node:timers/promises";
import { promisify } from "node:util";
import { gunzip } from "node:zlib";
import { log } from "@service/log";
import type { Service } from "@service/start";
import { removeFile } from "./files";
import { recordKind, type Store } from "./store";

declare module "./store" {
  interface Records {
    /** By file. The one list outlives a restart. */
    ":unused-files": { readonly id: string; readonly list: "waiting" };
  }
}

recordKind(":unused-files", ["list"]);

const unpacked = promisify(gunzip);

/** What looks like the id of a file; to look for another one costs nothing. */
const fileIds = (text: string): readonly string[] => text.match(/[a-km-np-z2-9]{32}/g) ?? [];

/** For texts that are about to be removed, in the same transaction. `removeUnusedFiles` does the rest. */
export function releaseFilesIn(store: Store, texts: Iterable<string>): void {
  const ids = new Set([...texts].flatMap(fileIds));
  for (const id of ids) store.put(":unused-files", id, { id, list: "waiting" });
}

type RecordKey = readonly [kind: string, id: string];
type ChangeKey = readonly [draftId: string, changeId: number];

async function* allTexts({ everything }: Store): AsyncGenerator<string> {
  for (let last: RecordKey = ["", ""]; ; ) {
    const records = everything.records(last);
    for (const { kind, value } of records) if (kind !== ":unused-files") yield value;
    const end = records.at(-1);
    if (!end) break;
    last = [end.kind, end.id];
    await othersTurn();
  }
  for (let last: ChangeKey = ["", 0]; ; ) {
    const changes = everything.changes(last);
    for (const { ops } of changes) yield ops;
    const end = changes.at(-1);
    if (!end) break;
    last = [end.draft_id, end.change_id];
    await othersTurn();
  }
  // Whatever a later document has more has come by a change.
  for (let first = everything.firstDocument(""); first; first = everything.firstDocument(first.draft_id))
    yield (await unpacked(first.document)).toString("utf8");
}

async function removeReleased(service: Service, released: readonly string[]): Promise<void> {
  const { store } = service;
  const unused = new Set(released);
  for await (const text of allTexts(store)) {
    for (const id of fileIds(text)) unused.delete(id);
    if (store.isClosed()) return;
  }
  for (const id of unused) await removeFile(service, id);
  if (store.isClosed()) return;
  store.transaction(() => {
    for (const id of released) store.remove(":unused-files", id);
  });
}

const searching = new WeakSet<Store>();

/** Looks through everything that is stored, in small steps between everybody's edits. */
export async function removeUnusedFiles(service: Service): Promise<void> {
  const { store } = service;
  if (searching.has(store)) return;
  searching.add(store);
  try {
    while (!store.isClosed()) {
      const released = store.find(":unused-files", "list", "waiting").map(({ id }) => id);
      if (released.length === 0) return;
      await removeReleased(service, released);
    }
  } catch (error) {
    if (!store.isClosed()) log.error("Unused files could not be removed; the next start tries again", error);
  } finally {
    searching.delete(store);
  }
}
