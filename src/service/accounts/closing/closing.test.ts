import { readdirSync, readFileSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { encode, values } from "@model/data";
import { GIF, imported, upload } from "@service/imports/test-files";
import { belongings, furtherBelongings } from "@service/test-belongings";
import { newScript, share, signedUp, TestClient, testService, thenOf } from "@service/test-client";
import Database from "libsql";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";

let service: Awaited<ReturnType<typeof testService>>;
let bob: TestClient;
let cleo: TestClient;
beforeAll(async () => {
  service = await testService();
  [bob, cleo] = await Promise.all([signedUp(service, "Bob"), signedUp(service, "Cleo")]);
});
afterAll(() => service.close());

const roleIn = async (client: TestClient, kind: ":scripts" | ":projects", id: unknown) =>
  (await client.ask([kind, id]))["role"];
const newProject = async (client: TestClient) =>
  thenOf(await client.mutate(":projects/create", { name: "Rosebud" }));

/** Everything in the database but the packed documents, of which only the drafts' ids are given. */
async function storedTexts(): Promise<string> {
  let rows: unknown[] = [];
  await service.restart(() => {
    const db = new Database(join(service.dataDir, "service.db"));
    const queries = ["* FROM records", "* FROM record_fields", "* FROM changes", "draft_id FROM documents"];
    rows = queries.map((query) => db.prepare(`SELECT ${query}`).all());
    db.close();
  });
  return JSON.stringify(rows);
}

test("what others have passes to the strongest, then the oldest of them; the rest is in no record", async () => {
  const ada = await signedUp(service, "Adalbert");
  const { id } = await ada.ask([":current-account"]);
  const [toOldest, toStrongest] = [await newScript(ada), await newScript(ada)];
  await share(ada, bob, { "script-id": toOldest.script });
  await share(ada, cleo, { "script-id": toOldest.script });
  await share(ada, bob, { "script-id": toStrongest.script }, "readonly");
  await share(ada, cleo, { "script-id": toStrongest.script }, "admin");
  const lone = await newProject(ada);
  const [alone, handedOut] = [
    await newScript(ada, { ...lone, title: "Rosebud" }),
    await newScript(ada, lone),
  ];
  await share(ada, bob, { "script-id": handedOut.script });
  const deleted = await newScript(ada, { title: "Rosebud" });
  await ada.mutate(":scripts/delete", { "script-id": deleted.script });
  await ada.mutate(":api-keys/create", lone);

  expect((await ada.mutate(":accounts/delete", { reason: "Too few owls" })).status).toBe(200);

  expect(await roleIn(bob, ":scripts", toOldest.script)).toBe("owner");
  expect(await roleIn(cleo, ":scripts", toStrongest.script)).toBe("owner");
  expect(await bob.ask([":scripts", handedOut.script])).toMatchObject({ role: "owner", "project-id": null });
  expect((await bob.query(":drafts", handedOut.draft)).status).toBe(200);
  expect(await bob.ask([":account-info", id])).toMatchObject({ name: "Deleted account" });
  const gone = [
    "Rosebud",
    "Adalbert",
    "adalbert@",
    alone.script,
    alone.draft,
    deleted.draft,
    lone["project-id"],
  ];
  await expect.poll(async () => new RegExp(gone.join("|")).exec(await storedTexts())?.[0]).toBeUndefined();
  const reports = join(service.dataDir, "reports");
  expect(readFileSync(join(reports, readdirSync(reports)[0]!), "utf8")).toContain("Too few owls");
  expect(await (await signedUp(service, "Adalbert")).ask([":desk"])).toMatchObject({ "script-ids": [] });
});

test("what features keep goes with their script, its files too", async () => {
  const fay = await signedUp(service, "Fay");
  await fay.connected();
  const { ids } = await belongings(fay, "Xanadu");
  const all = { ...ids, ...(await furtherBelongings(fay, ids, "Xanadu")) };
  const of = { "script-id": ids["script-id"], "project-id": ids["project-id"] };
  for (const mutation of [
    [":scripts/set-status", { ...of, step: ":writing" }],
    [":projects/enable-audit-log", of],
    [":nanowrimo/set-script", of],
    [":scripts/update", { ...of, fields: { title: "Xanadu 2" } }],
  ])
    expect((await fay.mutate(...mutation)).status, String(mutation[0])).toBe(200);
  const filesIn = (folder: string) => readdirSync(join(service.dataDir, folder));
  expect(filesIn("distributions")).toHaveLength(1);
  await fay.mutate(":accounts/delete", {});
  fay.close();
  const { "account-id": _, topic: __, ...names } = all;
  const gone = new RegExp(["Xanadu", ...Object.values(names).flat()].join("|"));
  await expect.poll(async () => gone.exec(await storedTexts())?.[0]).toBeUndefined();
  await expect.poll(() => filesIn("distributions")).toEqual([]);
});

test("pictures go with the last script that shows them", async () => {
  const gil = await signedUp(service, "Gil");
  const pages = { "own.md": "Only here.", "copied.md": "Copied." };
  const ids: string[] = [];
  for (const [name, text] of Object.entries(pages)) {
    const { script, document } = await imported(
      gil,
      name,
      `${text}\n\n![](data:image/gif;base64,${GIF.toString("base64")})`,
    );
    ids.push(...[...values(document.paragraphs)].flatMap((each) => each["image-id"] ?? []));
    if (name === "own.md") continue;
    // A backup becomes a script of whoever has it.
    await bob.mutate(":backups/recover", { data: encode(document), title: "Kept" });
    await gil.mutate(":scripts/delete", { "script-id": script });
  }
  expect(ids).toHaveLength(2);
  const files = () => readdirSync(join(service.dataDir, "files")).filter((id) => ids.includes(id));
  expect(files()).toHaveLength(2);
  await gil.mutate(":accounts/delete", {});
  await expect.poll(files).toEqual([ids[1]]);
});

test("a deleted script can still be found in the data folder for half a year", async () => {
  const ian = await signedUp(service, "Ian");
  const { script } = await newScript(ian, { title: "Manderley" });
  await ian.mutate(":scripts/delete", { "script-id": script });
  ian.close();
  expect(await storedTexts()).toContain("Manderley");
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 181 * 24 * 60 * 60_000 });
  onTestFinished(() => void vi.useRealTimers());
  await expect.poll(storedTexts).not.toContain("Manderley");
});

test("old pictures that nothing names go at a start; one in a draft or in handed-over work stays", async () => {
  const hal = await signedUp(service, "Hal");
  const picture = `![](data:image/gif;base64,${GIF.toString("base64")})`;
  const { document } = await imported(hal, "kept.md", `Text.\n\n${picture}`);
  const [named] = [...values(document.paragraphs)].flatMap((each) => each["image-id"] ?? []);
  const [handedOver, old, young] = ["w", "x", "y"].map((letter) => letter.repeat(32));
  await hal.post("/wips", { wips: [{ "image-id": handedOver }] });
  const ids = [named, handedOver, old, young];
  const folder = join(service.dataDir, "files");
  await service.restart(() => {
    for (const id of ids.slice(1)) writeFileSync(join(folder, id!), GIF);
    for (const id of ids.slice(0, 3)) utimesSync(join(folder, id!), 0, 0);
    const db = new Database(join(service.dataDir, "service.db"));
    db.exec("DELETE FROM meta WHERE name = 'files searched'");
    db.close();
  });
  const kept = () => ids.filter((id) => readdirSync(folder).includes(id!));
  await expect.poll(kept).toEqual([named, handedOver, young]);
});

test("a file that is still being read when its account closes becomes nobody's script", async () => {
  const ivo = await signedUp(service, "Ivo");
  const reading = upload(ivo, "Cormorants.md", "They dive.\n\n".repeat(20_000));
  await new Promise((done) => setTimeout(done, 100));
  await ivo.mutate(":accounts/delete", {});
  expect((await reading).status).toBeGreaterThan(400);
  expect(await storedTexts()).not.toContain("Cormorants");
});

test("a project passes on with its scripts, and another's script stays as it is", async () => {
  const dora = await signedUp(service, "Dora");
  const project = await newProject(dora);
  const { script } = await newScript(dora, project);
  await share(dora, bob, project, "comment");
  const cleos = await newScript(cleo);
  await share(cleo, dora, { "script-id": cleos.script }, "admin");
  await dora.mutate(":accounts/delete", {});
  expect(await roleIn(bob, ":projects", project["project-id"])).toBe("owner");
  expect(await roleIn(bob, ":scripts", script)).toBe("owner");
  expect(await roleIn(cleo, ":scripts", cleos.script)).toBe("owner");
});

test("a former member takes nothing along from a deleted project whose schedule its owner keeps", async () => {
  const [gil, hal] = [await signedUp(service, "Gil"), await signedUp(service, "Hal")];
  const project = await newProject(gil);
  await share(gil, hal, project);
  const contact = thenOf(await gil.mutate(":contacts/create", { ...project, attributes: { name: "Mara" } }));
  await gil.mutate(":projects/create-schedule", project);
  await gil.mutate(":projects/delete", project);
  expect((await gil.query(":contacts/info", contact["contact-id"])).status).toBe(200);
  await hal.mutate(":accounts/delete", {});
  expect((await gil.query(":contacts/info", contact["contact-id"])).status).toBe(200);
});

test("who inherits a script is the owner of its copies, too, whatever they could do there before", async () => {
  const fay = await signedUp(service, "Fay2");
  const { script, draft } = await newScript(fay);
  const copy = { "draft-id": thenOf(await fay.mutate(":drafts/fork", { "draft-id": draft }))["copy-id"] };
  await share(fay, bob, copy, "readonly");
  expect((await bob.mutate(":drafts/rename", { ...copy, description: "Mine" })).status).toBe(422);
  await fay.mutate(":accounts/delete", {});
  expect(await roleIn(bob, ":scripts", script)).toBe("owner");
  expect((await bob.mutate(":drafts/rename", { ...copy, description: "Mine" })).status).toBe(200);
});

test("other windows are signed out at once, the asking one not before its answer", async () => {
  const emma = await signedUp(service, "Emma");
  const other = new TestClient(service.url);
  await other.hello();
  const login = await other.post("/login", { email: "emma@example.com", password: "Emma-secret" });
  other.authToken = (login.body as { token: string }).token;
  await Promise.all([emma.connected(), other.connected()]);
  await emma.mutate(":accounts/delete", {});
  expect(emma.received.map(([id]) => id)).not.toContain(":logout");
  await other.next(":logout");
  expect((await emma.query(":desk")).status).toBe(401);
  for (const client of [emma, other]) client.close();
});
