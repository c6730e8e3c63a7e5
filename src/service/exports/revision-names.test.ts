import { randomUUID } from "node:crypto";
import { type Dict, dict, lookup, type Path } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { fileWords } from "@model/files/export-form";
import type { DocumentOperation } from "@model/operations/types";
import type { Snapshot } from "@model/snapshots/snapshots";
import { pagesOfPdf } from "@service/imports/test-files";
import { field, newScript, signedUp, type TestClient, testService, thenOf } from "@service/test-client";
import { afterAll, beforeAll, expect, test } from "vitest";

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
let [script, draft, base, filed] = ["", "", "", ""];

const topic = () => [":drafts", draft];

async function write(text: string): Promise<void> {
  ada.send(":editor/open", { topic: topic(), "open-id": randomUUID() });
  const { data } = await ada.next(":backend/opened");
  const head = lookup(data as Dict<Path, unknown>, topic()) as { document: Document; "change-id": number };
  const id = head.document["paragraph-order"][0]!;
  const op: DocumentOperation = [":change-content", { "paragraph-id": id, change: [{ p: 0, i: text }] }];
  const envelope = { topic: topic(), "envelope-id": randomUUID(), "base-id": head["change-id"] };
  ada.send(":editor/opss", { ...envelope, opss: [[op]] });
  await ada.next(":backend/ack");
}

async function snapshot(info: object): Promise<string> {
  ada.send(":snapshots/create", { topic: topic() });
  const { id } = (await ada.next(":snapshots/added"))["snapshot-record"] as Snapshot;
  await ada.mutate(":snapshots/update-info", { "draft-id": draft, "snapshot-id": id, ...info });
  return id;
}

beforeAll(async () => {
  service = await testService();
  ada = await signedUp(service, "Ada");
  ({ script, draft } = await newScript(ada));
  await ada.connected();
  const revisions = dict([
    ["b2", { id: "b2", label: "Blue 2", color: "blue" }],
    ["p2", { id: "p2", label: "Pink 2", color: "pink" }],
  ]);
  const header = { left: { t: "{{ revision.revision-color }}, {{ collated-revision }}" } };
  const changes = dict<Path, unknown>([
    [[":page"], { "first-header-page": 0, header }],
    [[":production"], { revisions, "revision-order": ["b2", "p2"] }],
  ]);
  await ada.mutate(":scripts/update", { "script-id": script, "info-changes": changes });
  base = await snapshot({ description: "Start", "track?": true });
  await write("RAIN");
  filed = await snapshot({ description: "Sent", "revision-color": "blue", "revision-id": "b2" });
});
afterAll(async () => {
  ada.close();
  await service.close();
});

async function textOf(bytes: ArrayBuffer): Promise<string> {
  return (await pagesOfPdf(new Uint8Array(bytes))).join("\n");
}

async function exported(path: string, settings: object): Promise<string> {
  const request = { format: ":pdf", "title-page?": false, ...settings };
  const { body } = await ada.post(`/drafts/${draft}${path}/export`, request);
  return textOf(await (await fetch(String(field(body, "url")))).arrayBuffer());
}

async function distributed(sender: object = {}): Promise<string> {
  const prepared = thenOf(await ada.mutate(":production.distro/prepare", { "script-id": script, ...sender }));
  const info = await ada.ask([":distros/info", prepared["distro-id"]]);
  const id = field(field(field(info, "info"), "preview"), "export-id");
  const page = await fetch(`${service.url}/distro/${id}`, {
    headers: { cookie: ada.cookie, authorization: `Bearer ${ada.authToken}` },
  });
  return textOf(await page.arrayBuffer());
}

test("each PDF names the revisions that its pages have on the screen", async () => {
  const marks = { "revision-indicators?": true, "change-colors-blue?": true };
  const plain = { "revision-indicators?": false, "change-colors-blue?": false, "change-colors": ":hide" };
  const ofFiled = { ...plain, "tracking-base-id": base, "unmark-ins?": true };
  expect({
    draft: await exported("", marks),
    unmarked: await exported("", plain),
    filed: await exported(`/snapshots/${filed}`, ofFiled),
  }).toEqual({
    draft: expect.stringContaining("Pink 2 Rev., Blue 2 Rev."),
    unmarked: expect.stringContaining("Pink 2 Rev., Blue 2 Rev."),
    filed: expect.stringContaining("Blue 2 Rev., Blue 2 Rev."),
  });
  expect(await distributed()).toContain("Blue 2 Rev., Blue 2 Rev.");
  await write("MORE ");
  expect(await distributed()).toContain("Pink 2 Rev., Pink 2 Rev.");
});

test("the title page of a distribution is in the language of the sender", async () => {
  const words = { ...fileWords, untitled: "Sans titre" };
  expect(await distributed({ words })).toContain("SANS TITRE");
});

test("a filed revision that is recoloured has its new colour in the list and at its changes", async () => {
  const recoloured = dict<Path, unknown>([[[":production", ":revisions", "b2", ":color"], "green"]]);
  await ada.mutate(":scripts/update", { "script-id": script, "info-changes": recoloured });
  const index = await ada.ask([":snapshots/for-draft", draft], [":snapshots", ":drafts", draft]);
  expect(lookup(field(index, "by-id") as Dict<string, Snapshot>, filed)?.["revision-color"]).toBe("green");
});

test("a revision that was filed as white marks nothing as changed, as on the screen", async () => {
  ({ script, draft } = await newScript(ada));
  await write("RAIN");
  const white = await snapshot({ description: "First", "revision-color": "white", "track?": true });
  await write("MORE ");
  const blue = await snapshot({ description: "Second", "revision-color": "blue" });
  const marks = { "revision-indicators?": true, "change-colors-blue?": true, "tracking-base-id": white };
  expect(await exported(`/revisions/${white}`, marks)).not.toContain("*");
  expect(await exported(`/revisions/${blue}`, marks)).toContain("*");
});

test("a revision that was just filed has its pages in the draft and in a distribution, but white has none", async () => {
  ({ script, draft } = await newScript(ada));
  const distro = { "export-settings": { "export-area": "revisions" } };
  await ada.mutate(":scripts/update", { "script-id": script, "info-changes": { distro } });
  const revised = { "export-area": "revisions", "revision-indicators?": true, "change-colors-blue?": true };
  await write("RAIN");
  await snapshot({ description: "First", "revision-color": "white", "track?": true });
  const request = { format: ":pdf", "title-page?": false, ...revised };
  expect((await ada.post(`/drafts/${draft}/export`, request)).status).toBe(422);
  await write("MORE ");
  await snapshot({ description: "Second", "revision-color": "blue", "track?": true });
  expect(await exported("", revised)).toContain("MORE RAIN");
  expect(await distributed()).toContain("MORE RAIN");
});
