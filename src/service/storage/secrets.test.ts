import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { loadKey } from "./secrets";

test("an empty file, left by a full disk, is no key", () => {
  const folder = mkdtempSync(join(tmpdir(), "key-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, "secret-key"), "");
  const key = loadKey(folder);
  expect(key).toMatch(/^[\w-]{43}$/);
  expect(loadKey(folder)).toBe(key);
});
