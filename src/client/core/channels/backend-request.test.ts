import { decode, encode, keywordOf } from "@model/data";
import { expect, test } from "vitest";
import type { AppEvent } from "../loop/events";
import { backendRequest, type HttpRequest } from "./backend-request";

const named = (id: string, payload?: object): AppEvent => [keywordOf(id), payload] as unknown as AppEvent;
const then = named("done", { kept: 1, reply: "old" });
const onError = named("failed");

/** Sends a request that gets the given answer; gives the events that follow and the request as it was sent. */
async function ask(request: Partial<HttpRequest>, status = 200, answer: unknown = null, tokens = true) {
  const events: AppEvent[] = [];
  let sent: { address: string; options: RequestInit } | undefined;
  await backendRequest(
    {
      fetch: async (address, options) => {
        sent = { address: String(address), options: options! };
        if (status === 0) throw new TypeError("Failed to fetch");
        return new Response(typeof answer === "string" ? answer : encode(answer), { status });
      },
      url: (path) => `https://service${path}`,
      version: "1.0",
      csrfToken: () => "csrf",
      authToken: () => (tokens ? "auth" : null),
      dispatch: (event) => void events.push(event),
    },
    { uri: "/data", then, "on-error": onError, ...request },
  );
  return { events, ...sent!, headers: new Headers(sent!.options.headers) };
}

test("a success adds its answer to the caller's event", async () => {
  const { events, address, options, headers } = await ask({ method: ":post", params: { a: 1 } }, 200, {
    id: "x",
  });
  expect(events).toEqual([[":done", { kept: 1, reply: { id: "x" } }]]);
  expect([address, options.method, decode(String(options.body))]).toEqual([
    "https://service/data",
    "POST",
    { a: 1 },
  ]);
  expect([...headers]).toEqual([
    ["authorization", "Bearer auth"],
    ["content-type", "application/transit+json"],
    ["x-app-version", "1.0"],
    ["x-csrf-token", "csrf"],
    ["x-once", expect.stringMatching(/^[\w-]{36}$/)],
  ]);
});

const upgrade = { "upgrade-required?": true, "upgrade-reason": "old" };
const alert = { kind: ":error", message: "No" };

test.each<[string, number, unknown, readonly string[]]>([
  ["an upgrade stands alone", 400, upgrade, [":backend/force-upgrade"]],
  ["a stale token is renewed", 403, null, [":login/hello"]],
  [
    "a forced logout comes before a topic",
    401,
    { "force-logout?": true, transition: [":desk"] },
    [":logout"],
  ],
  [
    "a topic replaces the caller's event",
    500,
    { transition: [":desk"], alert },
    [":transition", ":notifications/show"],
  ],
  ["an alert comes beside it", 422, { alert }, [":failed", ":notifications/show"]],
  ["no connection", 0, null, [":failed"]],
  ["an unreadable success is a failure", 200, "<html>", [":failed"]],
  ["a proxy's error page", 502, "<html>", [":failed"]],
])("%s", async (_, status, answer, ids) => {
  const { events } = await ask({}, status, answer);
  expect(events.map(([id]) => id)).toEqual(ids);
});

test("a request refused for its token can be sent again as it was written", async () => {
  const request = { uri: "/data", method: ":post", params: { a: 1 }, then } as const;
  const { events } = await ask(request, 403);
  expect(events[0]?.[1]).toEqual({
    redo: { ...request, "on-error": onError, once: expect.any(String) },
    "on-error": [":failed", { reply: { status: 403, response: null, "status-text": "" } }],
    "csrf-token": "csrf",
  });
});

test("another host learns nothing of the session and can't steer the client", async () => {
  const request = { uri: "https://other/x?y=1", "external?": true, headers: { "X-Own": "1" } };
  const { events, address, headers } = await ask(request, 500, { "force-logout?": true });
  expect([address, [...headers]]).toEqual(["https://other/x?y=1", [["x-own", "1"]]]);
  expect(events.map(([id]) => id)).toEqual([":failed"]);
});

test("a file that a proxy refuses is called too large", async () => {
  const { events } = await ask({ method: ":post", file: new Blob(["a"]) }, 413, "<h1>413</h1>");
  const response = { "backend.mutations/error": "This file is too large." };
  expect(events).toMatchObject([[":failed", { reply: { response } }]]);
});

test("a file travels with its parameters; a signed-out client sends no bearer", async () => {
  const file = new Blob(["picture"]);
  const { options, headers } = await ask({ method: ":post", file, params: { a: 1 } }, 200, null, false);
  const form = options.body as FormData;
  expect([...form.keys()]).toEqual(["file", "body-params"]);
  expect(decode(String(form.get("body-params")))).toEqual({ a: 1 });
  expect(headers.has("Authorization")).toBe(false);
  expect(headers.get("X-CSRF-Token")).toBe("csrf");
});

test.each<[string, Partial<HttpRequest>, readonly string[]]>([
  ["an action is sent under one id until it is answered", {}, ["a", "a", "a"]],
  ["a question is asked once", { params: { query: [":desk"] } }, ["none"]],
  ["so is what does no harm twice", { "gives-up?": true }, ["a"]],
])("without an answer %s", async (_, request, ids) => {
  const sent: string[] = [];
  const events: AppEvent[] = [];
  let line = new AbortController();
  await backendRequest(
    {
      fetch: async (_, options) => {
        sent.push(new Headers(options?.headers).get("x-once") ?? "none");
        if (sent.length === 2) {
          // The answer has gone down with the line, and nothing tells of it until there is a new one.
          const last = line;
          line = new AbortController();
          setTimeout(() => last.abort());
          await new Promise((_, fail) => options?.signal?.addEventListener("abort", fail));
        }
        if (sent.length < 3) throw new TypeError("Failed to fetch");
        return new Response(encode({ id: "x" }));
      },
      url: (path) => path,
      version: "1.0",
      csrfToken: () => "csrf",
      authToken: () => "auth",
      dispatch: (event) => void events.push(event),
      line: { signal: () => line.signal, nextTry: async () => true },
    },
    { uri: "/data", method: ":post", then, "on-error": onError, ...request },
  );
  expect(sent.map((id) => (id === sent[0] && id !== "none" ? "a" : id))).toEqual(ids);
  expect(events.map(([id]) => id)).toEqual([ids.length === 3 ? ":done" : ":failed"]);
});
