import type { Readable, Writable } from "node:stream";

type Listener = (params: never, sessionId: string | undefined) => void;

/** The browser's control connection: JSON messages, each ended by a zero byte. */
export interface Connection {
  /** Without a session the browser itself is asked. Fails when the browser refuses or is gone. */
  ask<Answer = unknown>(method: string, params?: object, sessionId?: string): Promise<Answer>;
  /** Several listeners of one method are called in their order. */
  on<Params>(method: string, listener: (params: Params, sessionId: string | undefined) => void): void;
  /** Settles when the browser has ended. */
  readonly ended: Promise<void>;
}

type Message = {
  readonly id?: number;
  readonly method?: string;
  readonly params?: unknown;
  readonly sessionId?: string;
  readonly result?: unknown;
  readonly error?: { readonly message: string };
};

class BrowserGoneError extends Error {
  override name = "BrowserGoneError";
}

export function connect(input: Writable, output: Readable): Connection {
  const waiting = new Map<number, { settle(answer: unknown): void; fail(error: Error): void }>();
  const listeners = new Map<string, Listener[]>();
  let lastId = 0;
  let isOpen = true;

  function receive({ id, method, params, sessionId, result, error }: Message): void {
    if (id === undefined) {
      for (const listener of listeners.get(method ?? "") ?? []) listener(params as never, sessionId);
      return;
    }
    const asked = waiting.get(id);
    waiting.delete(id);
    if (error) asked?.fail(new Error(error.message));
    else asked?.settle(result);
  }

  // A message may come in many pieces; they are joined once, at its end.
  let pieces: Buffer[] = [];
  output.on("data", (data: Buffer) => {
    let start = 0;
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      const text = Buffer.concat([...pieces, data.subarray(start, end)]).toString("utf8");
      pieces = [];
      start = end + 1;
      receive(JSON.parse(text) as Message);
    }
    pieces.push(data.subarray(start));
  });

  const ended = new Promise<void>((resolve) => {
    const end = () => {
      if (!isOpen) return;
      isOpen = false;
      for (const { fail } of waiting.values()) fail(new BrowserGoneError("The browser has ended"));
      waiting.clear();
      resolve();
    };
    output.once("close", end).once("error", end);
    input.once("error", end);
  });

  return {
    ask: <Answer>(method: string, params: object = {}, sessionId?: string) =>
      new Promise<Answer>((settle, fail) => {
        if (!isOpen) return fail(new BrowserGoneError("The browser has ended"));
        const id = ++lastId;
        // Safe: the protocol gives each method its answer, which the caller names.
        waiting.set(id, { settle: settle as (answer: unknown) => void, fail });
        input.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
      }),
    on(method, listener) {
      listeners.set(method, [...(listeners.get(method) ?? []), listener as Listener]);
    },
    ended,
  };
}
