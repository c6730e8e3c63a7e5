import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { type Dict, dict, encode, entries, type Keyword, type Path } from "@model/data";
import { PIECE_LENGTH, socketPath } from "@model/product/realtime-protocol";
import { type ActionId, allows, rights, roleCountsAt } from "@model/sharing/rights";
import { log } from "@service/log";
import { belongings, furtherBelongings, typing } from "@service/test-belongings";
import { newScript, share, signedUp, type TestClient, testService, thenOf } from "@service/test-client";
import Database from "libsql";
import { io } from "socket.io-client";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { servedIds } from "./registry";

vi.setConfig({ testTimeout: 120_000 });

const SECRET = "Rosebud";

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
let eve: TestClient;
const failures = vi.spyOn(log, "error");

beforeAll(async () => {
  vi.spyOn(console, "log").mockReturnValue();
  service = await testService({ maxMessageBytes: 3 * PIECE_LENGTH });
  [ada, eve] = [await signedUp(service, "Ada"), await signedUp(service, "Eve")];
  await Promise.all([ada.connected(), eve.connected()]);
  // Her desk shows the last days. It is noon where she lives, so none ends meanwhile.
  const minutes = Math.floor(Date.now() / 60_000) % (24 * 60);
  await ada.mutate(":account/set-tz-offset", { "tz-offset": minutes - 12 * 60 });
});
afterAll(async () => {
  ada.close();
  eve.close();
  await service.close();
});

/** All that the service has sent until it has handled what came before. */
async function answersOf(client: TestClient) {
  const received: unknown[] = [];
  client.onMessage = (message) => received.push(message);
  const before = client.received.splice(0);
  client.send(":authorization/invalidate-topic-cache", { "request-id": "last" });
  while ((await client.next(":backend/authorization-cache-invalidated"))["request-id"] !== "last");
  return [...before, ...received];
}

const requestWith = (ids: object, opss: unknown) => ({
  ...ids,
  name: "x",
  label: "x",
  title: "x",
  description: "x",
  role: "admin",
  color: "red",
  "link?": true,
  content: { t: "x" },
  "resolved?": true,
  "on?": true,
  emoji: "👍",
  serial: 1,
  changes: { label: "x" },
  "base-id": 1,
  "log-id": 1,
  opss,
  outbox: { "base-id": 2, buffer: opss },
  fields: { title: "x" },
  ...Object.fromEntries(
    ["envelope-id", "work-id", "open-id", "merge.ops/paragraph-id"].map((name) => [name, randomUUID()]),
  ),
});

test("with another account's ids, in all fields or in one, nothing is shown and nothing changes", async () => {
  const { ids: foreign, opss } = await belongings(ada, SECRET);
  const seenByAda = async () => {
    const queries = [
      [":desk"],
      [":drafts", foreign["draft-id"]],
      [":snapshots/for-draft", foreign["draft-id"]],
      [":comments/for-draft", { "draft-id": foreign["draft-id"] }],
      [":review-info", foreign["review-id"]],
    ];
    const answers = await Promise.all(queries.map((query) => ada.query(...query)));
    return answers.map(
      ({ body }) =>
        new Map(Array.from(entries(body as Dict<Path, unknown>), ([p, v]) => [encode(p), encode(v)])),
    );
  };
  const before = await seenByAda();
  const { queries, actions, messages } = servedIds();
  const check = (id: Keyword, answer: unknown) => expect(encode(answer), id).not.toContain(SECRET);

  // Guessing at tokens is slow on purpose.
  for (const id of queries.filter((each) => !each.endsWith("/by-token"))) {
    for (const argument of [...Object.values(foreign), foreign]) check(id, await eve.query(id, argument));
  }
  const mixtures = (own: object) => [
    foreign,
    ...Object.entries(foreign).map(([name, id]) => ({ ...own, [name]: id })),
  ];
  // Those of the account itself name no record, and some would end the stranger's login.
  for (const id of actions.filter((each) => !/^:(accounts?|support)\//.test(each))) {
    for (const ids of mixtures((await belongings(eve, "own")).ids))
      check(id, await eve.mutate(id, requestWith(ids, opss)));
  }
  const own = (await belongings(eve, "own")).ids;
  for (const ids of mixtures(own)) check(":scripts", await eve.post("/scripts", ids));
  for (const id of messages) {
    for (const ids of mixtures(own))
      eve.send(
        id,
        requestWith(
          ids,
          opss.map(() => []),
        ),
      );
    eve.send(id, requestWith(foreign, [[[":no-op", {}]]]));
    check(id, await answersOf(eve));
  }
  check(":desk", await eve.query(":desk"));
  expect(await seenByAda()).toEqual(before);

  ada.send(":editor/opss", await typing(ada, foreign["draft-id"], SECRET));
  await ada.next(":backend/ack");
  check(":backend/remote-ops", await answersOf(eve));
  expect(failures).not.toHaveBeenCalled();
}, /* Thousands of requests. */ 600_000);

/** Every record and every change of a draft, by its key. */
async function storedRecords(): Promise<Map<string, string>> {
  const stored = new Map<string, string>();
  await service.restart(() => {
    const db = new Database(join(service.dataDir, "service.db"));
    const keep = (query: string) => {
      for (const { key, value } of db.prepare(query).all() as { key: string; value: string }[])
        stored.set(key, value);
    };
    keep("SELECT kind || ' ' || id AS key, value FROM records");
    keep("SELECT 'change ' || draft_id || ' ' || change_id AS key, draft_id || ops AS value FROM changes");
    db.close();
  });
  await Promise.all([ada, eve].map((client) => client.next(":backend/connected")));
  return stored;
}

const reading = [":comment-marks", ":comment-readings", ":snapshot-analyses"];

test.each([
  ["stranger", []],
  ["reader", reading],
  ["commenter", [...reading, ":comments", ":custom-tags", ":notifications"]],
  ["reviewer", [":reviews"]],
] as const)("whatever a %s asks for, no more than %j changes", async (who, kinds) => {
  const { ids: usual, opss } = await belongings(ada, SECRET);
  const shared = { ...usual, ...(await furtherBelongings(ada, usual, SECRET)) };
  const ids: Record<string, unknown> = { ...shared };
  if (who === "reviewer") {
    const link = { "draft-id": shared["draft-id"], "full?": true, context: "", "link?": true };
    const token = /"~:token","([^"]+)"/.exec(encode((await ada.mutate(":reviews/create", link)).body))![1];
    ids["review-id"] = thenOf(await eve.mutate(":reviews/start", { token }))["review-id"];
  } else if (who !== "stranger") {
    await share(ada, eve, { "project-id": shared["project-id"] }, who === "reader" ? "readonly" : "comment");
  }
  const before = await storedRecords();

  const { actions, messages } = servedIds();
  for (const id of actions.filter((each) => !/^:(accounts?|support)\//.test(each)))
    await eve.mutate(id, requestWith(ids, opss));
  await eve.post("/scripts", ids);
  for (const id of messages) {
    eve.send(id, requestWith(ids, opss));
    await answersOf(eve);
  }

  const after = await storedRecords();
  const names = Object.values(shared)
    .flat()
    .map(String)
    .filter((id) => !id.startsWith(":"));
  const changed = [...new Set([...before.keys(), ...after.keys()])].filter((key) => {
    const text = `${key} ${before.get(key) ?? after.get(key)}`;
    return before.get(key) !== after.get(key) && names.some((id) => text.includes(id));
  });
  const allowed: readonly string[] = kinds;
  expect(changed.filter((key) => !allowed.includes(key.split(" ")[0]!))).toEqual([]);
  const comment = after.get(`:comments ${shared["comment-id"]}`);
  expect([comment?.includes(SECRET), comment?.includes("deleted")]).toEqual([true, false]);
});

test("an admin who was removed sees nothing more, whatever they made or had open", async () => {
  // Eve still has what the tests before have shared with her.
  const secret = "Xanadu";
  const { ids, opss } = await belongings(ada, secret);
  const { "project-id": project, "script-id": script, "draft-id": draft } = ids;
  await share(ada, eve, { "project-id": project }, "admin");
  const made = async (id: Keyword, params: object) => thenOf(await eve.mutate(id, params));
  const review = { "draft-id": draft, "full?": true, context: "", "link?": true };
  const own = {
    ...(await made(":invitations/create", { "link?": true, "script-id": script })),
    ...(await made(":reviews/create", review)),
    ...(await furtherBelongings(eve, ids, "made")),
  };
  eve.send(":editor/join", { topic: ids.topic, "base-id": 1 });
  await eve.next(":backend/subscribed");
  const { body } = await ada.query(":projects/collabs", project);
  const grants = Array.from(entries(body as Dict<Path, Record<string, unknown>>), ([, record]) => record);
  const { id: eveId } = await eve.ask([":current-account"]);
  const grant = grants.find((each) => each?.["account-id"] === eveId && each["project-id"] === project);
  expect((await ada.mutate(":collaborators/remove", { "collaborator-id": grant?.["id"] })).status).toBe(200);
  await answersOf(eve);

  const check = (id: Keyword, answer: unknown) => expect(encode(answer), id).not.toContain(secret);
  const all = { ...ids, ...own };
  const { queries, actions, messages } = servedIds();
  // The notice of the removal names the project.
  for (const id of queries.filter((each) => !/by-token$|^:notifications/.test(each)))
    for (const argument of [...Object.values(all), all]) check(id, await eve.query(id, argument));
  for (const id of actions.filter((each) => !/^:(accounts?|support)\//.test(each)))
    check(id, await eve.mutate(id, requestWith(all, opss)));
  for (const id of messages) {
    eve.send(id, requestWith(all, opss));
    check(id, await answersOf(eve));
  }
  ada.send(":editor/opss", await typing(ada, draft, secret));
  await ada.next(":backend/ack");
  check(":backend/remote-ops", await answersOf(eve));
});

const widest = ["project-id", "script-id", "draft-id"] as const;

test("every action has a row in the table of rights, and every row an action", () => {
  expect(servedIds().actions.toSorted()).toEqual(Object.keys(rights).toSorted());
});

test.each([
  ["readonly", "project-id"],
  ["comment", "project-id"],
  ["author", "project-id"],
  ["admin", "project-id"],
  ["author", "script-id"],
  ["author", "draft-id"],
] as const)("the service does for a sharer (%s by %s) what the table of rights says", async (role, level) => {
  const { ids: usual, opss } = await belongings(ada, "shared");
  const ids = { ...usual, ...(await furtherBelongings(ada, usual, "shared")) };
  await share(ada, eve, { [level]: ids[level] }, role);
  const actions = (Object.keys(rights) as ActionId[]).flatMap((id) => {
    const holder = roleCountsAt(id);
    const isShared = holder && widest.indexOf(level) <= widest.indexOf(holder);
    return holder ? [[id, allows(rights[id], isShared ? role : undefined)] as const] : [];
  });
  // What takes the others' ground away comes last.
  const isLast = (id: string) =>
    Number(/(archive|delete|remove|revoke|move-to-project)$/.test(id)) + Number(id === ":projects/delete");
  const wrong: unknown[] = [];
  for (const [id, may] of actions.toSorted(
    ([a], [b]) => isLast(a) - isLast(b) || isLast(a) * (a < b ? 1 : -1),
  )) {
    const { status, body } = await eve.mutate(id, requestWith(ids, opss));
    const isRefused = status === 404 || encode(body).includes("have the rights");
    if (may ? encode(body).includes("have the rights") : !isRefused) wrong.push([id, may, status]);
  }
  expect(wrong).toEqual([]);
});

const roles = ["readonly", "comment", "author", "admin"] as const;

test.each(["project-id", "script-id", "draft-id"] as const)(
  "what each role may, given by %s",
  async (level) => {
    for (const role of roles) {
      const { ids } = await belongings(ada, "shared");
      await share(ada, eve, { [level]: ids[level] }, role);
      const draft = ids["draft-id"];
      const acts = async (id: Keyword, params: object) => (await eve.mutate(id, params)).status === 200;
      const gets = async (answer: Keyword, id: Keyword, params: object = {}) => {
        eve.send(id, {
          ...(await typing(ada, draft, "x")),
          "merge.ops/paragraph-id": randomUUID(),
          ...params,
        });
        return encode(await answersOf(eve)).includes(answer);
      };
      const changes = async (id: Keyword) => {
        const head = async () => (await ada.ask([":draft-infos", draft]))["change-id"];
        const before = await head();
        await gets(":backend/ack", id);
        return (await head()) !== before;
      };
      const script = { "script-id": ids["script-id"] };
      const project = { "project-id": ids["project-id"] };
      const writes = role === "author" || role === "admin";
      const isAdmin = role === "admin";
      const [overScript, overProject] = [level !== "draft-id", level === "project-id"];
      const table = [
        ["join", await gets(":backend/subscribed", ":editor/join"), true],
        ["edit", await changes(":editor/opss"), writes],
        ["revert", await changes(":revert-mode/revert!"), writes],
        ["edit in a merge", await changes(":merge.ops/change-content"), writes],
        ["snapshot", await gets(":snapshots/added", ":snapshots/create"), writes],
        ["fork", await gets(":backend/forked", ":editor/fork", { outbox: { "base-id": 1 } }), writes],
        ["title", await acts(":scripts/update", { ...script, fields: { title: "x" } }), writes && overScript],
        ["folder", await acts(":folders/add", { ...project, label: "x" }), writes && overProject],
        [
          "invite to the draft",
          await acts(":invitations/create", { "link?": true, "draft-id": draft }),
          isAdmin,
        ],
        [
          "invite to the script",
          await acts(":invitations/create", { "link?": true, ...script }),
          isAdmin && overScript,
        ],
        ["duplicate", (await eve.post("/scripts", script)).status === 200, isAdmin && overScript],
        ["archive", await acts(":scripts/archive", script), writes && overScript],
        ["delete", await acts(":scripts/delete", script), false],
        ["delete the project", await acts(":projects/delete", project), isAdmin && overProject],
      ] as const;
      expect(
        table.filter(([, may, expected]) => may !== expected).map(([what]) => what),
        role,
      ).toEqual([]);
    }
  },
);

test("nobody learns who works in a copy that they may not see", async () => {
  const { ids } = await belongings(ada, "shared");
  await share(ada, eve, { "script-id": ids["script-id"] });
  const joinMain = () => eve.send(":editor/join", { topic: ids.topic, "base-id": 1 });
  joinMain();
  await answersOf(eve);
  ada.send(":editor/fork", { topic: ids.topic, outbox: { "base-id": 1 } });
  const copy = (await ada.next(":backend/forked"))["draft-id"] as string;
  ada.send(":editor/join", { topic: [":drafts", copy], "base-id": 1 });
  await ada.next(":backend/subscribed");
  joinMain();
  expect(encode(await answersOf(eve))).not.toContain(copy);
});

test("a script's info takes nothing that its co-writers' desks couldn't draw", async () => {
  const { script } = await newScript(eve);
  const change = async (changes: object) =>
    (await eve.mutate(":scripts/update", { "script-id": script, "info-changes": changes })).status;
  expect([await change({ tags: [{}] }), await change({ tags: ["a"], mood: { any: 1 } })]).toEqual([400, 200]);
});

test("settings and a script's info take only texts and whole numbers as keys, and no number that is none", async () => {
  const { script } = await newScript(eve);
  const statuses = async (p: Path, v: unknown = 1) => {
    const answers = await Promise.all([
      eve.mutate(":account/update-settings", { changes: [{ p, v }] }),
      eve.mutate(":scripts/update", { "script-id": script, "info-changes": dict([[p, v]]) }),
    ]);
    return answers.map(({ status }) => status);
  };
  expect(await statuses([":keys", script, 3])).toEqual([200, 200]);
  for (const key of [[1, 2], ":0x", 0.5, "x".repeat(201)])
    expect(await statuses([":keys", key]), String(key)).toEqual([400, 400]);
  expect(await statuses([":keys"], { any: Number.NaN })).toEqual([400, 400]);
});

async function rawSocket(authToken: string | undefined) {
  const auth = { "csrf-token": eve.csrfToken, "auth-token": authToken };
  const socket = io(service.url, { path: socketPath, transports: ["websocket"], auth, reconnection: false });
  onTestFinished(() => void socket.disconnect());
  await new Promise<void>((resolve) => socket.once("connect", resolve));
  return socket;
}

test("frames that are no messages are passed over, and the line stays usable", async () => {
  const { ids } = await belongings(eve, "own");
  const socket = await rawSocket(eve.authToken);
  const answers: string[] = [];
  socket.on("message", (text: string) => answers.push(text));
  const marks = JSON.parse('{ "__proto__": { "b": true } }');
  const envelope = await typing(eve, ids["draft-id"], "x");
  const frames = [
    ...["", "{", "null", "[]", '["^0"]', '["~#cmap",5]', "[".repeat(50_000) + "]".repeat(50_000)],
    '["~:editor/open",["~#evil",1]]',
    encode([":editor/opss", { ...envelope, marks }]),
    ...servedIds().messages.flatMap((id) =>
      [null, 5, { topic: [":drafts", {}] }].map((payload) => encode([id, payload])),
    ),
  ];
  for (const frame of frames) socket.send(frame);
  socket.send(encode([":editor/join", { topic: ids.topic, "base-id": 1 }]));
  await expect.poll(() => answers.join()).toContain("backend/subscribed");
  expect((await eve.ask([":draft-infos", ids["draft-id"]]))["change-id"]).toBe(envelope["base-id"]);
  expect(failures).not.toHaveBeenCalled();
});

test.each([
  ["a visitor's second piece", false, ["x".repeat(PIECE_LENGTH), "x"]],
  ["pieces without end", true, Array(4).fill("x".repeat(PIECE_LENGTH))],
  ["an oversized frame", true, ["x".repeat(5 * PIECE_LENGTH)]],
  ["a piece that is no text", true, [{}]],
])("%s cuts the line", async (_, isSignedIn, pieces) => {
  const socket = await rawSocket(isSignedIn ? eve.authToken : undefined);
  for (const piece of pieces) socket.emit("piece", piece);
  await expect.poll(() => socket.connected).toBe(false);
});
