/*
 * Runs removeUnusedFiles on a real store and folder while a release comes in the middle of the
 * search. Both tests start a search without awaiting it, change the store, and expect the file to
 * be gone once all is done.
 */
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Service } from "@service/start";
import { expect, test } from "vitest";
import { testFolder, testStore } from "./test-store";
import { releaseFilesIn, removeUnusedFiles } from "./unused-files";

const id = "x".repeat(32);

function opened() {
  const dataDir = testFolder();
  const store = testStore(dataDir);
  const file = join(dataDir, "files", id);
  mkdirSync(join(dataDir, "files"));
  writeFileSync(file, "");
  // Safe: nothing else of the service is used.
  return { store, file, service: { store, settings: { dataDir } } as unknown as Service };
}

test("a picture goes also when it is released during the monthly search", async () => {
  const { store, file, service } = opened();
  const monthly = removeUnusedFiles(service);
  // The search holds the store by now, so the second call below returns at once and the first must
  // find this release.
  releaseFilesIn(store, [id]);
  await Promise.all([monthly, removeUnusedFiles(service)]);
  expect(existsSync(file)).toBe(false);
});

test("a picture goes also when the last that names it is removed during the search for it", async () => {
  const { store, file, service } = opened();
  // With a search noted just now, the monthly one is skipped and the released files come first.
  store.meta.set("files searched", String(Date.now()));
  const change = { "change-id": 1, "envelope-id": null, account: null, "inserted-at": new Date(), ops: id };
  store.changes.append("draft", change);
  releaseFilesIn(store, [id]);
  const search = removeUnusedFiles(service);
  // By then it has read the changes.
  for (let turn = 0; turn < 2; turn++) await new Promise(setImmediate);
  // The first pass met the id in the change and spares the file; this new release keeps the entry
  // waiting for a second pass.
  releaseFilesIn(store, store.changes.removeOldest("draft", 1));
  await search;
  expect(existsSync(file)).toBe(false);
});
