import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { loadKey } from "./secrets";
import { testFolder } from "./test-store";

test("an empty file, left by a full disk, is no key", () => {
  const folder = testFolder();
  writeFileSync(join(folder, "secret-key"), "");
  const key = loadKey(folder);
  expect(key).toMatch(/^[\w-]{43}$/);
  expect(loadKey(folder)).toBe(key);
});
