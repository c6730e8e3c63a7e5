import { mkdirSync, mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { imageSize, writeWhole } from "./files";

test("a file that can't be written leaves nothing behind", async () => {
  const folder = mkdtempSync(join(tmpdir(), "files-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  await writeWhole(join(folder, "whole"), Buffer.from("text"));
  mkdirSync(join(folder, "taken"));
  await expect(writeWhole(join(folder, "taken"), Buffer.from("text"))).rejects.toThrow();
  expect(readdirSync(folder).sort()).toEqual(["taken", "whole"]);
});

test("a picture without any width is none", () => {
  const head = (width: number) => Buffer.concat([Buffer.from("GIF89a"), Buffer.from([width, 0, 5, 0])]);
  expect([3, 0].map((width) => imageSize(head(width)))).toEqual([[3, 5], undefined]);
});
