import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { loadKey, randomToken } from "./secrets";
import { testFolder } from "./test-store";

test("an empty file, left by a full disk, is no key", () => {
  const folder = testFolder();
  writeFileSync(join(folder, "secret-key"), "");
  const key = loadKey(folder);
  expect(key).toMatch(/^[\w-]{43}$/);
  expect(loadKey(folder)).toBe(key);
});

test("no token ends with a sign that some programs take for the end of a link", () => {
  const tokens = [18, 24].flatMap((bytes) => Array.from({ length: 1000 }, () => randomToken(bytes)));
  expect(tokens.filter((token) => /[-_]$/.test(token))).toEqual([]);
  expect(tokens[0]).toHaveLength(24);
});
