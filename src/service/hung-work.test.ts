/*
 * Plays a service that was ended while it hung: notes of hung work are written into its data
 * folder during a restart, and then the same work comes again. Calls, requests with an id of their
 * own and messages over the socket are each tried. At the end, typing that can't get through is
 * moved to a copy, and only the part that hung is missing there.
 */
import { randomUUID } from "node:crypto";
import { writeFileSync } from "node:fs";
import { encode } from "@model/data";
import { type Document, orderParagraphs } from "@model/document/paragraph";
import { afterAll, expect, test, vi } from "vitest";
import { HUNG_BEFORE, hungWorkFile, nameOfCall } from "./hung-work";
import { hashToken } from "./storage/secrets";
import { typing } from "./test-belongings";
import { field, newScript, signedUp, testService } from "./test-client";

vi.spyOn(console, "error").mockReturnValue();
const service = await testService();
afterAll(() => service.close());

test("what the service hung over is refused when it comes again, and the rest of what was typed gets through", async () => {
  const ada = await signedUp(service, "Ada");
  const { draft } = await newScript(ada);
  const accountId = String(field(await ada.ask([":current-account"]), "id"));
  const once = randomUUID();
  // The same request can be sent under different ids, so a refusal can be traced to the id.
  const create = async (id: string) => (await ada.post("/scripts", {}, { "x-once": id })).status;
  const statusOf = async (query: string) => (await ada.query(query, draft)).status;
  await ada.connected();
  const edit = await typing(ada, draft, "x");
  const envelope = { ...edit, "envelope-id": randomUUID() };
  const message = { topic: edit.topic, "open-id": randomUUID() };

  const now = Date.now();
  const action = [":projects/create", { name: "x" }] as const;
  // Each note is a time and a name, and the names are made in different ways: a hash of account
  // and call, a hash of the request's id, the envelope's id as it is, or a hash of the typed ops.
  const notes = [
    [now, nameOfCall(accountId, action)],
    [now, hashToken(once)],
    [now, nameOfCall(accountId, [":snapshots/for-draft", draft])],
    [now - 2 * 3600 * 1000, nameOfCall(accountId, [":drafts", draft])],
    [now, envelope["envelope-id"]],
    [now, hashToken(encode(edit.opss[0]))],
    [now, nameOfCall(accountId, [":editor/open", message])],
  ];
  // The file has to be written within the restart, as the notes are read only when the service
  // starts.
  await service.restart(() =>
    writeFileSync(hungWorkFile(service.dataDir), notes.map((note) => `${note.join(" ")}\n`).join("")),
  );
  expect((await ada.mutate(...action)).status).toBe(422);
  expect([await create(once), await create(randomUUID())]).toEqual([422, 200]);
  expect([await statusOf(":snapshots/for-draft"), await statusOf(":drafts")]).toEqual([422, 200]);
  await ada.connected();
  ada.send(":editor/open", message);
  expect(await ada.next(":notifications/show")).toMatchObject({ message: HUNG_BEFORE });
  ada.send(":editor/opss", envelope);
  await ada.next(":backend/request-fork");
  const { opss: buffer, "base-id": base } = await typing(ada, draft, "y");
  // The "x" that hung is still in flight and the "y" waits behind it. The ops of "x" are known by
  // their hash, so the fork drops them, and the copy reads "y".
  const outbox = { "in-flight": envelope, buffer, "base-id": base };
  ada.send(":editor/fork", { topic: envelope.topic, outbox });
  const { "draft-id": copy } = await ada.next(":backend/forked");
  const { document } = await ada.ask([":drafts", copy]);
  const [first] = orderParagraphs({ document: document as Document });
  expect(first?.content?.t).toBe("y");
  ada.close();
});
