import { type Dict, lookup, type Path } from "@model/data";
import { afterAll, beforeAll, expect, test } from "vitest";
import { field, mailsTo, newScript, signedUp, TestClient, testService, thenOf } from "./test-client";

let service: Awaited<ReturnType<typeof testService>>;
beforeAll(async () => {
  service = await testService();
});
afterAll(() => service.close());

test("a new writer signs up, gets to the desk, starts a script and comes back later", async () => {
  const client = new TestClient(service.url);
  await client.hello();
  const signup = await client.post("/signup", { email: " Ada@Example.com " });
  expect(signup).toMatchObject({ status: 200, body: { account: { email: "ada@example.com" } } });
  expect(field(field(signup.body, "account"), "confirmed-at")).toBeUndefined();

  // The mailed link is opened on another device, twice.
  const phrase = /welcome\/(\w+-\w+-\w+-\w+)/.exec(mailsTo(service.dataDir, "ada@example.com")[0]!)![1];
  const device = new TestClient(service.url);
  await device.hello();
  expect((await device.mutate(":accounts/confirm-email", { token: "not-the-right-words" })).status).toBe(422);
  for (const typed of [` ${phrase} `, phrase]) {
    const { status, body } = await device.mutate(":accounts/confirm-email", { token: typed });
    expect(status).toBe(200);
    device.authToken = (field(field(body, "then-params"), "token") as string) ?? device.authToken;
  }
  expect((await device.mutate(":accounts/edit", { name: "Ada", password: "12345" })).status).toBe(422);
  const edited = await device.mutate(":accounts/edit", { name: "Ada", password: "difference" });
  const account = lookup(field(edited.body, "state-updates") as Dict<Path, unknown>, [":current-account"]);
  expect(account).toMatchObject({ name: "Ada", "set-up?": true, "has-password?": true });
  expect((await device.mutate(":accounts/confirm-email", { token: phrase })).status).toBe(422);
  await device.mutate(":account/update-settings", {
    changes: [
      { p: [":experience"], v: ":professional" },
      { p: [":drafts", "d1", ":focus"], v: { "board?": false } },
      { p: [":onboarding", ":vertical"], v: null },
    ],
  });
  await device.mutate(":accounts/complete-onboarding");
  expect(await device.ask([":current-account"])).toMatchObject({
    settings: { experience: ":professional", onboarding: { "completed?": true } },
  });

  const { script, draft } = await newScript(device, { title: "Notes", "page-target": 110 });
  const desk = await device.query(":desk");
  const records = desk.body as Dict<Path, unknown>;
  expect(lookup(records, [":desk"])).toMatchObject({ "script-ids": [script] });
  const stale = lookup(records, [":scripts/stale"]) as Dict<string, unknown>;
  expect(lookup(stale, script)).toMatchObject({ title: "Notes", "master-id": draft, "scripts/stale?": true });

  await device.post("/logout");
  expect(await device.query(":desk")).toMatchObject({ status: 401, body: { "force-logout?": true } });
  device.authToken = undefined;
  expect((await device.post("/login", { email: "ada@example.com", password: "wrong" })).status).toBe(401);
  expect((await device.post("/login", { email: "nobody@example.com", password: "wrong" })).status).toBe(401);
  const login = await device.post("/login", {
    email: "ADA@example.com",
    password: "difference",
    "max-age": 0,
  });
  expect(login.status).toBe(200);
  device.authToken = field(login.body, "token") as string;
  expect((await device.ask([":scripts", script])).title).toBe("Notes");
});

test("the questions end at the desk for whoever has an open invitation there, and for nobody who has none", async () => {
  const teacher = await signedUp(service, "Dora");
  const { script } = await newScript(teacher);
  await teacher.mutate(":invitations/create", {
    "script-id": script,
    invitees: [{ email: "Eve@example.com" }],
  });
  const hasWork = async (name: string) =>
    thenOf(await (await signedUp(service, name)).mutate(":accounts/complete-onboarding"))["has-work?"];
  expect([await hasWork("Eve"), await hasWork("Finn")]).toEqual([true, false]);
});

test("whoever signed up with a foreign address loses the account to its owner", async () => {
  const thief = new TestClient(service.url);
  await thief.hello();
  thief.authToken = field(
    (await thief.post("/signup", { email: "bea@example.com" })).body,
    "token",
  ) as string;
  expect((await thief.mutate(":accounts/edit", { password: "stolen!" })).status).toBe(422);
  const spare = field(field((await thief.mutate(":account/login-token")).body, "then-params"), "token");
  const owner = await signedUp(service, "Bea");
  expect((await thief.post("/login", { token: spare })).status).toBe(401);
  expect((await thief.query(":desk")).status).toBe(401);
  expect((await owner.query(":desk")).status).toBe(200);
});

test("a forgotten password is replaced through a mail, which ends all logins", async () => {
  const client = await signedUp(service, "Cleo");
  for (const email of ["cleo@example.com", "nobody@example.com"])
    expect(await client.post("/password-reset", { email })).toEqual({ status: 200, body: {} });
  await expect.poll(() => mailsTo(service.dataDir, "cleo@example.com").length).toBe(2);
  const address = /http\S+password-reset\S+/.exec(mailsTo(service.dataDir, "cleo@example.com")[1]!)![0];
  const save = (password: string) =>
    fetch(address, { method: "POST", body: new URLSearchParams({ password }) });
  expect(await (await fetch(address)).text()).toContain("New password");
  expect(await (await save("short")).text()).toContain("at least 6");
  expect(await (await save("a new one")).text()).toContain("saved");
  expect(await (await save("another")).text()).toContain("no longer valid");
  expect((await client.query(":desk")).status).toBe(401);
  client.authToken = undefined;
  expect((await client.post("/login", { email: "cleo@example.com", password: "a new one" })).status).toBe(
    200,
  );
});

test("a page of another origin, a stale token and an old version are told apart", async () => {
  const client = new TestClient(service.url);
  expect((await client.post("/login")).status).toBe(403);
  await client.hello();
  expect((await client.post("/login")).status).toBe(401);
  expect((await client.post("/login", {}, { origin: "https://elsewhere.example" })).status).toBe(403);
  const other = new TestClient(service.url);
  await other.hello();
  expect((await client.post("/login", {}, { "x-csrf-token": other.csrfToken })).status).toBe(403);
  expect((await client.query(":desk")).status).toBe(401);
  expect((await client.post("/data", "no map")).status).toBe(400);
  const forged = await fetch(`${service.url}/hello`, { headers: { cookie: 'browser="><script>' } });
  expect(await forged.text()).not.toContain("<script>");
});
