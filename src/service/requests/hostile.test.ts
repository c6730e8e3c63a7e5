import { randomUUID } from "node:crypto";
import { dict, setOf } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { log } from "@service/log";
import { randomToken } from "@service/storage/secrets";
import { field, newScript, share, signedUp, TestClient, testService } from "@service/test-client";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { serveRoute } from "./registry";
import { receive } from "./request-checks";

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
beforeAll(async () => {
  service = await testService();
  ada = await signedUp(service, "Ada");
  await ada.connected();
});
afterAll(async () => {
  ada.close();
  await service.close();
});

async function visitor(): Promise<TestClient> {
  const client = new TestClient(service.url);
  await client.hello();
  return client;
}

async function openScript() {
  const { draft } = await newScript(ada);
  const { document, "change-id": head } = await ada.ask([":drafts", draft]);
  const topic = [":drafts", draft];
  const send = (operation: unknown, base = head) =>
    ada.send(":editor/opss", { topic, "envelope-id": randomUUID(), "base-id": base, opss: [[operation]] });
  return { topic, send, head: head as number, id: (document as Document)["paragraph-order"][0]! };
}

const many = <Item>(count: number, item: (k: number) => Item) =>
  Array.from({ length: count }, (_, k) => item(k));

test.each([
  ["members of one hash", ["~#set", many(1000, (k) => [k, 31 * (1000 - k)])]],
  ["keys of one hash", ["~#cmap", many(1000, (k) => [[k, 31 * (1000 - k)], 1]).flat()]],
  [
    "a long key and its code over and over",
    [["^ ", "k".repeat(10_000), 1], ...many(1000, () => ["^ ", "^0", 1])],
  ],
])("a text with %s is refused", (_, json) => {
  expect(() => receive(JSON.stringify(json))).toThrow("400");
});

test("a visitor's body is small, except for work that is handed over", async () => {
  const client = await visitor();
  const words = "word ".repeat(100_000);
  expect((await client.post("/data", { query: [":invitations/by-token", words] })).status).toBe(413);
  expect((await client.post("/wips", { wips: words })).status).toBe(200);
});

test("an address that nobody confirmed keeps nothing, and gives the next who names it nothing", async () => {
  const first = await visitor();
  first.authToken = field(
    (await first.post("/signup", { email: "eve@example.com" })).body,
    "token",
  ) as string;
  expect((await first.post("/scripts")).status).toBe(422);
  expect((await first.mutate(":accounts/set-avatar")).status).toBe(422);
  await share(ada, first, { "script-id": (await newScript(ada)).script });
  const { status, body } = await (await visitor()).post("/signup", { email: "eve@example.com" });
  expect([status, field(body, "token")]).toEqual([422, undefined]);
});

test("nothing is stored that a co-writer couldn't send back, and what can't be read is answered", async () => {
  const { send, id } = await openScript();
  const nested = (depth: number): unknown => (depth === 0 ? 1 : setOf([nested(depth - 1)]));
  const setting = (depth: number) => [
    ":set-fields",
    { "paragraph-id": id, to: dict([[many(15, () => ":x"), nested(depth)]]) },
  ];
  send(setting(45));
  await ada.next(":backend/request-fork");
  send(setting(70));
  expect(await ada.next(":backend/crashed")).toEqual({ "crash-reason": "unreadable-message" });
});

test("edits that would take minutes to rebase become a copy", async () => {
  const { send, id } = await openScript();
  const typing = [":change-content", { "paragraph-id": id, change: many(10_000, () => ({ p: 0, i: "x" })) }];
  send(typing);
  await ada.next(":backend/ack");
  send(typing);
  await ada.next(":backend/request-fork");
});

test("a window that is far behind isn't sent all that it missed", async () => {
  const { send, id, topic, head } = await openScript();
  const changes = 5001;
  for (let k = 0; k < changes; k++)
    send([":change-content", { "paragraph-id": id, change: [{ p: 0, i: "x" }] }], head + k);
  await expect.poll(() => ada.received.length, { timeout: 50_000 }).toBe(changes);
  ada.send(":editor/join", { topic, "base-id": head });
  expect(await ada.next(":backend/subscribed")).toMatchObject({ "far-behind?": true, opss: [] });
}, 60_000);

test("the page lets in neither a frame around it nor a foreign script", async () => {
  const policy = (await fetch(`${service.url}/desk`)).headers.get("content-security-policy");
  expect(policy).toMatch(/^script-src 'self'.*frame-ancestors 'self'$/);
  expect(policy).not.toMatch(/'unsafe-(inline|eval)'/);
  expect((await fetch(`${service.url}//`)).status).toBe(400);
});

test("a failure is logged without the token in its address", async () => {
  serveRoute("GET /failing/:token", () => {
    throw new Error("Expected here");
  });
  const logged = vi.spyOn(log, "error").mockReturnValue();
  onTestFinished(() => logged.mockRestore());
  const token = randomToken();
  expect((await fetch(`${service.url}/failing/${token}?code=${token}`)).status).toBe(500);
  expect(logged.mock.lastCall?.[0]).toBe("GET /failing/… failed");
});

test("one visitor can't have mails sent to any number of addresses", async () => {
  const client = await visitor();
  const statusOf = async (k: number) => (await client.post("/signup", { email: `n${k}@example.com` })).status;
  let sent = 0;
  while ((await statusOf(sent)) === 200) sent++;
  expect(sent).toBeLessThanOrEqual(300);
  expect(await statusOf(1000)).toBe(422);
});
