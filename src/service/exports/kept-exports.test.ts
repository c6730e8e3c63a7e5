import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Service } from "@service/start";
import { expect, onTestFinished, test } from "vitest";
import { keepExport } from "./kept-exports";

test("whoever builds many large files keeps only the last ones, and everybody else theirs", async () => {
  const dataDir = mkdtempSync(join(tmpdir(), "exports-"));
  onTestFinished(() => rmSync(dataDir, { recursive: true, force: true }));
  // Safe: nothing else is asked of it.
  const service = { url: "", settings: { dataDir } } as Service;
  const file = { title: "Film", ext: "pdf", bytes: new Uint8Array(45_000_000) };
  const keep = async (account: string) => {
    await keepExport(service, account, file);
    const found = readdirSync(join(dataDir, "exports"), { recursive: true, withFileTypes: true });
    return found.filter((each) => each.isFile()).length;
  };
  expect([await keep("ada"), await keep("eve"), await keep("eve"), await keep("eve")]).toEqual([1, 2, 3, 3]);
});
