/*
 * Opens data folders left by other versions of the service. The first test starts a service on a
 * copy of a stored folder, signs in two people, reads the old records, asks each listed query with
 * many arguments, and then writes with newer features. Its steps build on each other: the sockets
 * open before anything is typed or commented, and the error log is judged last. The second test
 * raises the version number in a database and expects the store to refuse it without touching a
 * byte.
 */
import { cpSync, mkdtempSync, readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { lookup } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { log } from "@service/log";
import { servedIds } from "@service/requests/registry";
import { field, TestClient, testService } from "@service/test-client";
import { TestWriter } from "@service/test-writer";
import Database from "libsql";
import { expect, onTestFinished, test, vi } from "vitest";
import { openStore } from "./store";
import { testFolder } from "./test-store";

/**
 * Serves both as one argument with all the keys and, through its values, as single ids. An id
 * therefore also reaches queries that are meant for another kind of record.
 */
const ids = {
  "project-id": "jbwgn3wmzn7fj2hh",
  "folder-id": "3v5ybn3fm6qefdqn",
  "script-id": "hwugdef5u7xhcwu6",
  "draft-id": "5i48zivuv5rnx8rw",
  "snapshot-id": "gji9drxku25ub38t",
  "account-id": "jz4pen7rek3acnpd",
};
const copy = "gsiwgmx2yh3vtye7";
const bosDraft = "w3ghmhczixmhjt86";
const archived = "phu6jb92kqeuz7rn";
const invitation = "mDE27h2imxgmaXJA-Jd6o9VC";

/**
 * Goes by the paragraph order, not by the order of the keys. A paragraph that is missing or has
 * empty text gives nothing, so the expected lists show only those with text.
 */
const textsOf = (document: unknown): (string | undefined)[] => {
  const { paragraphs, "paragraph-order": order } = document as Document;
  return order.flatMap((id) => lookup(paragraphs, id)?.content?.t || []);
};

/**
 * The name is put in lower case for the email but not for the password, so the capital letter in
 * "Ada" matters.
 */
async function signedIn(url: string, name: string): Promise<TestClient> {
  const client = new TestClient(url);
  await client.hello();
  const email = `${name.toLowerCase()}@example.com`;
  const login = await client.post("/login", { email, password: `${name}-secret` });
  client.authToken = field(login.body, "token") as string;
  return client;
}

/**
 * "folder-of-2026-12" was written by Ada and Bo with a version that had documents, projects, snapshots, copies
 * and sharing, but no comments, reviews, statuses, templates or schedules.
 */
test("an old data folder opens with everything in it, and takes the work of newer features", async () => {
  // Set before the service starts, so that errors logged while the folder is opened count too.
  const failures = vi.spyOn(log, "error");
  const dataDir = mkdtempSync(join(tmpdir(), "service-"));
  // The service writes into its folder. Without a copy, one run would change what the next one
  // starts from.
  cpSync(join(import.meta.dirname, "folder-of-2026-12"), dataDir, { recursive: true });
  const service = await testService({ dataDir });
  onTestFinished(service.close);
  const [ada, bo] = [await signedIn(service.url, "Ada"), await signedIn(service.url, "Bo")];
  const textsIn = async (draft: string) => textsOf((await ada.ask([":drafts", draft]))["document"]);

  expect(await ada.ask([":projects", ids["project-id"]])).toMatchObject({ name: "Birds", role: "owner" });
  expect(await ada.ask([":scripts", ids["script-id"]])).toMatchObject({ title: "Herons", role: "owner" });
  expect(await ada.ask([":scripts", archived])).toMatchObject({ title: "Old nest", "archived?": true });
  expect(await bo.ask([":scripts", ids["script-id"]])).toMatchObject({ role: "comment" });
  expect(await textsIn(ids["draft-id"])).toEqual(["At the lake", "A heron waits. It leaves."]);
  expect(await textsIn(copy)).toEqual(["Early At the lake", "A heron waits. It leaves."]);
  const snapshot = await ada.ask([":snapshot-data", ids], [":snapshot-data", ids["snapshot-id"]]);
  // The draft also has "It leaves." at this point, so a snapshot that was answered with the
  // current text would fail here.
  expect(textsOf(snapshot["document"])).toEqual(["At the lake", "A heron waits."]);
  expect(await ada.ask([":invitations/by-token", invitation])).toMatchObject({ id: "9aqptkh4i3b75tdm" });
  const { "image-id": picture } = await ada.ask([":account-info", ids["account-id"]]);
  // A plain fetch, without the client's token.
  const sent = await fetch(`${service.url}/profiles/${ids["account-id"]}/${picture}`);
  expect(sent.headers.get("content-type")).toBe("image/png");

  // Records without the fields that came later are no reason to fail.
  for (const id of servedIds().queries.filter((each) => !each.endsWith("/by-token")))
    for (const argument of [undefined, ids, ...Object.values(ids)])
      expect((await ada.query(id, argument)).status, id).toBeLessThan(500);

  const writer = new TestWriter(ada, bosDraft);
  ada.connect();
  // Until the writer has settled, its document may not be there, and the next line relies on it.
  await expect.poll(() => writer.isSettled).toBe(true);
  const paragraph = writer.document!["paragraph-order"].at(-1)!;
  writer.write([":change-content", { "paragraph-id": paragraph, change: [{ p: 0, i: "An owl calls." }] }]);
  // The change must have arrived before the sockets close, or the last reading of the draft could
  // miss it.
  await expect.poll(() => writer.isSettled).toBe(true);
  const review = { "draft-id": ids["draft-id"], "full?": true, context: "Birds?" };
  const status = { "script-id": ids["script-id"], step: ":writing" };
  for (const mutation of [
    [":reviews/create", review],
    [":scripts/set-status", status],
  ])
    expect((await ada.mutate(...mutation)).status, String(mutation[0])).toBe(200);
  await bo.connected();
  const topic = [":drafts", ids["draft-id"]];
  bo.send(":editor/comment-new", { id: crypto.randomUUID(), topic, content: { t: "Which lake?" } });
  // Waits until the comment has come back before the clients are closed.
  await bo.next(":backend/comments");
  for (const client of [ada, bo]) client.close();
  expect(await textsIn(bosDraft)).toEqual(["An owl calls."]);
  // Finds failures that no answer above has shown, such as those in work behind a request.
  expect(failures).not.toHaveBeenCalled();
});

test("a folder in which a newer version has written is refused, and left as it was", () => {
  // Its name doesn't count for what is wrong with it.
  const folder = join(testFolder(), "busy");
  // Makes a sound database first, so that the version number is the only thing wrong with it.
  openStore(folder).close();
  const file = join(folder, "service.db");
  const database = new Database(file);
  database.exec("PRAGMA user_version=1000");
  database.close();
  // Read after the database is closed, so that the comparison starts from a file nobody is writing
  // to.
  const before = readFileSync(file);
  expect(() => openStore(folder)).toThrow("A newer version has written in the data folder");
  expect(readFileSync(file)).toEqual(before);
});
