import { readFileSync } from "node:fs";
import { join } from "node:path";
import { lookup } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { expect, onTestFinished, test, vi } from "vitest";
import { newScript, signedUp } from "./test-client";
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
    await expect.poll(() => writer.isSettled, { timeout: 20_000 }).toBe(true);
  }
  const reader = new TestWriter(client, writer.draft);
  client.close();
  client.connect();
  await expect.poll(() => reader.isSettled, { timeout: 20_000 }).toBe(true);
  expect(lookup(reader.document!.paragraphs, paragraph)?.content?.t).toBe(typed);
  expect(writer.problems).toEqual([]);
  client.close();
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
