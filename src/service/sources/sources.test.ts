import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { encode } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { paragraphById } from "@model/document/paragraph";
import { citedWork, newFootnoteOps, zoteroReference } from "@model/notes/footnotes";
import { bodyOf, notesPath } from "@model/notes/note-ops";
import type { ZoteroBatch } from "@model/notes/types";
import { insertOp } from "@model/outline/beat-ops";
import { GIF } from "@service/imports/test-files";
import { openedDraft } from "@service/notes/test-draft";
import { testService, thenOf } from "@service/test-client";
import { attachment, book, TEST_KEY, testZotero } from "@service/zotero/test-zotero";
import { afterAll, expect, test } from "vitest";
import { pdfOf, riverPdf } from "./test-pdf";

const sentence = "The old bed silts up until the field beside it is the easier way down, said the géologue. ";
const article = `<html><head><title>How rivers move</title><meta name="author" content="Tom Reed">
<meta property="article:published_time" content="2021-05-06T10:00:00Z"></head><body><nav>Home</nav>
<article><p>${sentence.repeat(4)}</p><figure><img src="bed.gif" alt="A map"><figcaption><p>The old bed</p></figcaption></figure>
<p><img src="/gone.png" alt="Sheep"><img src="/dot.gif" width="1" height="1"></p><script>alert(1)</script><p>Second <b>part</b> of <img src="/v.svg" alt="v=2" style="width:5ex;height:2.1ex">. ${sentence}</p></article></body></html>`;
const bareArticle = article.replace(/<\/?(html|head|body)>/g, "");

const asked: unknown[] = [];
const web = createServer(({ url }, response) => {
  asked.push(url);
  if (url === "/never") return;
  if (url === "/bed.gif") return void response.writeHead(200, { "content-type": "image/gif" }).end(GIF);
  if (url === "/gone.png") return void response.writeHead(404).end();
  response
    .writeHead(200, { "content-type": "text/html; charset=iso-8859-1" })
    .end(Buffer.from(url === "/bare" ? bareArticle : article, "latin1"));
});
await once(web.listen(0, "127.0.0.1"), "listening");
const site = `http://127.0.0.1:${(web.address() as AddressInfo).port}`;
const zotero = await testZotero([book("B", "Hale", "Floods"), attachment("A", "B")]);
const service = await testService({ reachablePrivateAddresses: ["127.0.0.1"], zotero: { url: zotero.url } });
const ada = await openedDraft(service, "Ada");
afterAll(async () => {
  ada.client.close();
  web.closeAllConnections();
  await Promise.all([service.close(), web.close(), zotero.close()]);
});

async function upload(content: Buffer, id = randomUUID()) {
  const body = new FormData();
  body.set("file", new File([new Uint8Array(content)], "river.pdf"));
  body.set(
    "body-params",
    encode({ mutation: [":sources/upload", { "draft-id": ada.draft, "source-id": id }] }),
  );
  const { csrfToken, cookie, authToken } = ada.client;
  const headers = { "x-csrf-token": csrfToken, cookie, authorization: `Bearer ${authToken}` };
  return { id, status: (await fetch(`${service.url}/data`, { method: "POST", headers, body })).status };
}

async function contentOf(id: string) {
  await expect.poll(() => ada.note(id)?.source && !ada.note(id)?.source?.["processing?"]).toBe(true);
  return ada.note(ada.note(id)?.source?.["content-id"]);
}

function link(url: string, writer = ada): string {
  const id = randomUUID();
  writer.client.send(":ai.import-url/start", { topic: writer.topic, "source-id": id, url });
  return id;
}

test("a PDF becomes a source whose paragraphs know their pages", async () => {
  const { id } = await upload(riverPdf);
  const content = await contentOf(id);
  expect(bodyOf(ada.state(), content!.id).map(({ page, content: text }) => [page, text?.t])).toEqual([
    [1, "Rivers move slowly. The channel was not abandoned in any one flood. It carried less each winter."],
    [1, "Then it carried sheep."],
    [2, "The survey of 1788 was right about its own day."],
  ]);
  expect(content?.metadata).toMatchObject({ csljson: { author: [{ family: "Harrow" }] } });
  expect(ada.note(id)?.title?.t).toBe("Channel Change");
  expect((await upload(riverPdf, id)).status).toBe(422);
  expect((await upload(Buffer.from("Plain words"))).status).toBe(422);
});

test.each([
  ["a scan", pdfOf([[]]), "no text"],
  ["a damaged file", Buffer.from("%PDF-1.4 and nothing"), "damaged"],
  ["too long a book", pdfOf(Array(1001).fill(["Page"])), "more than 1,000 pages"],
])(
  "%s fails, and the writer is told why",
  async (_, file, reason) => {
    const { id } = await upload(file);
    expect(await contentOf(id)).toBeUndefined();
    expect(ada.note(id)?.source?.["failed?"]).toBe(true);
    expect((await ada.client.next(":sources/upload-failed"))["reason"]).toContain(reason);
  },
  60_000,
);

test.each(["/rivers", "/bare"])(
  "of the web page %s the article is kept, with its pictures",
  async (path) => {
    const content = await contentOf(link(`${site}${path}`));
    expect(ada.texts(content?.id)).toEqual([
      sentence.repeat(4).trim(),
      "The old bed",
      "Sheep",
      `Second part of v=2. ${sentence.trim()}`,
    ]);
    const [, map, sheep] = bodyOf(ada.state(), content!.id);
    expect(map).toMatchObject({ kind: ":image", "dims-px": [1, 1], "image-id": expect.any(String) });
    expect(sheep).toMatchObject({ kind: ":image", "source-url": `${site}/gone.png` });
    expect(await ada.client.next(":ai.import-url/images-failed")).toMatchObject({ "image-count": 1 });
    expect(asked).not.toContain("/dot.gif");
    expect(content?.metadata).toMatchObject({
      csljson: {
        title: "How rivers move",
        author: [{ family: "Reed" }],
        issued: { "date-parts": [[2021, 5, 6]] },
      },
    });
  },
  60_000,
);

test("a private address is never asked", async () => {
  const closed = await testService();
  const eve = await openedDraft(closed, "Eve");
  for (const url of [`${site}/private`, "file:///etc/passwd"]) {
    link(url, eve);
    const { reason, refusal } = await eve.client.next(":ai.import-url/failed");
    expect(reason ?? refusal).toBeTruthy();
  }
  expect(asked).not.toContain("/private");
  eve.client.close();
  await closed.close();
});

test("an attachment is cited as the work that it hangs on, and its download gets no key", async () => {
  await ada.client.mutate(":zotero/setup-with-key", { "user-key": "7", "api-key": TEST_KEY });
  await ada.client.mutate(":zotero/sync", { "last-version": 0 });
  const id = randomUUID();
  await ada.client.mutate(":sources/import-zotero-item", {
    "draft-id": ada.draft,
    "source-id": id,
    "zotero-key": "A",
  });
  expect(await contentOf(id)).toMatchObject({ title: { t: "Floods" }, "zotero-item": { key: "A" } });
  expect(zotero.asked.at(-1)).toEqual({ path: "/storage", key: undefined });
});

test("what is corrected in Zotero changes wherever a draft cites it, once, and stays cited there", async () => {
  const id = randomUUID();
  let known: Partial<ZoteroBatch> = {};
  const sync = async () => {
    const at = { "connection-id": known.connection?.id, "last-version": known.version ?? 0 };
    known = thenOf(await ada.client.mutate(":zotero/sync", { ...at, "draft-id": ada.draft }))[
      "batch"
    ] as ZoteroBatch;
  };
  await sync();
  const [old, corrected] = ["Floods", "Great floods"].map((title, k) => book("C", "Hale", title, 3 + k));
  Object.assign(zotero.library, { version: 3, items: [old, { ...attachment("D", "C"), version: 3 }] });
  await sync();
  const reference = zoteroReference({ ...old!, key: "C" });
  ada.writer.write(...newFootnoteOps([reference]).ops);
  await ada.settled();
  await ada.client.mutate(":sources/import-zotero-item", {
    "draft-id": ada.draft,
    "source-id": id,
    "zotero-key": "D",
  });
  const content = await contentOf(id);
  const cited = () =>
    [reference, content].map((each) => citedWork(paragraphById(ada.state(), each?.id) ?? {}) as object);
  expect(cited()).toEqual([old!.csljson, old!.csljson]);

  Object.assign(zotero.library, { version: 4, items: [corrected] });
  await sync();
  await expect.poll(cited).toEqual([corrected!.csljson, corrected!.csljson]);
  const { changeId } = ada.writer;
  Object.assign(zotero.library, { version: 5, items: [], deleted: ["C"] });
  await sync();
  await sync();
  ada.writer.write(...newFootnoteOps([]).ops);
  await ada.settled();
  expect(ada.writer.changeId).toBe(changeId + 1);
  expect(cited()).toEqual([corrected!.csljson, corrected!.csljson]);
});

test("a source that undo brings back after its import has given up shows as failed", async () => {
  const note = newParagraph(":document/note", {
    title: { t: "Rivers" },
    "note-type": ":source",
    source: { "source-type": ":file", "processing?": true },
  });
  ada.writer.write(insertOp(notesPath, null, [note]));
  await expect
    .poll(() => ada.note(note.id)?.source)
    .toEqual({
      "source-type": ":file",
      "failed?": true,
    });
});

test("an import that a restart cuts off shows as failed", async () => {
  const id = link(`${site}/never`);
  await ada.client.next(":ai.import-url/started");
  link(`${site}/second`);
  await ada.client.next(":ai.import-url/running");
  await expect.poll(() => asked).toContain("/never");
  await service.restart();
  await expect.poll(() => ada.note(id)?.source?.["failed?"]).toBe(true);
});
