import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import { openStore, type Store } from "./store";

/** A folder that goes with the current test. */
export function testFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "service-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  return folder;
}

/** A store without a service. It goes with the current test. */
export function testStore(folder = testFolder()): Store {
  const store = openStore(folder);
  onTestFinished(() => store.close());
  return store;
}
