/*
 * Sends requests twice under one `x-once` id and counts what they leave behind: scripts, mails or
 * a title. Most go over HTTP to a service that all tests share, as Ada or as a visitor. The case
 * of the killed service calls `doOnce` directly, with a store of its own.
 */
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { openStore } from "@service/storage/store";
import { field, mailsTo, newScript, signedUp, TestClient, testService } from "@service/test-client";
import { afterAll, beforeAll, expect, test, vi } from "vitest";

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
beforeAll(async () => {
  vi.spyOn(console, "log").mockReturnValue();
  service = await testService();
  ada = await signedUp(service, "Ada");
});
afterAll(() => service.close());

const scripts = async () => field(await ada.ask([":desk"]), "script-ids") as readonly string[];
/**
 * Each call gives a new id, so a test that repeats a request has to hold on to one.
 */
const again = () => ({ "x-once": randomUUID() });

test("what comes again under its id is done once, and gets the first answer", async () => {
  const before = (await scripts()).length;
  const id = again();
  const create = () => ada.post("/scripts", { title: "Heron" }, id);
  // Two run side by side and the third comes after them; the fourth, after the restart, can only
  // be answered from the store.
  const answers = [...(await Promise.all([create(), create()])), await create()];
  await service.restart();
  answers.push(await create());
  expect(answers[0]).toMatchObject({ status: 200, body: { "hash-id": expect.any(String) } });
  for (const answer of answers) expect(answer).toEqual(answers[0]);
  expect((await scripts()).length).toBe(before + 1);
});

test("what had only begun when the service was killed isn't begun anew", async () => {
  const store = openStore(join(service.dataDir, "killed"));
  let times = 0;
  // Takes the module as a parameter, so that the same request can be put to the first copy and to
  // a freshly loaded one.
  const ask = ({ beginAsked, doOnce }: typeof import("./once")) =>
    doOnce({ store }, { accountId: "", secret: "a" }, async () => {
      times++;
      // Runs before the promise is returned, so `doOnce` already knows that something was stored
      // and writes the mark "begun?" in the same transaction.
      beginAsked();
      return new Promise<never>(() => {});
    });
  void ask(await import("./once"));
  // The next process knows nothing of what was under way.
  vi.resetModules();
  // The fresh copy has an empty list of what is under way. The old one would hand back the pending
  // promise instead of looking into the store.
  const next = await import("./once");
  // The refusal is thrown at once and not through a promise, hence no `await`.
  expect(() => ask(next)).toThrow();
  expect(times).toBe(1);
  store.close();
});

test("an invitation that comes again sends one mail", async () => {
  const { script } = await newScript(ada);
  const invite = { "script-id": script, role: "author", invitees: [{ email: "bob@example.com" }] };
  const id = again();
  const send = () => ada.post("/data", { mutation: [":invitations/create", invite] }, id);
  expect(await send()).toEqual(await send());
  expect(mailsTo(service.dataDir, "bob@example.com")).toHaveLength(1);
});

test("a visitor who signs up again under the same id gets the same login and one mail", async () => {
  const eve = new TestClient(service.url);
  await eve.hello();
  const id = again();
  const signUp = () => eve.post("/signup", { email: "eve@example.com" }, id);
  const { body, status } = await signUp();
  expect([status, await signUp()]).toEqual([200, { status, body }]);
  expect(mailsTo(service.dataDir, "eve@example.com")).toHaveLength(1);
});

test("what comes again undoes nothing that came between", async () => {
  const { script } = await newScript(ada, { title: "Old" });
  // The default is evaluated at each call: without an `id` it is a new request.
  const naming = (title: string, id = again()) =>
    ada.post("/data", { mutation: [":scripts/update", { "script-id": script, fields: { title } }] }, id);
  const id = again();
  await naming("Typed last", id);
  await naming("Changed by another");
  expect((await naming("Typed last", id)).status).toBe(200);
  expect(await ada.ask([":scripts", script])).toMatchObject({ title: "Changed by another" });
});

test("what was refused is tried anew", async () => {
  const id = again();
  const rename = (name: string) => ada.post("/data", { mutation: [":accounts/edit", { name }] }, id);
  // Only the id is the same, the name differs. The refusal left no answer, so the second request
  // really runs.
  expect([(await rename("")).status, (await rename("Ada L.")).status]).toEqual([422, 200]);
});

test("only the newest answers are kept", async () => {
  const { script } = await newScript(ada, { title: "Old" });
  // One more than the 300 answers that are kept for an account, so number 0 is dropped.
  const names = Array.from({ length: 301 }, (_, k) => `Name ${k}`);
  const ids = names.map(again);
  const rename = (k: number) =>
    ada.post(
      "/data",
      { mutation: [":scripts/update", { "script-id": script, fields: { title: names[k] } }] },
      ids[k],
    );
  for (const k of names.keys()) await rename(k);
  const title = async () => field(await ada.ask([":scripts", script]), "title");
  // Must come before number 0: that one is done anew, and keeping its answer would push out number
  // 1.
  await rename(1);
  expect(await title()).toBe("Name 300");
  await rename(0);
  expect(await title()).toBe("Name 0");
});
