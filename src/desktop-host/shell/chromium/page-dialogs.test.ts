/*
 * Drives `pageDialogs` without a browser: a window made of plain functions keeps each content it
 * is shown and lets the test press in it. Real files in a temporary folder serve the folder lists
 * and the check for an existing file. The dialogs read the disk before they show anything, so each
 * test polls for the expected content before its next press.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { type DialogContent, pageDialogs } from "./page-dialogs";

type Pressed = Parameters<Parameters<typeof pageDialogs>[0]>[0];

const folder = mkdtempSync(join(tmpdir(), "dialogs-"));
mkdirSync(join(folder, "Films"));
writeFileSync(join(folder, "Films/a.pdf"), "older");

/** Dialogs whose buttons the test presses. */
function answered() {
  const shown: DialogContent[] = [];
  let press: Pressed = () => {};
  const dialogs = pageDialogs((pressed) => {
    press = pressed;
    return { show: (content) => void shown.push(content), close() {} };
  });
  // `press` is read at the call, not handed out, because each dialog that opens puts its own
  // callback there.
  return { dialogs, shown, press: (what: Parameters<Pressed>[0]) => press(what) };
}

test("a file is saved in a folder that the writer walks to, and replaced only after a yes", async () => {
  const { dialogs, shown, press } = answered();
  const chosen = dialogs.saveFile({ title: "Save", folder, name: "a.pdf" });
  await expect.poll(() => shown.at(-1)?.folders).toEqual(["..", "Films"]);
  press({ folder: "Films", path: join(folder, "a.pdf") });
  await expect.poll(() => shown.at(-1)?.path).toBe(join(folder, "Films/a.pdf"));
  press({ button: 0, path: join(folder, "Films/a.pdf") });
  await expect.poll(() => shown.at(-1)?.buttons).toEqual(["Cancel", "Replace"]);
  // Button 0 of this question is "Cancel", which leads back to the path dialog.
  press({ button: 0 });
  // The writer may give it another name.
  await expect.poll(() => shown.at(-1)?.path).toBe(join(folder, "Films/a.pdf"));
  press({ button: 0, path: join(folder, "Films/b.pdf") });
  expect(await chosen).toBe(join(folder, "Films/b.pdf"));
});

test.each([
  ["its close button", undefined],
  ["Cancel", { button: 1, path: folder }],
  ["Escape", {}],
])("a dialog closed by %s chooses nothing", async (_, what) => {
  const { dialogs, shown, press } = answered();
  const chosen = dialogs.chooseFolder({ title: "Folder", folder });
  await expect.poll(() => shown.length).toBe(1);
  press(what);
  expect(await chosen).toBeUndefined();
});
