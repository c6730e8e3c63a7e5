/*
 * Runs the whole host without a screen against a local HTTP server that plays both the feed and
 * the download. The tests steer that server through the shared `feed` and `isBroken`, which must
 * be set before a host starts, because a host with a feed checks at its start. What they look at
 * is the events of the first window and the files left in the `updates` folder.
 */
import { createHash } from "node:crypto";
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { testHost } from "../test-host";
import { isNewer } from "./feed";

const update = Buffer.alloc(300_000, "new version");
const offer = {
  version: "1.3.0",
  address: "/files/app.deb",
  sha512: createHash("sha512").update(update).digest("hex"),
};
let feed: object = offer;
let isBroken = false;

const source = createServer((request, response) => {
  if (request.url === "/latest.json") response.end(JSON.stringify(feed));
  else if (isBroken) {
    // Promises the full length but sends 1000 bytes before cutting the connection, so the download
    // ends early.
    response.writeHead(200, { "content-length": update.length });
    response.write(update.subarray(0, 1000));
    setTimeout(() => response.destroy(), 20);
  } else response.end(update);
});
beforeAll(() => new Promise<void>((resolve) => source.listen(0, "127.0.0.1", resolve)));
afterAll(() => void source.close());

/**
 * The given environment is spread last, so a test can replace the feed's address.
 */
function started(environment: Readonly<Record<string, string>> = {}) {
  const address = `http://127.0.0.1:${(source.address() as AddressInfo).port}/latest.json`;
  const running = testHost({ environment: { UPDATE_FEED: address, ...environment } });
  const heard = () => running.events().map(([id]) => id.replace(":app.updates/", ""));
  const hears = (id: string) => expect.poll(heard).toContain(id);
  const kept = () => {
    const folder = join(running.host.userFolder, "updates");
    return existsSync(folder) ? readdirSync(folder) : [];
  };
  return { ...running, heard, hears, kept };
}

test("a newer version is fetched at the start and installed once the writer agrees", async () => {
  feed = offer;
  const { hears, heard, say, host, shell } = started({ UPDATE_COMMAND: "cp -t /nowhere" });
  await hears("downloaded");
  expect(heard().filter((id) => id !== "progress")).toEqual(["downloaded"]);
  const file = join(host.userFolder, "updates/app.deb");
  expect(readFileSync(file).equals(update)).toBe(true);

  shell.answers.push(0);
  await say([":updater/show-dialog"]);
  expect(shell.windows[0]!.sent.map(([channel]) => channel)).not.toContain("will-quit");
  const script = join(host.userFolder, "install.sh");
  writeFileSync(script, `#!/bin/sh\necho "$1" > "$0.done"\n`, { mode: 0o700 });
  // Changes the running host's own environment object: the command has to be read when installing,
  // not at the start.
  Object.assign(host.environment, { UPDATE_COMMAND: script });
  shell.answers.push(1);
  await say([":updater/show-dialog"]);
  await say([":window/close"]);
  // The script writes its first argument to the `.done` file, which shows that it got the
  // downloaded file's path.
  await expect
    .poll(() => existsSync(`${script}.done`) && readFileSync(`${script}.done`, "utf8"))
    .toBe(`${file}\n`);
});

test("after a broken download the next check gets the whole file", async () => {
  [feed, isBroken] = [offer, true];
  const { hears, say, kept, host } = started();
  await hears("error");
  expect(kept()).toEqual([]);
  // A leftover from another version, which the next successful download has to clear away.
  writeFileSync(join(host.userFolder, "updates/earlier.deb"), "");
  isBroken = false;
  await say([":updates/check"]);
  await hears("downloaded");
  expect(kept()).toEqual(["app.deb"]);
});

// Zeros are a well-formed checksum that doesn't match the file, while `undefined` drops out of the
// JSON altogether. Version 1.2.3 is the test host's own, so it isn't newer.
test.each([
  ["another checksum", { sha512: "0".repeat(128) }, "error"],
  ["no checksum", { sha512: undefined }, "error"],
  ["this version", { version: "1.2.3" }, "not-found"],
])("an offer with %s leaves no file", async (_, change, answer) => {
  feed = { ...offer, ...change };
  const { hears, kept } = started();
  await hears(answer);
  expect(kept()).toEqual([]);
});

test("a feed that others could change is refused, and without one nothing is up to date", async () => {
  const open = started({ UPDATE_FEED: "http://example.com/latest.json" });
  await open.hears("error");
  const none = started({ UPDATE_FEED: "" });
  await none.say([":updates/check"]);
  // The exact list also shows that without a feed the start itself sends no event.
  expect(none.heard()).toEqual(["checking", "no-source"]);
});

test.each([
  ["1.10.0", "1.9.9", true],
  ["1.2", "1.2.0", false],
  ["1.2.0.1", "1.2", true],
  ["1.2.3", "1.3", false],
])("%s after %s: %s", (version, than, expected) => expect(isNewer(version, than)).toBe(expected));
