/*
 * Serves a temporary folder with one video and one other file, and asks for both over HTTP. It
 * checks ranges, names that must lead nowhere, and the page around the player.
 */
import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { testService } from "@service/test-client";
import { expect, onTestFinished, test } from "vitest";

test("videos are sent in the parts that a player asks for, and nothing else in or above their folder is", async () => {
  const folder = mkdtempSync(join(tmpdir(), "videos-"));
  // Each digit is its own position, so bytes 2 to 4 of the 10 are "234", and a range from 10
  // begins just behind the last byte.
  for (const name of ["basics.webm", "secret.txt"]) writeFileSync(join(folder, name), "0123456789");
  const service = await testService({ helpVideoDir: folder });
  onTestFinished(service.close);
  const get = (path: string, range?: string) =>
    fetch(service.url + path, range ? { headers: { range } } : {});

  expect(await (await get("/help-videos/basics")).text()).toBe("0123456789");
  const part = await get("/help-videos/basics", "bytes=2-4");
  expect([part.status, part.headers.get("content-range"), await part.text()]).toEqual([
    206,
    "bytes 2-4/10",
    "234",
  ]);
  expect((await get("/help-videos/basics", "bytes=10-")).status).toBe(416);
  // Names are given without their ending, so even the full file name of the video is unknown.
  for (const name of ["secret", "secret.txt", "basics.webm", "..%2Fbasics", "%2Fbasics", "none"])
    expect((await get(`/help-videos/${name}`)).status, name).toBe(404);

  // The title closes its tag and opens a script. Escaped, it leaves no "<" inside the title
  // element.
  const page = await get("/vimeo.html?video_id=basics&title=%3C/title%3E%3Cscript%3E");
  expect(await page.text()).toMatch(/<title>[^<]*<\/title>[\s\S]*src="\/help-videos\/basics"/);
  expect((await get('/vimeo.html?video_id="https://example.org')).status).toBe(404);
});
