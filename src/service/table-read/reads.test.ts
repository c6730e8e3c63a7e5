import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { json } from "node:stream/consumers";
import { newParagraph } from "@model/document/new-paragraph";
import { mainOrder } from "@model/document/paragraph";
import { insertOp } from "@model/outline/beat-ops";
import { REFUSED_CLIP_PATH } from "@model/table-read/reading";
import type { Settings } from "@service/settings";
import { mailsTo, newScript, signedUp, type TestClient, testService } from "@service/test-client";
import { expect, onTestFinished, test, vi } from "vitest";
import { piecesOf } from "./clips";

vi.setConfig({ testTimeout: 120_000 });

async function scriptOf(texts: readonly string[], settings: Partial<Settings> = {}) {
  const service = await testService(settings);
  onTestFinished(service.close);
  return { service, ...(await scriptOfOne(await signedUp(service, "Ada"), texts)) };
}

async function scriptOfOne(ada: TestClient, texts: readonly string[]) {
  onTestFinished(() => ada.close());
  await ada.connected();
  const topic = [":drafts", (await newScript(ada)).draft];
  const lines = texts.map((t) => newParagraph(":action", { content: { t } }));
  const base = (await ada.ask(topic))["change-id"];
  ada.send(":editor/opss", {
    topic,
    "envelope-id": randomUUID(),
    "base-id": base,
    opss: [[insertOp(mainOrder, null, lines)]],
  });
  await ada.next(":backend/ack");
  const request = { topic, "paragraph-ids": lines.map(({ id }) => id) };
  /** The first clip of a process waits for the engine to be bundled. */
  async function generate() {
    ada.send(":table-read/generate", request);
    const answers = () =>
      ada.received.filter(([id]) => id.startsWith(":table-read/")).map(([, answer]) => answer);
    await expect.poll(answers, { timeout: 90_000 }).toHaveLength(texts.length);
    return answers();
  }
  return { ada, topic, request, generate };
}

test("the built-in voices leave out another script, and clips are no edit", async () => {
  const { service, ada, topic, request, generate } = await scriptOf(["...", "Привет, мир"]);
  const editedAt = (await ada.ask(topic))["last-edited-at"];
  expect(await generate()).toMatchObject([
    { audios: [{ "audio-id": expect.any(String) }] },
    { message: "The built-in voices read English only.", "goes-on?": true },
  ]);
  expect((await ada.ask(topic))["last-edited-at"]).toEqual(editedAt);
  ada.send(":table-read/read-through", request);
  await expect
    .poll(() => mailsTo(service.dataDir, "ada@example.com").at(-1))
    .toContain("Paragraphs left out: 1. The built-in voices read English only.");
});

/** A tenth of a second of silence at 24 kHz. */
const wav = Buffer.concat([
  Buffer.from(
    "524946460000000057415645666d74201000000001000100c05d000080bb0000020010006461746100000000",
    "hex",
  ),
  Buffer.alloc(4800),
]);

/** A speech server of which a test sees what it is asked to read. */
async function speechServer(onInput: (input: string) => void = () => {}): Promise<Partial<Settings>> {
  const server = createServer(async (request, response) => {
    const { input } = (await json(request)) as { input: string };
    onInput(input);
    if (input === "Rude") response.writeHead(400).end("content_policy_violation");
    else response.end(wav);
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void server.close());
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return { speech: { url, model: "m", key: "k", voices: ["a:male"] } };
}

test("one line waits for no long paragraph of somebody else's", async () => {
  const inputs: string[] = [];
  const { service, ada, request } = await scriptOf(
    ["A sentence. ".repeat(20_000)],
    await speechServer((input) => inputs.push(input)),
  );
  const { generate } = await scriptOfOne(await signedUp(service, "Eve"), ["Mine."]);
  ada.send(":table-read/generate", request);
  await expect.poll(() => inputs.length, { timeout: 90_000 }).toBeGreaterThan(0);
  await generate();
  expect(inputs.indexOf("Mine.")).toBeLessThan(30);
  await ada.next(":table-read/audios-ready");
  expect(inputs.length).toBeGreaterThan(60);
});

test("a speech server reads any language, and what it won't read gets the fixed clip", async () => {
  const { service, generate } = await scriptOf(["Привет", "Rude"], await speechServer());
  expect(await generate()).toMatchObject([
    { audios: [{ "refused?": false }] },
    { audios: [{ "refused?": true }] },
  ]);
  expect((await fetch(service.url + REFUSED_CLIP_PATH)).headers.get("content-type")).toBe("audio/mpeg");
});

test("a long text is cut at sentences, and nothing is lost", () => {
  const text = `${"One sentence here. ".repeat(300)}${"x".repeat(5000)}`;
  const pieces = piecesOf(text);
  expect(pieces.join("")).toBe(text);
  expect(pieces[0]).toMatch(/here\. $/);
  expect(Math.max(...pieces.map(({ length }) => length))).toBeLessThanOrEqual(4000);
});
