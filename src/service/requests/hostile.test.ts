import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { get, type IncomingMessage, request } from "node:http";
import type { Socket as NetSocket } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { inflateRawSync } from "node:zlib";
import { dict, encode, lookup, setOf } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import type { Document } from "@model/document/paragraph";
import { type Handshake, socketPath } from "@model/product/realtime-protocol";
import { log } from "@service/log";
import { randomToken } from "@service/storage/secrets";
import { field, newScript, share, signedUp, TestClient, testService } from "@service/test-client";
import { io, type Socket } from "socket.io-client";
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
  [
    "sets within sets",
    many(2000, () => 0).reduce<unknown>((inner) => ["~#set", [...many(20, String), inner]], 1),
  ],
])("a text with %s is refused", (_, json) => {
  expect(() => receive(JSON.stringify(json))).toThrow("400");
});

test("bodies of very many values, fields or parts, and ones with very long names, are refused before they are built", async () => {
  const statusOf = async (type: string, body: string) => {
    const headers = {
      "content-type": type,
      "x-csrf-token": ada.csrfToken,
      cookie: ada.cookie,
      authorization: `Bearer ${ada.authToken}`,
    };
    return (await fetch(`${service.url}/data`, { method: "POST", headers, body })).status;
  };
  const part = '--b\r\nContent-Disposition: form-data; name="a"\r\n\r\n\r\n';
  const longName = part.replace('"a"', `"file"; filename="${"%0A".repeat(5_000_000)}"`);
  const start = process.cpuUsage();
  expect([
    await statusOf("application/transit+json", `["~:backups/recover",${"[],".repeat(5_000_000)}1]`),
    await statusOf("application/x-www-form-urlencoded", "a&".repeat(5_000_000)),
    await statusOf("multipart/form-data; boundary=b", `${part.repeat(300_000)}--b--`),
    await statusOf("multipart/form-data; boundary=b", `${longName}--b--`),
    await statusOf(
      `multipart/form-data; boundary=b${"a".repeat(14_000)}`,
      "-".repeat(24_000) + "a".repeat(2_000_000),
    ),
  ]).toEqual([400, 413, 400, 400, 400]);
  // Building them, or looking through them, takes ten seconds and more.
  expect(process.cpuUsage(start).user).toBeLessThan(4_000_000);
});

test("a login that ends while its request is on the way can't be used any more", async () => {
  const thief = new TestClient(service.url);
  await thief.hello();
  const login = { email: "ada@example.com", password: "Ada-secret" };
  thief.authToken = field((await thief.post("/login", login)).body, "token") as string;
  const asked = request(`${service.url}/data`, {
    method: "POST",
    headers: {
      "content-type": "application/transit+json",
      "x-csrf-token": thief.csrfToken,
      cookie: thief.cookie,
      authorization: `Bearer ${thief.authToken}`,
    },
  });
  const body = encode({ mutation: [":account/login-token"] });
  await new Promise((sent) => asked.write(body.slice(0, -1), sent));
  await ada.mutate(":accounts/edit", { "old-password": "Ada-secret", password: "Ada-secret-2" });
  asked.end(body.slice(-1));
  const [answer] = (await once(asked, "response")) as [IncomingMessage];
  answer.resume();
  expect(answer.statusCode).toBe(401);
});

function lineOf({ url, csrfToken, authToken, cookie }: TestClient, more: Partial<Handshake> = {}): Socket {
  const line = io(url, {
    path: socketPath,
    transports: ["websocket"],
    reconnection: false,
    forceNew: true,
    auth: { "csrf-token": csrfToken, "auth-token": authToken, ...more },
    extraHeaders: { cookie },
  });
  onTestFinished(() => void line.disconnect());
  return line;
}

/** A draft of 2 MB on a service that keeps no more than 8 MB waiting for anybody. */
async function longDraft() {
  const own = await testService({ maxMessageBytes: 8_000_000 });
  onTestFinished(own.close);
  const eve = await signedUp(own, "Eve");
  const { draft } = await newScript(eve);
  await eve.connected();
  const topic = [":drafts", draft];
  const { document, "change-id": head } = await eve.ask([":drafts", draft]);
  const [id] = (document as Document)["paragraph-order"];
  const paragraphs = many(4000, () => newParagraph(":general", { content: { t: "word ".repeat(100) } }));
  const opss = [[[":insert-paragraphs-after", { "after-paragraph-id": id, paragraphs }]]];
  eve.send(":editor/opss", { topic, "envelope-id": randomUUID(), "base-id": head, opss });
  await eve.next(":backend/ack");
  eve.close();
  return { eve, topic };
}

test("who asks for long documents on many lines and confirms no piece of them is cut off", async () => {
  const { eve, topic } = await longDraft();
  let cut = 0;
  for (const line of many(12, () => lineOf(eve, { "confirms-pieces?": true }))) {
    line.on("disconnect", () => cut++);
    line.send(encode([":editor/open", { topic }]));
  }
  await expect.poll(() => cut).toBeGreaterThan(6);
});

test("who asks for long documents and reads none is cut off", async () => {
  const { eve, topic } = await longDraft();
  const line = lineOf(eve);
  await new Promise((resolve) => line.once("connect", () => resolve(null)));
  let reason: string | undefined;
  line.once("disconnect", (why) => (reason = why));
  // Safe: the line is a WebSocket.
  const { _socket: wire } = (line.io.engine.transport as unknown as { ws: { _socket: NetSocket } }).ws;
  // A busy machine needs longer until so many answers wait.
  for (let pause = 1000; !reason && pause < 20_000; pause *= 2) {
    wire.pause();
    for (let k = 0; k < 20; k++) line.send(encode([":editor/open", { topic }]));
    await setTimeout(pause);
    wire.resume();
    await setTimeout(500);
  }
  expect(reason).toMatch(/^transport/);
});

test("of a long draft more pieces go ahead on a quick line than on a slow one", async () => {
  const { topic, send, id } = await openScript();
  const paragraphs = many(4000, () => newParagraph(":general", { content: { t: "word ".repeat(80) } }));
  send([":insert-paragraphs-after", { "after-paragraph-id": id, paragraphs }]);
  await ada.next(":backend/ack");
  const line = lineOf(ada, { "confirms-pieces?": true });
  let confirmations: (() => void)[] = [];
  line.on("piece", (_, confirm) => confirmations.push(confirm));
  let isWhole = false;
  line.on("message", () => (isWhole = true));
  const underWay = async () => {
    await setTimeout(200);
    return confirmations.length;
  };
  const confirm = () => {
    const all = confirmations;
    confirmations = [];
    for (const each of all) each();
  };
  line.send(encode([":editor/open", { topic }]));
  await expect.poll(() => confirmations.length).toBe(2);
  await setTimeout(2000);
  confirm();
  expect(await underWay()).toBe(1);
  confirm();
  expect(await underWay()).toBe(2);
  confirm();
  expect(await underWay()).toBe(4);
  expect(isWhole).toBe(false);
  while (!isWhole) {
    confirm();
    await setTimeout(5);
  }
  line.disconnect();
});

test("a long draft comes compressed, and as text to windows that can't unpack it", async () => {
  const { eve, topic } = await longDraft();
  const opened = async (more: Partial<Handshake>) => {
    const line = lineOf(eve, { "confirms-pieces?": true, ...more });
    const pieces: (string | Buffer)[] = [];
    line.on("piece", (piece, confirm) => confirm(pieces.push(piece)));
    line.send(encode([":editor/open", { topic }]));
    const last = await new Promise<string>((resolve) => line.on("message", resolve));
    const texts = pieces.map((piece) => (typeof piece === "string" ? piece : String(inflateRawSync(piece))));
    return { text: texts.join("") + last, size: pieces.reduce((sum, { length }) => sum + length, 0) };
  };
  const [plain, packed] = [await opened({}), await opened({ "unpacks-pieces?": true })];
  expect(packed.text).toBe(plain.text);
  expect(plain.size).toBeGreaterThan(1_500_000);
  expect(packed.size).toBeLessThan(plain.size / 4);
});

test("downloads that are given up leave no file open", async () => {
  const clientDir = mkdtempSync(join(tmpdir(), "client-"));
  onTestFinished(() => rmSync(clientDir, { recursive: true }));
  writeFileSync(join(clientDir, "large.js"), Buffer.alloc(5_000_000));
  const own = await testService({ clientDir });
  onTestFinished(own.close);
  const countOpen = () => readdirSync("/dev/fd").length;
  const before = countOpen();
  const giveUp = () =>
    new Promise((resolve) =>
      get(`${own.url}/large.js`, (answer) =>
        answer.once("data", () => resolve(answer.destroy())).on("error", () => {}),
      ),
    );
  await Promise.all(many(40, giveUp));
  await expect.poll(countOpen).toBeLessThan(before + 10);
});

test("an account's unfinished messages have one room, and its finished ones leave it", async () => {
  const own = await testService({ maxMessageBytes: 300_000 });
  onTestFinished(own.close);
  const eve = await signedUp(own, "Eve");
  onTestFinished(() => eve.close());
  await eve.connected();
  const lines = many(3, () => lineOf(eve));
  const isTaken = (line: Socket) =>
    new Promise((resolve) => {
      line.once("disconnect", () => resolve(false));
      line.emit("piece", "x".repeat(120_000), () => resolve(true));
    });
  expect([await isTaken(lines[0]!), await isTaken(lines[1]!), await isTaken(lines[2]!)]).toEqual([
    true,
    true,
    false,
  ]);
  lines[0]!.disconnect();
  for (let k = 0; k < 5; k++) {
    eve.send(":editor/open", { topic: ["x".repeat(100_000)] });
    await eve.next(":backend/opened");
  }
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

test("a long message is handled before the short one behind it", async () => {
  const { send, id } = await openScript();
  const type = (i: string) => send([":change-content", { "paragraph-id": id, change: [{ p: 0, i }] }]);
  type("long ".repeat(100_000));
  type("short");
  const taken = async () => encode((await ada.next(":backend/ack"))["ordered-opss"]);
  expect(await taken()).not.toContain("short");
  expect(await taken()).toContain("short");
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
  await expect.poll(() => ada.received.length).toBe(changes);
  ada.send(":editor/join", { topic, "base-id": head });
  expect(await ada.next(":backend/subscribed")).toMatchObject({ "far-behind?": true, opss: [] });
});

test("what nobody could have written is left out, and the words beside it are in a copy", async () => {
  const { send, topic, head, id } = await openScript();
  const insert = (i: string) => [":change-content", { "paragraph-id": id, change: [{ p: 0, i }] }];
  const fields = (value: unknown) => [":set-fields", { "paragraph-id": id, to: { x: value } }];
  const tooMuch = [insert("word ".repeat(1_400_000)), fields(many(200_000, () => ({})))];
  for (const operation of tooMuch) {
    send(operation);
    expect((await ada.next(":notifications/show"))["message"]).toContain("was left out");
    await ada.next(":backend/request-fork");
  }
  const buffer = [[insert("typed")], ...tooMuch.map((operation) => [operation])];
  ada.send(":editor/fork", { topic, outbox: { "base-id": head, buffer } });
  const copy = (await ada.next(":backend/forked"))["draft-id"];
  const { document } = await ada.ask([":drafts", copy]);
  expect(lookup((document as Document).paragraphs, id)?.content?.t).toMatch(/^typed/);
});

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
