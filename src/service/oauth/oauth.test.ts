import { signedUp, type TestClient, testService, thenOf } from "@service/test-client";
import { afterAll, beforeAll, expect, test } from "vitest";

const BACK = "https://forum.example/back?from=us";
const clients = [
  { id: "forum", name: "The Forum", secret: "forum-secret", redirects: [BACK] },
  { id: "shop", name: "The Shop", secret: "shop-secret", redirects: [BACK] },
];

let service: Awaited<ReturnType<typeof testService>>;
let ada: TestClient;
beforeAll(async () => {
  service = await testService({}, { clients });
  ada = await signedUp(service, "Ada");
});
afterAll(() => service.close());

const asking = (more = {}) =>
  new URLSearchParams({
    response_type: "code",
    client_id: "forum",
    redirect_uri: BACK,
    state: "a&b",
    ...more,
  });

async function approve(query = asking(), form = {}): Promise<URLSearchParams | undefined> {
  const token = String(thenOf(await ada.mutate(":account/login-token"))["token"]);
  const body = new URLSearchParams({ "__anti-forgery-token": ada.csrfToken, "login-token": token, ...form });
  const options = { method: "POST", body, headers: { cookie: ada.cookie }, redirect: "manual" } as const;
  const location = (await fetch(`${service.url}/oauth/approve?${query}`, options)).headers.get("location");
  return location ? new URL(location).searchParams : undefined;
}

async function buy(code: string | null | undefined, more = {}): Promise<Record<string, string>> {
  const form = { grant_type: "authorization_code", code: code ?? "", redirect_uri: BACK };
  const body = new URLSearchParams({ ...form, client_id: "forum", client_secret: "forum-secret", ...more });
  return (await fetch(`${service.url}/oauth/token`, { method: "POST", body })).json();
}

test("allowing gives a code that buys one token, which tells who it is and opens nothing else", async () => {
  const back = await approve();
  expect([back?.get("state"), back?.get("from")]).toEqual(["a&b", "us"]);
  const headers = { authorization: `Bearer ${(await buy(back?.get("code")))["access_token"]}` };
  expect(await (await fetch(`${service.url}/oauth/userinfo`, { headers })).json()).toMatchObject({
    name: "Ada",
    email: "ada@example.com",
  });
  expect(await buy(back?.get("code"))).toEqual({ error: "invalid_grant" });
  expect((await ada.post("/data", { query: [":desk"] }, headers)).status).toBe(401);
});

test.each([
  ["a wrong secret", { client_secret: "guess" }, "invalid_client"],
  ["another client", { client_id: "shop", client_secret: "shop-secret" }, "invalid_grant"],
  ["another address", { redirect_uri: "https://forum.example/" }, "invalid_grant"],
])("a code buys nothing with %s", async (_, more, error) => {
  expect(await buy((await approve())?.get("code"), more)).toEqual({ error });
});

test.each([
  ["an address that isn't registered", { redirect_uri: `${BACK}&x` }, {}],
  ["an unknown client", { client_id: "nobody" }, {}],
  ["a foreign page's form", {}, { "__anti-forgery-token": "x.y" }],
  ["no login", {}, { "login-token": "" }],
])("%s ends on a page of ours", async (_, query, form) => {
  expect(await approve(asking(query), form)).toBeUndefined();
});

test("declining says so to a registered address, and to no other", async () => {
  const refuse = async (query: URLSearchParams) =>
    (await fetch(`${service.url}/oauth/refuse?${query}`, { redirect: "manual" })).headers.get("location");
  expect(await refuse(asking())).toBe(`${BACK}&error=access_denied&state=a%26b`);
  expect(await refuse(asking({ redirect_uri: "https://evil.example" }))).toBeNull();
});
