import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test } from "vitest";
import { fetchPublic, isPublicAddress } from "./public-web";

const asked: string[] = [];
const site = createServer(({ url = "" }, response) => {
  asked.push(url);
  const { pathname, searchParams } = new URL(url, "http://site");
  if (pathname === "/go") response.writeHead(302, { location: searchParams.get("to") ?? "/go" }).end();
  else if (pathname === "/slow") response.write("a");
  else response.end(pathname === "/large" ? "a".repeat(101) : "picture");
});
let port = 0;
beforeAll(async () => {
  await once(site.listen(0, "127.0.0.1"), "listening");
  port = (site.address() as AddressInfo).port;
});
afterAll(() => {
  site.closeAllConnections();
  site.close();
});

const fetched = async (address: string, exceptions: readonly string[], ms = 30_000) =>
  String(await fetchPublic(address, { mostBytes: 100, signal: AbortSignal.timeout(ms), exceptions }));

test("only addresses of the public web count as public", () => {
  const inner =
    "10.1.2.3 172.31.0.1 192.168.1.1 169.254.169.254 100.64.0.1 255.255.255.255 :: ::1 fd00::1 fe80::1 ::ffff:10.0.0.1 64:ff9b::a00:1 2002:7f00:1::";
  expect(inner.split(" ").filter(isPublicAddress)).toEqual([]);
  expect(["93.184.216.34", "172.32.0.1", "2606:4700::1"].every(isPublicAddress)).toBe(true);
});

test.each(["127.0.0.1", "localhost", "2130706433", "0x7f.1", "0.0.0.0", "[::ffff:127.0.0.1]"])(
  "the own machine isn't asked as %s",
  async (host) => {
    await expect(fetched(`http://${host}:${port}/secret`, [])).rejects.toThrow("Not a public address");
    expect(asked).not.toContain("/secret");
  },
);

test("redirects are followed as far as the rules go, and answers have limits", async () => {
  const from = (path: string, ms?: number) => fetched(`http://127.0.0.1:${port}${path}`, ["127.0.0.1"], ms);
  expect(await from("/go?to=/picture")).toBe("picture");
  await expect(from("/go?to=http://169.254.169.254/")).rejects.toThrow("Not a public address");
  await expect(from("/go?to=file:///etc/passwd")).rejects.toThrow("Not a web address");
  await expect(from("/go")).rejects.toThrow("Too many redirects");
  await expect(from("/large")).rejects.toThrow("Too large");
  await expect(from("/slow", 100)).rejects.toThrow(/abort/i);
});
