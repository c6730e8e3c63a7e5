import { generateKeyPairSync } from "node:crypto";
import { field, signedUp, TestClient, testService } from "@service/test-client";
import { jwtVerify } from "jose";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { turnCodesOn } from "../two-factor/test-authenticator";
import { testProvider } from "./test-provider";

const FAILED = "/login?sign-in-failed";
const appleKeys = generateKeyPairSync("ec", { namedCurve: "P-256" });
let service: Awaited<ReturnType<typeof testService>>;
let provider: Awaited<ReturnType<typeof testProvider>>;

beforeAll(async () => {
  vi.spyOn(console, "log").mockReturnValue();
  provider = await testProvider();
  const { issuer } = provider;
  const appleKey = { teamId: "team", keyId: "key", privateKey: appleKeys.privateKey };
  // The two entries differ only in the secret: a fixed text for one, a key to sign with for the
  // other.
  service = await testService({
    providers: {
      ":google": { issuer, clientId: "ours", secret: "secret" },
      ":apple": { issuer, clientId: "ours", secret: appleKey },
    },
  });
});
afterAll(async () => {
  provider.close();
  await service.close();
});
beforeEach(() => {
  // Only the choice of key is put back. The claims stay as the last test left them.
  provider.signsWithForeignKey = false;
});

const claimsOf = (name: string) => ({ sub: name, email: `${name}@example.com`, email_verified: true });
/**
 * Redirects are not followed, so that a test can read where each one leads and decide which cookie
 * goes along. `new URL` leaves the provider's absolute addresses alone and completes relative ones
 * with the service's.
 */
const visit = (address: string, options: RequestInit = {}) =>
  fetch(new URL(address, service.url), { redirect: "manual", ...options });
const whereTo = (response: Response): string => response.headers.get("location") ?? "";

/** As far as the provider's answer. */
async function setOut(path = "/auth/google-signin") {
  const leaving = await visit(path);
  // Only the pair before the first semicolon goes back to a server; the rest are attributes for
  // the browser.
  const cookie = leaving.headers.get("set-cookie")!.split(";")[0]!;
  // The inner visit is to the provider, whose redirect names the callback. That is not visited
  // yet, so a test can still send it with another cookie or as a post.
  return { callback: whereTo(await visit(whereTo(leaving))), headers: { cookie } };
}

async function roundTrip(path?: string): Promise<Response> {
  const { callback, headers } = await setOut(path);
  return visit(callback, { headers });
}

async function browser(): Promise<TestClient> {
  const client = new TestClient(service.url);
  await client.hello();
  return client;
}

async function accountAfter(last: Response): Promise<unknown> {
  // The login token is traded by a new client, so no earlier session can lend it an account.
  const token = new URL(whereTo(last), service.url).searchParams.get("login-token");
  return field((await (await browser()).post("/login", { token })).body, "account");
}

test("a new writer gets a confirmed account, and the same one after the provider's address has changed", async () => {
  provider.claims = { ...claimsOf("ada"), name: "Ada L." };
  const account = await accountAfter(await roundTrip());
  expect(account).toMatchObject({
    email: "ada@example.com",
    name: "Ada L.",
    "confirmed-at": expect.any(Date),
  });
  // The subject is the same while the address is new and the name is gone. An equal account shows
  // that it is found by the subject and that its address is not overwritten.
  provider.claims = { ...claimsOf("ada"), email: "elsewhere@example.com" };
  expect(await accountAfter(await roundTrip())).toEqual(account);
});

test.each([
  ["a foreign key", {}],
  ["another audience", { aud: "theirs" }],
  ["another issuer", { iss: "https://other.example" }],
  ["another nonce", { nonce: "old" }],
  ["no end", { exp: undefined }],
  ["an end in the past", { exp: 1000 }],
  ["an unverified address", { email_verified: false }],
])("a token with %s gives no login and no account", async (what, claims) => {
  const name = what.replaceAll(" ", "-");
  provider.claims = { ...claimsOf(name), ...claims };
  provider.signsWithForeignKey = what === "a foreign key";
  expect(whereTo(await roundTrip())).toBe(FAILED);
  // A confirmed account with this address would turn the answer into a 422.
  expect((await (await browser()).post("/signup", { email: `${name}@example.com` })).status).toBe(200);
});

test("an answer counts once, and only in the browser that set out", async () => {
  provider.claims = claimsOf("bob");
  const [mine, theirs] = [await setOut(), await setOut()];
  // The wrong cookie also uses up the visit of `theirs`, but `mine` has its own state and still
  // works in the next line.
  expect(whereTo(await visit(theirs.callback, { headers: mine.headers }))).toBe(FAILED);
  expect(whereTo(await visit(mine.callback, { headers: mine.headers }))).toContain("/oauth/complete");
  expect(whereTo(await visit(mine.callback, { headers: mine.headers }))).toBe(FAILED);
});

test("whoever signed up with the address before its owner loses the login", async () => {
  const squatter = await browser();
  squatter.authToken = field(
    (await squatter.post("/signup", { email: "cleo@example.com" })).body,
    "token",
  ) as string;
  provider.claims = claimsOf("cleo");
  await roundTrip();
  expect((await squatter.query(":current-account")).status).toBe(401);
});

test("Apple's post comes without a cookie, tells the name, and is paid with a signed secret", async () => {
  provider.claims = { ...claimsOf("dora"), email_verified: "true" };
  const { callback, headers } = await setOut("/auth/apple");
  const body = new URL(callback).searchParams;
  body.set("user", JSON.stringify({ name: { firstName: "Dora", lastName: "M." } }));
  // The cookie is left out here and sent only with the GET to which the post redirects.
  const posted = await visit("/auth/apple/callback", { method: "POST", body });
  expect(await accountAfter(await visit(whereTo(posted), { headers }))).toMatchObject({ name: "Dora M." });
  await jwtVerify(provider.lastSecret, appleKeys.publicKey, { issuer: "team", subject: "ours" });
});

test("two-factor codes are asked for as well, and an app gets its link only afterwards", async () => {
  const { app } = await turnCodesOn(await signedUp(service, "emma"));
  provider.claims = claimsOf("emma");
  const page = await (await roundTrip("/auth/google-signin?app=1")).text();
  // Both answers below send the same step, so a wrong code must leave it usable.
  const step = /name="step" value="(.+?)"/.exec(page)![1]!;
  const answer = async (otp: string) =>
    (
      await visit("/auth/code", { method: "POST", body: new URLSearchParams({ step, otp, app: "1" }) })
    ).text();
  expect(page).not.toContain("://signin");
  expect(await answer(app.code(9))).toContain("Wrong one-time-password");
  expect(await answer(app.code(1))).toContain("://signin?params=");
});
