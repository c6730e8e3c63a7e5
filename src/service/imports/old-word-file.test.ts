import { readFileSync } from "node:fs";
import { shown } from "@model/files/test-script";
import { expect, test } from "vitest";
import { readDoc } from "./old-word-file";

const file = readFileSync(new URL("test-old-format.doc", import.meta.url));

test("the older format gives all its words, with its hyphens and rows", async () => {
  const { paragraphs, unprinted, cuts } = await readDoc(file, true);
  expect(shown(paragraphs)).toEqual([
    "general: Donau\u00addampf\u2011schiff",
    "general: Beside the box",
    "general: Port |  | Range",
    "general: Rivers bend far and run.",
    "general: The sea ends.",
  ]);
  expect(unprinted?.map((text) => text.trim()).filter(Boolean)).toEqual([
    "Words in a box",
    "Head of the page",
    "Foot 1",
  ]);
  expect(cuts).toEqual(["Rivers[never] bend far and run."]);
});

test("a file of a still older Word is told so", async () => {
  const older = Buffer.from(file);
  older.writeUInt16LE(0xa5dc, older.indexOf("eca5", 0, "hex"));
  await expect(readDoc(older, true)).rejects.toThrow("Word 95");
});
