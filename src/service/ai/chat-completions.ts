// A model behind the common chat-completions protocol, on the operator's machine or hosted.
import { setTimeout as pause } from "node:timers/promises";
import type { Message } from "@model/ai/chat";
import { fieldsIn, itemsIn } from "@service/outside/foreign-json";
import { createParser } from "eventsource-parser";
import { type Model, ModelFailure, type ModelRequest, type ModelUse, refusedBy, unreachable } from "./model";

export type ModelSettings = {
  /** Without "/chat/completions". It is the operator's, so it may be a private address. */
  readonly url: string;
  readonly key: string | undefined;
  readonly names: Readonly<Record<ModelUse, string>>;
  readonly contextCharacters: number;
  /** The operator has named a model of its own for research. */
  readonly looksUpSources: boolean;
  /** The model for "/images/generations" at the same address. */
  readonly imageName: string | undefined;
  /** Takes a picture and its description, and answers with an MP4. */
  readonly videoUrl: string | undefined;
};

type Chunk = {
  /** Models that look up their sources list them here, or as annotations. */
  readonly citations?: unknown;
  readonly choices?: readonly {
    readonly delta?: { readonly content?: unknown; readonly annotations?: unknown };
    readonly finish_reason?: unknown;
  }[];
};

const SILENCE_MS = 120_000;
/** A model that repeats itself would go on for ever. */
const LONGEST_ANSWER_MS = 30 * 60_000;
const RETRY_PAUSES_MS = [500, 2000];
const MOST_ANSWER_BYTES = 32_000_000;

/** Some models think aloud first. While they do, there is no answer yet. */
const withoutThoughts = (text: string): string => text.replace(/^\s*<think>[\s\S]*?(?:<\/think>\s*|$)/, "");

/**
 * Some models refuse two messages of one side in a row, as when a command had no answer in words. They are to do only
 * the last one.
 */
function inTurns(messages: readonly Message[]): readonly Message[] {
  const turns: Message[] = [];
  for (const [index, { role, content }] of messages.entries()) {
    const isClosed = role === "user" && messages[index + 1]?.role === role;
    const words = isClosed ? `(This earlier request is closed: ${content})` : content;
    const last = turns.at(-1)?.role === role ? turns.pop() : undefined;
    turns.push({ role, content: last ? `${last.content}\n\n${words}` : words });
  }
  return turns;
}

function post(settings: ModelSettings, request: ModelRequest, signal: AbortSignal): Promise<Response> {
  const { use, system, messages, shape } = request;
  return fetch(`${settings.url}/chat/completions`, {
    method: "POST",
    redirect: "error",
    signal,
    headers: {
      "content-type": "application/json",
      ...(settings.key && { authorization: `Bearer ${settings.key}` }),
    },
    body: JSON.stringify({
      model: settings.names[use],
      stream: true,
      messages: [{ role: "system", content: system }, ...inTurns(messages)],
      ...(shape && {
        response_format: { type: "json_schema", json_schema: { name: "answer", schema: shape } },
      }),
    }),
  });
}

async function accepted(
  settings: ModelSettings,
  first: ModelRequest,
  signal: AbortSignal,
): Promise<Response> {
  const pauses = [...RETRY_PAUSES_MS];
  for (let request = first; ; ) {
    const response = await post(settings, request, signal).catch((error: unknown) => {
      // A connection that drops is soon there again. Who has no model running still hears of it within seconds.
      if (signal.aborted || pauses.length === 0) throw error;
    });
    if (response?.ok) return response;
    await response?.body?.cancel();
    // Not every server knows `response_format`; the prompt names the shape too.
    if (response?.status === 400 && request.shape) request = { ...request, shape: undefined };
    else if (response && ((response.status !== 429 && response.status < 500) || pauses.length === 0))
      throw refusedBy(settings.url, response);
    else await pause(pauses.shift(), undefined, { signal });
  }
}

function sourcesIn({ citations, choices }: Chunk): readonly string[] {
  const annotated = itemsIn(choices?.[0]?.delta?.annotations).map(
    (each) => fieldsIn(fieldsIn(each)["url_citation"])["url"],
  );
  return [...itemsIn(citations), ...annotated].filter((url) => typeof url === "string");
}

/** The text refers to them by their numbers. */
const sourceLines = (urls: ReadonlySet<string>): string =>
  [...urls].map((url, index) => `\n\n[${index + 1}] [${url}](${url})`).join("");

async function readAnswer(
  response: Response,
  { use, onText }: ModelRequest,
  heard: () => void,
): Promise<string> {
  let text = "";
  let finish: unknown;
  const sources = new Set<string>();
  const parser = createParser({
    onEvent({ data }) {
      if (data === "[DONE]") return;
      // Safe: whatever it holds is checked below, and what throws here counts as a cut answer.
      const chunk = JSON.parse(data) as Chunk;
      const choice = chunk.choices?.[0];
      for (const url of sourcesIn(chunk)) sources.add(url);
      if (typeof choice?.delta?.content === "string") text += choice.delta.content;
      finish = choice?.finish_reason ?? finish;
    },
  });
  const decoder = new TextDecoder();
  let bytes = 0;
  for await (const piece of response.body ?? []) {
    heard();
    bytes += piece.length;
    if (bytes > MOST_ANSWER_BYTES) break;
    const before = text;
    parser.feed(decoder.decode(piece, { stream: true }));
    if (text !== before) onText?.(withoutThoughts(text));
  }
  // A stream that the server ends early raises no error.
  if (finish !== "stop") throw new ModelFailure(finish === "content_filter" ? "declined" : "cut");
  return withoutThoughts(text) + (use === "research" ? sourceLines(sources) : "");
}

export const chatCompletions = (settings: ModelSettings): Model => ({
  contextCharacters: settings.contextCharacters,
  async ask(request) {
    const silence = new AbortController();
    const silent = setTimeout(() => silence.abort(), request.timeoutMs ?? SILENCE_MS);
    const timeout = AbortSignal.any([silence.signal, AbortSignal.timeout(LONGEST_ANSWER_MS)]);
    let response: Response | undefined;
    try {
      response = await accepted(settings, request, AbortSignal.any([request.signal, timeout]));
      return await readAnswer(response, request, () => silent.refresh());
    } catch (error) {
      if (request.signal.aborted) throw new ModelFailure("cancelled");
      if (timeout.aborted) throw new ModelFailure("timed out");
      if (error instanceof ModelFailure) throw error;
      throw response ? new ModelFailure("cut") : unreachable(settings.url, error);
    } finally {
      clearTimeout(silent);
    }
  },
});
