/*
 * Checks that a failed write leaves no partial file behind, and that zero width means no picture.
 */
import { mkdirSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { imageSize, writeWhole } from "./files";
import { testFolder } from "./test-store";

test("a file that can't be written leaves nothing behind", async () => {
  const folder = testFolder();
  await writeWhole(join(folder, "whole"), Buffer.from("text"));
  // A file can't be renamed onto a folder, so the write fails after its ".part" file is there,
  // which must then go.
  mkdirSync(join(folder, "taken"));
  await expect(writeWhole(join(folder, "taken"), Buffer.from("text"))).rejects.toThrow();
  expect(readdirSync(folder).sort()).toEqual(["taken", "whole"]);
});

test("a picture without any width is none", () => {
  const head = (width: number) => Buffer.concat([Buffer.from("GIF89a"), Buffer.from([width, 0, 5, 0])]);
  expect([3, 0].map((width) => imageSize(head(width)))).toEqual([[3, 5], undefined]);
});
