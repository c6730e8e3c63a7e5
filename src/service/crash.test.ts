import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import { lookup } from "../data";
import { newScript, signedUp } from "./test-client";
import { TestWriter } from "./test-writer";

const dataDir = mkdtempSync(join(tmpdir(), "service-"));
let child: ChildProcess;

async function start(port = "0"): Promise<string> {
  child = spawn(process.execPath, ["--import", "tsx", join(import.meta.dirname, "main.ts")], {
    env: { ...process.env, PORT: port, DATA_DIR: dataDir },
    stdio: ["ignore", "pipe", "inherit"],
  });
  const [output] = (await once(child.stdout!, "data")) as [Buffer];
  return /http:\S+/.exec(output.toString())![0];
}

async function kill(): Promise<void> {
  const ended = once(child, "exit");
  child.kill("SIGKILL");
  await ended;
}

afterEach(async () => {
  if (child.exitCode === null && child.signalCode === null) await kill();
  rmSync(dataDir, { recursive: true, force: true });
});

test("a service killed while somebody types loses and doubles nothing", { timeout: 60_000 }, async () => {
  const url = await start();
  const client = await signedUp({ url, dataDir }, "Ada");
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
    await kill();
    await typing;
    await start(new URL(url).port);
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
