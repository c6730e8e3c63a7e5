import { mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { minuteName } from "@model/backups/names";
import { entries } from "@model/data";
import { expect, test, vi } from "vitest";
import { testHost } from "../test-host";

const draft = "6f1c0d0e-8a3b-4c55-9d8e-1f2a3b4c5d6e";
const request = {
  "draft-id": draft,
  "account-id": "ann",
  title: "Mon Film – Act 1/2",
  markdown: "Text",
  data: '["^ "]',
};

const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((file) => file.isFile())
    .map((file) => join(file.parentPath, file.name).slice(folder.length + 1))
    .sort();

/** A host that keeps readable copies too. `ask` gives the payload of the answer. */
function started() {
  const folder = mkdtempSync(join(tmpdir(), "backups-"));
  const running = testHost();
  running.host.store.set("backups.path", folder);
  const ask = async (topic: string, payload: object, answer: string) => {
    const answers = () => running.events().filter(([id]) => id === answer);
    const before = answers().length;
    await running.say([topic, payload]);
    await expect.poll(() => answers().length).toBeGreaterThan(before);
    return answers().at(-1)![1] as Record<string, unknown>;
  };
  return { ...running, folder, ask };
}

test("a backup is written twice, and only its account finds it again", async () => {
  const { ask, folder, host } = started();
  const copyOfNow = () => join("Plumetta Backups", "Mon Film - Act 1_2", `${minuteName(new Date())}.md`);
  const earliest = copyOfNow();
  const { file } = await ask(":backups/create", request, ":backup/created");
  expect(readFileSync(String(file), "utf8")).toBe(request.data);
  // The minute may have turned meanwhile.
  expect([[earliest], [copyOfNow()]]).toContainEqual(filesIn(folder));

  const listFor = async (account: string) => {
    const { list } = await ask(":backups/fetch-list", { "account-id": account }, ":backup/list");
    return [...entries(list as never)];
  };
  const [[id, names] = []] = (await listFor("ann")) as [string, string[]][];
  expect([id, names?.length]).toEqual([draft, 1]);
  expect(await listFor("eve")).toEqual([]);

  const mine = { "draft-id": draft, "account-id": "ann" };
  writeFileSync(join(host.userFolder, "snapshots", "ann", draft, "99999999999999.kestsnapshot"), "newest");
  const asked = { ...mine, path: names![0], "user-recovery?": true };
  expect(await ask(":backups/recover", asked, ":backup/recover-done")).toMatchObject({
    "draft-id": draft,
    path: names![0],
    "user-recovery?": true,
    data: request.data,
  });
  expect(await ask(":backups/recover-last", mine, ":backup/recover-done")).toMatchObject({ data: "newest" });
});

test("two drafts whose titles share a folder keep both copies of a minute", async () => {
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(2024, 2, 7, 9, 5) });
  const { ask, folder } = started();
  for (const [id, markdown] of [
    ["one", "1"],
    ["two", "2"],
    ["one", "1 again"],
  ] as const)
    await ask(":backups/create", { ...request, title: "Мир", "draft-id": id, markdown }, ":backup/created");
  const copies = filesIn(folder).map((name) => [name, readFileSync(join(folder, name), "utf8")]);
  vi.useRealTimers();
  expect(copies).toEqual([
    ["Plumetta Backups/2024-03-07 09.05 2.md", "2"],
    ["Plumetta Backups/2024-03-07 09.05.md", "1 again"],
  ]);
});

test.each([
  ["../x", "1.kestsnapshot"],
  ["..", "1.kestsnapshot"],
  ["linked", "1.kestsnapshot"],
  [draft, "../../../settings.json"],
])("the draft id %s with the file %s reaches nothing outside, and makes nothing", async (id, path) => {
  const { ask, host, folder } = started();
  rmSync(folder, { recursive: true });
  await ask(":backups/create", request, ":backup/created");
  const outside = mkdtempSync(join(tmpdir(), "outside-"));
  writeFileSync(join(outside, "1.kestsnapshot"), "Not a backup");
  symlinkSync(outside, join(host.userFolder, "snapshots", "ann", "linked"));
  const before = filesIn(host.userFolder);
  const target = { ...request, "draft-id": id };
  expect(await ask(":backups/recover", { ...target, path }, ":backup/recover-failed")).toMatchObject({
    error: { message: "Invalid backup path" },
  });
  if (id === draft) return;
  await ask(":backups/create", target, ":backup/create-failed");
  expect(filesIn(host.userFolder)).toEqual(before);
});

test("a closing window waits for its snapshot, but for no drive that is gone", async () => {
  const { say, shell, host, folder } = started();
  rmSync(folder, { recursive: true });
  writeFileSync(folder, "A file where the folder was");
  await say([":backups/create", { ...request, "close?": true }]);
  await expect.poll(() => shell.windows[0]!.isClosed()).toBe(true);
  expect(filesIn(join(host.userFolder, "snapshots", "ann", draft))).toHaveLength(1);
  expect(host.store.get("backups.missed")).toBeTypeOf("string");
});

test("a window stays open when its snapshot can't be written", async () => {
  const { ask, shell, host } = started();
  writeFileSync(join(host.userFolder, "snapshots"), "A file where the folder should be");
  const answer = await ask(":backups/create", { ...request, "close?": true }, ":backup/create-failed");
  expect([answer["close?"], shell.windows[0]!.isClosed()]).toEqual([true, false]);
});
