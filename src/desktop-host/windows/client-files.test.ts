import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { clientFiles } from "./client-files";

const origin = "http://plumetta.localhost";
const folder = mkdtempSync(join(tmpdir(), "client-"));
mkdirSync(join(folder, "client/fonts"), { recursive: true });
writeFileSync(join(folder, "client/index.html"), "start page");
writeFileSync(join(folder, "client/fonts/a.woff2"), "font");
writeFileSync(join(folder, "secret.txt"), "secret");
const files = clientFiles(origin, join(folder, "client"));

test.each([
  ["/", "start page"],
  ["/fonts/a.woff2?x", "font"],
  ["/desk/projects", "start page"],
  ["/img/missing.png", undefined],
  ["/../secret.txt", undefined],
  ["/%2e%2e%2fsecret.txt", undefined],
  ["/%2e%2e%2f%2e%2e%2fetc%2fpasswd", undefined],
  ["/%E0%A4%A", undefined],
])("%s", async (path, expected) => {
  expect((await files(origin + path))?.content.toString()).toBe(expected);
});

test("no other address is answered", async () => {
  expect(await files("http://plumetta.localhost.evil.example/")).toBeUndefined();
  expect(await files("http://other.localhost/")).toBeUndefined();
});
