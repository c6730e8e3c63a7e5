import { randomUUID } from "node:crypto";
import { storedDraft } from "@client/sync/test-window";
import { builtInTemplate } from "@model/call-sheets/records";
import { encode } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { boardDays, dayById, mainBoard } from "@model/schedule/document";
import { appendBoardOps } from "@model/schedule/operations/versions";
import { testSettings } from "@model/schedule/test-schedule";
import { newScript, share, signedUp, type TestClient, testService, thenOf } from "@service/test-client";
import { TestWriter } from "@service/test-writer";
import { afterAll, beforeAll, expect, test } from "vitest";

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;

beforeAll(async () => {
  service = await testService();
  ada = await signedUp(service, "Ada");
});
afterAll(async () => {
  ada.close();
  await service.close();
});

type Original = { readonly script: unknown; readonly draft: string; readonly project: object };

const sheet = { title: "Day 1", template: builtInTemplate.template };

/** A schedule in which a day has a call sheet. */
async function original() {
  const project = thenOf(await ada.mutate(":projects/create", { name: "Harbor" }));
  const made = thenOf(await ada.mutate(":projects/create-schedule", project));
  const draft = String(made["schedule-master-id"]);
  ada.close();
  const writer = new TestWriter(ada, draft);
  ada.connect();
  await expect.poll(() => writer.isSettled).toBe(true);
  writer.write(...appendBoardOps(writer, { settings: testSettings }, new Date()).ops);
  await expect.poll(() => writer.isSettled).toBe(true);
  const [day] = boardDays(writer, mainBoard(writer)?.id);
  const wanted = { ...sheet, topic: [":drafts", draft], "request-id": randomUUID(), "day-id": day!.id };
  ada.send(":schedule.call-sheet/create-template", wanted);
  await ada.next(":schedule.call-sheet/template-created");
  const { "script-id": script } = await ada.ask([":draft-infos", draft]);
  return { script, draft, project, dayId: day!.id };
}

async function recovered(client: TestClient, draft: string): Promise<string> {
  const data = encode((await storedDraft(client, draft)).document);
  return String(thenOf(await client.mutate(":backups/recover", { "draft-id": draft, data }))["draft-id"]);
}

const sheetOf = async (client: TestClient, draft: string, dayId: ParagraphId) =>
  dayById(await storedDraft(client, draft), dayId)?.["call-sheet-template-id"];

test.each([
  [
    "a copy of a schedule",
    async ({ script, project }: Original) =>
      (await newScript(ada, { ...project, "script-id": script })).draft,
  ],
  ["a schedule from a backup", ({ draft }: Original) => recovered(ada, draft)],
])("%s has its own call sheets, which outlast the original", async (_, copyOf) => {
  const { dayId, ...schedule } = await original();
  const copy = await copyOf(schedule);
  await ada.mutate(":scripts/delete", { "script-id": schedule.script });
  const id = await sheetOf(ada, copy, dayId);
  expect(await ada.ask([":schedule.call-sheet/info", id])).toMatchObject(sheet);
  const save = { "save-id": randomUUID(), "template-id": id, version: 1, follows: [] };
  ada.send(":schedule.call-sheet/update-template", { ...save, ...sheet, topic: [":drafts", copy] });
  expect(await ada.next(":schedule.call-sheet/template-saved")).toMatchObject({ info: { id } });
});

test("a backup gives no call sheets to those who share only a branch copy", async () => {
  const { draft, dayId } = await original();
  const branch = String(thenOf(await ada.mutate(":drafts/fork", { "draft-id": draft }))["copy-id"]);
  const bob = await signedUp(service, "Bob");
  await share(ada, bob, { "draft-id": branch });
  const id = await sheetOf(bob, await recovered(bob, branch), dayId);
  expect((await bob.query(":schedule.call-sheet/info", id)).status).toBe(404);
});
