import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Service } from "@service/start";
import { expect, onTestFinished, test } from "vitest";
import { openStore } from "./store";
import { releaseFilesIn, removeUnusedFiles } from "./unused-files";

test("a picture goes also when it is released during the monthly search", async () => {
  const dataDir = mkdtempSync(join(tmpdir(), "unused-"));
  const store = openStore(dataDir);
  onTestFinished(() => {
    store.close();
    rmSync(dataDir, { recursive: true });
  });
  const id = "x".repeat(32);
  const file = join(dataDir, "files", id);
  mkdirSync(join(dataDir, "files"));
  writeFileSync(file, "");
  // Safe: nothing else of the service is used.
  const service = { store, settings: { dataDir } } as unknown as Service;
  const monthly = removeUnusedFiles(service);
  releaseFilesIn(store, [id]);
  await Promise.all([monthly, removeUnusedFiles(service)]);
  expect(existsSync(file)).toBe(false);
});
