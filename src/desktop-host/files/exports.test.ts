import { existsSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Tagged } from "@model/data";
import { afterAll, beforeAll, expect, test } from "vitest";
import { testHost } from "../test-host";

const word = Buffer.from([0x50, 0x4b, 3, 4, 0xff, 0xfe, 0, 0x80]);

const service = createServer((request, response) => {
  if (request.url === "/exports/t/whole.docx") response.end(word);
  else if (request.url === "/moved") response.writeHead(302, { location: "/exports/t/whole.docx" }).end();
  else if (request.url === "/broken") {
    response.writeHead(200, { "content-length": "1000" });
    response.write("half");
    setTimeout(() => response.destroy(), 20);
  } else response.writeHead(500).end();
});
beforeAll(() => new Promise<void>((resolve) => service.listen(0, "127.0.0.1", resolve)));
afterAll(() => void service.close());

/** `save` answers the dialog with the path and waits for the event that ends the export. */
function started() {
  const folder = mkdtempSync(join(tmpdir(), "exports-"));
  const address = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  const running = testHost({ service: address, environment: { HOME: folder } });
  const save = async (payload: object, path: string | undefined, answer?: string) => {
    running.shell.answers.push(path);
    await running.say([":file/save", payload]);
    if (answer) await expect.poll(() => running.events().map(([id]) => id)).toContain(answer);
    return running.shell.asked.at(-1)![1] as { folder: string; name: string };
  };
  return { ...running, folder, save };
}

test.each([
  ["text", { format: ":plain-text", filename: "Heat", body: "Ünö" }, "Heat.txt", Buffer.from("Ünö")],
  [
    "the bytes of a PDF",
    { format: ":pdf", ext: "pdf", title: "a/b", body: new Tagged("b", word.toString("base64")) },
    "a_b.pdf",
    word,
  ],
  ["Base64", { ext: "pdf", filename: "Day 1.pdf", base64: word.toString("base64") }, "Day 1.pdf", word],
])("%s is written where the writer says", async (_, payload, offered, content) => {
  const { save, folder } = started();
  const path = join(folder, offered);
  expect((await save(payload, path)).name).toBe(offered);
  await expect.poll(() => existsSync(path) && readFileSync(path).equals(content)).toBe(true);
});

test("a file of the service arrives byte by byte, and the next export starts in its folder", async () => {
  const { save, folder } = started();
  const url = "http://known.elsewhere/exports/t/whole.docx";
  const path = join(folder, "whole.docx");
  await save({ url, title: "whole", ext: "docx", "draft-id": "d1" }, path, ":scripts/finish-export");
  expect(readFileSync(path).equals(word)).toBe(true);
  expect((await save({ body: "x", ext: "txt", "draft-id": "d1" }, undefined)).folder).toBe(folder);
});

test.each(["/broken", "/moved", "/missing"])("the older file stays when %s fails", async (url) => {
  const { save, folder } = started();
  const path = join(folder, "old.pdf");
  writeFileSync(path, "old");
  await save({ url, title: "old", ext: "pdf" }, path, ":file/save-error");
  expect([readFileSync(path, "utf8"), readdirSync(folder)]).toEqual(["old", ["old.pdf"]]);
});

test("a cancelled dialog ends the export", async () => {
  const { save } = started();
  await save({ url: "/broken", title: "x", ext: "pdf" }, undefined, ":scripts/finish-export");
});

test("an ending that the writer left out replaces no other file", async () => {
  const { save, folder } = started();
  writeFileSync(join(folder, "a.txt"), "other");
  await save({ body: "new", ext: "txt" }, join(folder, "a"));
  await expect.poll(() => existsSync(join(folder, "a 2.txt"))).toBe(true);
  expect(readFileSync(join(folder, "a.txt"), "utf8")).toBe("other");
});

test.each([{ body: "new" }, { url: "/exports/t/whole.docx" }])(
  "a place that can't be written is told: %j",
  async (what) => {
    const { save, folder, events } = started();
    const path = join(folder, "missing", "a.txt");
    await save({ ...what, ext: "txt", "draft-id": "d1" }, path, ":notifications/show");
    expect(events().at(-1)![1]).toMatchObject({ message: expect.stringMatching(/^Could not save/) });
    expect((await save({ ...what, ext: "txt", "draft-id": "d1" }, undefined)).folder).toBe(folder);
  },
);
