import { readFileSync } from "node:fs";
import { join } from "node:path";
import { lookup } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { type Document, mainOrder } from "@model/document/paragraph";
import type { DocumentOperation } from "@model/operations/types";
import { expect, onTestFinished, test, vi } from "vitest";
import { newScript, share, signedUp } from "./test-client";
import { serviceProcess } from "./test-process";
import { TestWriter } from "./test-writer";

test("a service killed while somebody types loses and doubles nothing", async () => {
  const service = await serviceProcess();
  onTestFinished(service.close);
  const client = await signedUp(service, "Ada");
  const writer = new TestWriter(client, (await newScript(client)).draft);
  client.connect();
  await expect.poll(() => writer.isSettled).toBe(true);
  const paragraph = writer.document!["paragraph-order"][1]!;
  let typed = "";
  const type = async (keys: number) => {
    for (let i = 0; i < keys; i++) {
      const key = String.fromCharCode(97 + (typed.length % 26));
      writer.write([":change-content", { "paragraph-id": paragraph, change: [{ p: typed.length, i: key }] }]);
      typed += key;
      if (i % 3 === 0) await new Promise((resolve) => setImmediate(resolve));
    }
  };
  for (let crash = 0; crash < 3; crash++) {
    await type(150);
    const typing = type(100);
    await service.kill();
    await typing;
    await service.startAgain();
    await expect.poll(() => writer.isSettled).toBe(true);
  }
  const reader = new TestWriter(client, writer.draft);
  client.close();
  client.connect();
  await expect.poll(() => reader.isSettled).toBe(true);
  expect(lookup(reader.document!.paragraphs, paragraph)?.content?.t).toBe(typed);
  expect(writer.problems).toEqual([]);
  client.close();
});

test("a word that is replaced in 20,000 texts is replaced once in each, also when the service is killed halfway and others type", async () => {
  const service = await serviceProcess();
  onTestFinished(service.close);
  const [ada, bea] = [await signedUp(service, "Ada"), await signedUp(service, "Bea")];
  const { draft } = await newScript(ada);
  await share(ada, bea, { "draft-id": draft });
  const writers = [new TestWriter(ada, draft), new TestWriter(bea, draft)] as const;
  const areSettled = () => expect.poll(() => writers.every(({ isSettled }) => isSettled)).toBe(true);
  ada.connect();
  await expect.poll(() => writers[0].isSettled).toBe(true);
  const paragraphs = Array.from({ length: 20_000 }, () =>
    newParagraph(":action", { content: { t: "One old man" } }),
  );
  writers[0].write([":insert-paragraphs-after", { path: mainOrder, "after-paragraph-id": null, paragraphs }]);
  await expect.poll(() => writers[0].isSettled).toBe(true);
  bea.connect();
  await areSettled();

  const change = [
    { p: 4, d: "old" },
    { p: 4, i: "new" },
  ];
  writers[0].write(
    ...paragraphs.map(({ id }): DocumentOperation => [":change-content", { "paragraph-id": id, change }]),
  );
  const lines = [paragraphs[0]!.id, paragraphs.at(-1)!.id];
  let typed = 0;
  const isBegun = () =>
    lookup(writers[1].document!.paragraphs, paragraphs[1]!.id)?.content?.t !== "One old man";
  while (!isBegun()) {
    for (const id of lines)
      writers[1].write([":change-content", { "paragraph-id": id, change: [{ p: 11, i: "x" }] }]);
    typed++;
    await new Promise((resolve) => setTimeout(resolve, 5));
  }
  await service.kill();
  await service.startAgain();
  await areSettled();

  const texts = (document: Document | undefined) =>
    paragraphs.map(({ id }) => lookup(document?.paragraphs, id)?.content?.t);
  const expected = paragraphs.map(({ id }) => `One new man${lines.includes(id) ? "x".repeat(typed) : ""}`);
  const stored = (await ada.ask([":drafts", draft]))["document"] as Document;
  for (const document of [stored, ...writers.map((writer) => writer.document)])
    expect(texts(document)).toEqual(expected);
  expect(writers.flatMap(({ problems }) => problems)).toEqual([]);
  ada.close();
  bea.close();
});

test("the last letters still arrive after the application was killed, and a new one can't join its service", async () => {
  const service = await serviceProcess();
  onTestFinished(service.close);
  const client = await signedUp(service, "Ada");
  const { draft } = await newScript(client);
  const writer = new TestWriter(client, draft);
  client.connect();
  await expect.poll(() => writer.isSettled).toBe(true);
  const id = writer.document!["paragraph-order"][1]!;
  const ended = service.orphan();
  await expect
    .poll(() =>
      fetch(`${service.url}/hello`).then(
        () => "answers",
        () => "refuses",
      ),
    )
    .toBe("refuses");
  writer.write([":change-content", { "paragraph-id": id, change: [{ p: 0, i: "!" }] }]);
  await ended;
  await service.startAgain();
  const stored = (await client.ask([":drafts", draft]))["document"] as Document;
  expect(lookup(stored.paragraphs, id)?.content?.t).toBe("!");
  client.close();
});

test("work in the background that fails ends the service for nobody", async () => {
  const failing = `
    import { existsSync, writeFileSync } from "node:fs";
    let round = 0;
    const timer = setInterval(() => {
      if (!existsSync(process.env.DATA_DIR + "/address")) return;
      writeFileSync(process.env.DATA_DIR + "/round", String(++round));
      if (round === 1) Promise.reject(new Error("Expected here"));
      else clearInterval(timer);
    }, 200);`;
  vi.stubEnv("NODE_OPTIONS", `--import=data:text/javascript,${encodeURIComponent(failing)}`);
  onTestFinished(() => void vi.unstubAllEnvs());
  const service = await serviceProcess();
  onTestFinished(service.close);
  await expect.poll(() => readFileSync(join(service.dataDir, "round"), "utf8")).toBe("2");
  expect((await fetch(`${service.url}/hello`)).status).toBe(200);
});
