import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { ZoteroBatch } from "@model/notes/types";
import { signedUp, type TestClient, testService, thenOf } from "@service/test-client";
import { afterAll, expect, test } from "vitest";
import { book, TEST_KEY, testZotero } from "./test-zotero";

const zotero = await testZotero(
  Array.from({ length: 1200 }, (_, index) => book(`K${index}`, "Reed", `Work ${index}`)),
);
const oauth = { url: `${zotero.url}/oauth`, key: "client", secret: "secret" };
const service = await testService({ zotero: { url: zotero.url, oauth } });
afterAll(() => Promise.all([service.close(), zotero.close()]));

/** Asks as a window does, until the service has no more. */
async function synced(client: TestClient, after?: ZoteroBatch): Promise<readonly ZoteroBatch[]> {
  const known = { "connection-id": after?.connection?.id, "last-version": after?.version ?? 0 };
  const batch = thenOf(await client.mutate(":zotero/sync", known))["batch"] as ZoteroBatch;
  return batch["more?"] ? [batch, ...(await synced(client, batch))] : [batch];
}

test("a library whose items share one version arrives whole, follows changes, and ends with its key", async () => {
  const client = await signedUp(service, "Ada");
  const setUp = (key: string) => client.mutate(":zotero/setup-with-key", { "user-key": "7", "api-key": key });
  expect((await setUp("Wrong")).status).toBe(422);
  expect(JSON.stringify(await setUp(TEST_KEY))).not.toContain(TEST_KEY);
  const batches = await synced(client);
  expect(batches.map(({ items }) => items.length)).toEqual([500, 500, 200]);
  expect(batches.at(-1)).toMatchObject({
    connection: { status: "synced" },
    collections: [{ name: "Rivers" }],
  });
  for (const name of readdirSync(service.dataDir).filter((file) => file.startsWith("service.db")))
    expect(readFileSync(join(service.dataDir, name)).includes(TEST_KEY)).toBe(false);

  Object.assign(zotero.library, { version: 2, deleted: ["K1"], items: [book("K0", "Reed", "Renamed", 2)] });
  const [change] = await synced(client, batches.at(-1));
  expect(change).toMatchObject({ items: [{ data: { title: "Renamed" } }], "deleted-keys": ["K1"] });
  expect((await synced(client)).flatMap(({ items }) => items)).toHaveLength(1199);
  expect((await synced(await signedUp(service, "Tom")))[0]).toMatchObject({ connection: null, items: [] });

  zotero.library.key = "Another";
  expect((await synced(client, change))[0]?.connection?.status).toBe("revoked");
  await client.mutate(":zotero/revoke");
  expect((await synced(client))[0]).toMatchObject({ connection: null, items: [] });
  zotero.library.key = TEST_KEY;
});

test("an approval at Zotero connects the account that asked, once", async () => {
  const client = await signedUp(service, "Eve");
  expect(thenOf(await client.mutate(":zotero/authorize"))["authorize-url"]).toContain("oauth_token=asked");
  const comeBack = (method: string) =>
    fetch(`${service.url}/auth/zotero/callback?oauth_token=asked&oauth_verifier=yes`, {
      method,
      headers: { "accept-language": "fr" },
    });
  // Whoever isn't signed in must see first whose account it is.
  expect(await (await comeBack("GET")).text()).toContain("eve@example.com");
  expect((await synced(client))[0]?.connection).toBeNull();
  expect((await comeBack("POST")).status).toBe(200);
  const refused = await comeBack("POST");
  expect([refused.status, await refused.text()]).toEqual([400, expect.stringContaining("Recommencez")]);
  expect((await synced(client)).at(-1)?.connection?.status).toBe("synced");
});
