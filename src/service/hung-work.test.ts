import { randomUUID } from "node:crypto";
import { writeFileSync } from "node:fs";
import { afterAll, expect, test, vi } from "vitest";
import { hungWorkFile, nameOfCall } from "./hung-work";
import { hashToken } from "./storage/secrets";
import { typing } from "./test-belongings";
import { field, newScript, signedUp, testService } from "./test-client";

vi.spyOn(console, "error").mockReturnValue();
const service = await testService();
afterAll(() => service.close());

test("what the service hung over is refused when it comes again, and an edit goes into a copy", async () => {
  const ada = await signedUp(service, "Ada");
  const { draft } = await newScript(ada);
  const accountId = String(field(await ada.ask([":current-account"]), "id"));
  const once = randomUUID();
  const create = async (id: string) => (await ada.post("/scripts", {}, { "x-once": id })).status;
  const statusOf = async (query: string) => (await ada.query(query, draft)).status;
  await ada.connected();
  const edit = await typing(ada, draft, "x");
  const envelope = { ...edit, "envelope-id": randomUUID() };

  const now = Date.now();
  const notes = [
    [now, hashToken(once)],
    [now, nameOfCall(accountId, [":snapshots/for-draft", draft])],
    [now - 2 * 3600 * 1000, nameOfCall(accountId, [":drafts", draft])],
    [now, envelope["envelope-id"]],
  ];
  await service.restart(() =>
    writeFileSync(hungWorkFile(service.dataDir), notes.map((note) => `${note.join(" ")}\n`).join("")),
  );
  expect([await create(once), await create(randomUUID())]).toEqual([422, 200]);
  expect([await statusOf(":snapshots/for-draft"), await statusOf(":drafts")]).toEqual([422, 200]);
  await ada.connected();
  ada.send(":editor/opss", envelope);
  await ada.next(":backend/request-fork");
  ada.send(":editor/fork", {
    topic: envelope.topic,
    outbox: { "in-flight": envelope, "base-id": envelope["base-id"] },
  });
  await ada.next(":backend/forked");
  ada.close();
});
