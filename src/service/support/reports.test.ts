/*
 * Tests over HTTP and the socket what becomes of reports when room or the hourly limit runs out.
 * Each test starts a service of its own with one setting made tight, sends more than fits, and
 * then looks at the answers and often at the files in the data folder.
 */
import { randomUUID } from "node:crypto";
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { Document } from "@model/document/paragraph";
import { field, newScript, signedUp, TestClient, testService } from "@service/test-client";
import { expect, onTestFinished, test } from "vitest";

async function start(settings: Parameters<typeof testService>[0]) {
  const service = await testService(settings);
  onTestFinished(service.close);
  const visitor = new TestClient(service.url);
  await visitor.hello();
  return { service, visitor };
}

test("a flood of reports stays within its room and never pushes out a signed-in writer's work", async () => {
  // Each report is a little over 10,000 bytes, so three expendable ones fit and a fourth doesn't.
  const { service, visitor } = await start({ maxReportBytes: 35_000 });
  const ada = await signedUp(service, "Ada");
  // The name in angle brackets is what kept() reads back from the file, whatever the format around
  // it.
  const large = (name: string) => `<${name}>${"x".repeat(10_000)}`;
  const folder = join(service.dataDir, "reports");
  const kept = () =>
    readdirSync(folder)
      .map((name) => /<(.+)>/.exec(readFileSync(join(folder, name), "utf8"))?.[1])
      .sort();
  await ada.post("/wips", { wips: [large("Ada's work")] });
  await ada.post("/debug/state", { outbox: large("Ada's state") });
  await visitor.post("/wips", { wips: [large("ended login")] });
  for (let k = 0; k < 5; k++) await visitor.post("/debug/error", { text: large("error") });
  // Ada's two files lie outside the expendable room. In it a "wip" outranks errors, so the ended
  // login stays and only the two newest errors fit beside it.
  expect(kept()).toEqual(["Ada's state", "Ada's work", "ended login", "error", "error"]);
  // An account whose address isn't confirmed counts as nobody's, so its work shares the expendable
  // room with that of visitors.
  const unconfirmed = new TestClient(service.url);
  await unconfirmed.hello();
  const { body } = await unconfirmed.post("/signup", { email: "made-up@example.com" });
  unconfirmed.authToken = field(body, "token") as string;
  for (const client of [visitor, unconfirmed])
    for (let k = 0; k < 5; k++) await client.post("/wips", { wips: [large("flood")] });
  expect(kept()).toEqual(["Ada's state", "Ada's work", "flood", "flood", "flood"]);
});

// A writer's files may take a quarter of what the others leave. Ada's 240,000 fit in 250,000,
// Bea's 180,000 in 190,000 and Cleo's 140,000 in 145,000. Dan then has 110,000, too little for
// 140,000. Eve's single character counts as 64,000, which fits once but not twice.
test("signed-in writers are refused beyond their share of what others have left, and nothing kept goes", async () => {
  const { service } = await start({ maxKeptReportBytes: 1_000_000 });
  const statuses = [];
  for (const [name, size] of [
    ["Ada", 240_000],
    ["Bea", 180_000],
    ["Cleo", 140_000],
    ["Dan", 140_000],
    ["Eve", 1],
  ] as const) {
    const writer = await signedUp(service, name);
    for (const address of ["/wips", "/debug/state"])
      statuses.push((await writer.post(address, { wips: ["x".repeat(size)] })).status);
  }
  expect(statuses).toEqual([200, 507, 200, 507, 200, 507, 507, 507, 200, 507]);
  expect(readdirSync(join(service.dataDir, "reports"))).toHaveLength(4);
});

test("without room every message is answered, and only what is kept somewhere is confirmed", async () => {
  // Even the smallest report counts as 64,000 bytes, so no file can be kept for a confirmed
  // account.
  const { service } = await start({ maxKeptReportBytes: 1 });
  const ada = await signedUp(service, "Ada");
  onTestFinished(() => ada.close());
  const { script, draft } = await newScript(ada);
  await ada.connected();
  const topic = [":drafts", draft];
  const id = ((await ada.ask(topic))["document"] as Document)["paragraph-order"][1]!;
  const typed = [[":change-content", { "paragraph-id": id, change: [{ p: 0, i: "mine" }] }]];
  ada.send(":editor/left-work", { topic, "work-id": randomUUID(), outbox: { buffer: [typed] } });
  expect(await ada.next(":backend/left-work-declined")).toEqual({ topic });
  const copies = [];
  // The second buffer also holds an entry that is no change. The fork must still be answered, and
  // that entry must turn up in the database, as no report can hold it.
  for (const buffer of [[typed], [typed, "fits nowhere"]]) {
    ada.send(":editor/fork", { topic, outbox: { "base-id": 1, buffer } });
    copies.push((await ada.next(":backend/forked"))["draft-id"] as string);
  }
  expect(((await ada.ask([":scripts", script]))["draft-ids"] as string[]).toSorted()).toEqual(
    [draft, ...copies].sort(),
  );
  // The prefix also takes in files that SQLite keeps beside the database, such as a write-ahead
  // log, where a fresh write may still stand.
  const database = readdirSync(service.dataDir).filter((name) => name.startsWith("service.db"));
  expect(database.some((name) => readFileSync(join(service.dataDir, name)).includes("fits nowhere"))).toBe(
    true,
  );
  const workId = randomUUID();
  // Unlike the hand-over that was declined above, this one names a base-id, and it is confirmed
  // although there is still no room for a file.
  ada.send(":editor/left-work", { topic, "work-id": workId, outbox: { "base-id": 1, buffer: [typed] } });
  expect(await ada.next(":backend/left-work-taken")).toMatchObject({ "work-id": workId });
});

test("behind a trusted proxy one visitor's flood doesn't stop the next one", async () => {
  const { visitor } = await start({ trustedProxies: ["127.0.0.1"] });
  const report = async (address: string) =>
    (await visitor.post("/debug/error", {}, { "x-forwarded-for": address })).status;
  // These use up the 60 reports an hour for the first address; the next from there gets 429, while
  // the second address has its own count.
  for (let k = 0; k < 60; k++) await report("203.0.113.1");
  expect([await report("203.0.113.1"), await report("203.0.113.2")]).toEqual([429, 200]);
});
