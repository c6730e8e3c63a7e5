import { expect, test, vi } from "vitest";
import { testHost } from "../test-host";

let answer = () => {};
const drive = new Promise<void>((resolve) => {
  answer = resolve;
});

vi.mock("./markdown-copies", async (original) => ({
  ...(await original<typeof import("./markdown-copies")>()),
  writeMarkdownCopy: () => drive,
}));
// Nobody has to wait for the drive.
vi.mock("node:timers/promises", () => ({ setTimeout: async (_: number, value: unknown) => value }));

test("the next start tells of a copy that a sleeping drive had not taken, unless it came after all", async () => {
  const { say, shell, host } = testHost();
  await say([":backups/create", { "draft-id": "d1", data: "x", "close?": true }]);
  await expect.poll(() => shell.windows[0]!.isClosed()).toBe(true);
  expect(host.store.get("backups.missed")).toBeTypeOf("string");
  answer();
  await expect.poll(() => host.store.get("backups.missed")).toBeUndefined();
});
