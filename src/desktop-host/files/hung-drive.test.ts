import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { testHost } from "../test-host";
import { writeMarkdownCopy } from "./markdown-copies";

const write = vi.hoisted(() => vi.fn((_path: string) => new Promise<void>(() => {})));
vi.mock("./replace-file", () => ({ replaceFile() {}, replaceFileSlowly: write }));

test("a drive that hangs holds up its own copies only, and one at a time", async () => {
  const { host } = testHost();
  const [gone, other] = ["gone-", "other-"].map((name) => mkdtempSync(join(tmpdir(), name)));
  for (const folder of [gone, gone, gone, other]) {
    host.store.set("backups.path", folder);
    void writeMarkdownCopy(host, { title: "Heat", markdown: "Text" });
  }
  const asked = () => write.mock.calls.map(([path]) => (path.startsWith(gone!) ? "gone" : "other")).sort();
  await expect.poll(asked).toContain("other");
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(asked()).toEqual(["gone", "other"]);
});
