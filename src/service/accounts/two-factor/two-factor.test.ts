import { type Dict, entries, lookup, type Path } from "@model/data";
import { openStore } from "@service/storage/store";
import { field, mailsTo, signedUp, TestClient, testService, thenOf } from "@service/test-client";
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { turnOffByPhrase } from "./codes";
import { authenticatorOf, turnCodesOn } from "./test-authenticator";

let service: Awaited<ReturnType<typeof testService>>;
beforeAll(async () => {
  service = await testService();
});
afterAll(() => service.close());
afterEach(() => void vi.useRealTimers());

async function signIn(name: string, more: object = {}) {
  const browser = new TestClient(service.url);
  await browser.hello();
  return browser.post("/login", { email: `${name}@example.com`, password: `${name}-secret`, ...more });
}

test("codes are on only after the first right one, and off only by another", async () => {
  const ada = await signedUp(service, "ada");
  const app = authenticatorOf(thenOf(await ada.mutate(":accounts/start-2fa"))["qr-code"]);
  expect((await signIn("ada")).status).toBe(200);
  expect((await ada.mutate(":accounts/confirm-2fa", { otp: app.code(5) })).status).toBe(422);
  await ada.mutate(":accounts/confirm-2fa", { otp: app.code() });
  expect(await ada.ask([":current-account"])).toMatchObject({ "tfa?": true });
  expect((await ada.mutate(":accounts/start-2fa")).status).toBe(422);

  expect(await signIn("ada")).toEqual({ status: 422, body: { "otp-required?": true } });
  expect((await signIn("ada", { password: "wrong", otp: app.code(1) })).status).toBe(401);
  expect((await ada.mutate(":accounts/remove-2fa", { otp: "" })).status).toBe(422);
  expect((await ada.mutate(":accounts/remove-2fa", { otp: app.code(1) })).status).toBe(200);
  expect((await signIn("ada")).status).toBe(200);
});

test("a password reset leaves the codes on; a code may start with 0 and works once", async () => {
  const bob = await signedUp(service, "bob");
  const { app } = await turnCodesOn(bob);
  await bob.post("/password-reset", { email: "bob@example.com" });
  const resetLink = () =>
    /http\S+password-reset\S+/.exec(mailsTo(service.dataDir, "bob@example.com").at(-1)!)?.[0];
  await expect.poll(resetLink).toBeDefined();
  await fetch(resetLink()!, { method: "POST", body: new URLSearchParams({ password: "bob-secret" }) });
  expect((await signIn("bob")).status).toBe(422);

  let steps = 2;
  while (!app.code(steps).startsWith("0")) steps++;
  const otp = app.code(steps);
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + steps * 30_000 });
  expect((await signIn("bob", { otp })).status).toBe(200);
  expect(field((await signIn("bob", { otp })).body, "wrong-otp?")).toBe(true);
});

test("a code may be typed in the digits of an Arabic keyboard", async () => {
  const { app } = await turnCodesOn(await signedUp(service, "eve"));
  const otp = app.code(1).replace(/\d/g, (digit) => String.fromCharCode(0x660 + Number(digit)));
  expect((await signIn("eve", { otp })).status).toBe(200);
});

test("the phrase turns the codes off while the service is stopped", async () => {
  const { phrase } = await turnCodesOn(await signedUp(service, "cleo"));
  await service.restart(() => {
    const store = openStore(service.dataDir);
    const tries = ["some other words", phrase.replaceAll("-", " ")];
    expect(tries.map((typed) => turnOffByPhrase(store, "Cleo@example.com", typed))).toEqual([false, true]);
    store.close();
  });
  expect((await signIn("cleo")).status).toBe(200);
});

test("a browser that is signed out from the list can't come back by a login token", async () => {
  const dora = await signedUp(service, "dora");
  const thief = new TestClient(service.url);
  await thief.hello();
  thief.authToken = String(field((await signIn("dora")).body, "token"));
  const { token } = thenOf(await thief.mutate(":account/login-token"));
  await turnCodesOn(dora);
  const sessions = lookup(
    (await dora.query(":desk/all-sessions")).body as Dict<Path, Dict<string, unknown>>,
    [":desk/all-sessions"],
  );
  for (const [id] of entries(sessions)) await dora.mutate(":accounts/revoke-session", { "session-id": id });
  expect((await thief.post("/login", { token })).status).toBe(401);
});
