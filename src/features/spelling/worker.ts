// A browser's own spellchecker. It has a thread to itself: one list of suggestions can take a tenth of a second.
import { type FileStore, Spellchecker } from "@engines/spelling/spellchecker";
import type { CheckerRequest } from "@model/spelling/messages";

export type WorkerRequest = { readonly repository: string; readonly request: CheckerRequest };

const STORE = "files";

const resultOf = <Value>(request: IDBRequest<Value>): Promise<Value> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

let database: Promise<IDBDatabase> | undefined;

/** Apart from the database of unsent work, which must never wait for megabytes of words. */
async function openStore(mode: IDBTransactionMode): Promise<IDBObjectStore> {
  if (!database) {
    const opening = indexedDB.open("Spelling", 1);
    opening.onupgradeneeded = () => opening.result.createObjectStore(STORE);
    database = resultOf(opening);
  }
  return (await database).transaction(STORE, mode).objectStore(STORE);
}

const files: FileStore = {
  names: async () => (await resultOf((await openStore("readonly")).getAllKeys())).map(String),
  read: async (name) => resultOf((await openStore("readonly")).get(name)),
  async write(written) {
    const store = await openStore("readwrite");
    for (const [name, content] of written) store.put(content, name);
    // Else a page that WebKit keeps frozen for "Back" would hold up the checker of the next one.
    store.transaction.commit();
    await new Promise((resolve, reject) => {
      store.transaction.oncomplete = resolve;
      store.transaction.onabort = () => reject(store.transaction.error);
    });
  },
};

async function download(address: string): Promise<Uint8Array> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`${response.status} for ${address}`);
  return new Uint8Array(await response.arrayBuffer());
}

let checker: Spellchecker | undefined;

addEventListener("message", ({ data: { repository, request } }: MessageEvent<WorkerRequest>) => {
  checker ??= new Spellchecker({
    files,
    download: (path) => download(repository + path),
    answer: (answer) => postMessage(answer),
  });
  void checker.take(request);
});
