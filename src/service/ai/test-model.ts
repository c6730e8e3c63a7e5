import { once } from "node:events";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { json } from "node:stream/consumers";
import { setTimeout as pause } from "node:timers/promises";
import { modelSettingsFrom } from "./model-settings";

export type Asked = {
  readonly model: string;
  readonly messages: readonly { readonly role: string; readonly content: string }[];
  readonly response_format?: unknown;
};

/**
 * A text to stream, a status to refuse with, null to drop the connection, a text whose stream ends too early, one with its
 * sources, one with a pause before each piece, or the seconds that a busy model asks to be left alone.
 */
export type Scripted =
  | string
  | number
  | null
  | { readonly cut: string }
  | { readonly text: string; readonly citations: readonly string[] }
  | { readonly slow: string; readonly pauseMs: number }
  | { readonly busyFor: number };

async function stream(
  response: ServerResponse,
  text: string,
  {
    isWhole = true,
    pauseMs = 0,
    citations,
  }: { readonly isWhole?: boolean; readonly pauseMs?: number; readonly citations?: readonly string[] } = {},
): Promise<void> {
  const send = (choice: object) =>
    response.write(`data: ${JSON.stringify({ choices: [choice], citations })}\n\n`);
  response.writeHead(200, { "content-type": "text/event-stream" });
  for (const content of text.match(/[\s\S]{1,16}/gu) ?? []) {
    if (pauseMs > 0) await pause(pauseMs);
    send({ delta: { content } });
  }
  if (isWhole) send({ delta: {}, finish_reason: "stop" });
  response.end("data: [DONE]\n\n");
}

/** A model server on loopback that answers as a test says. */
export async function testModel(answer: (asked: Asked) => Scripted | Promise<Scripted>) {
  const asked: Asked[] = [];
  const server = createServer(async (request, response) => {
    const question = (await json(request)) as Asked;
    asked.push(question);
    const scripted = await answer(question);
    if (scripted === null) response.destroy();
    else if (typeof scripted === "number") response.writeHead(scripted).end("The provider's own words");
    else if (typeof scripted === "string") await stream(response, scripted);
    else if ("cut" in scripted) await stream(response, scripted.cut, { isWhole: false });
    else if ("text" in scripted) await stream(response, scripted.text, scripted);
    else if ("slow" in scripted) await stream(response, scripted.slow, scripted);
    else response.writeHead(429, { "retry-after": String(scripted.busyFor) }).end();
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  const env = {
    AI_URL: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    AI_MODEL: "scripted",
  };
  return {
    asked,
    /** For a service in a process of its own. */
    env,
    /** For `testService({ model })`. */
    settings: modelSettingsFrom(env, 24_000)!,
    close(): void {
      server.closeAllConnections();
      server.close();
    },
  };
}
