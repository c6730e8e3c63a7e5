import { lookup } from "@model/data";
import { expect, onTestFinished, test } from "vitest";
import { newScript, signedUp } from "./test-client";
import { serviceProcess } from "./test-process";
import { TestWriter } from "./test-writer";

test("a service killed while somebody types loses and doubles nothing", { timeout: 60_000 }, async () => {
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
