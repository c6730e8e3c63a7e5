/*
 * Runs several launches inside one process, each with its own socket in a shared temporary folder,
 * to check who keeps the place and who hands over its arguments.
 */
import { mkdtempSync, readdirSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { becomeOnlyInstance } from "./single-instance";

const newFolder = () => mkdtempSync(join(tmpdir(), "instance-"));

test("the first process hears what a further launch was for", async () => {
  const folder = newFolder();
  const heard: (readonly string[])[] = [];
  const release = await becomeOnlyInstance(folder, "app", [], (args) => heard.push(args));
  const later = await becomeOnlyInstance(folder, "app", ["--dev", "plumetta://drafts/ü"], () => {});
  // The first instance hears the arguments in the same step in which it answers, so they are there
  // once the later launch returns.
  expect([later, heard]).toEqual([undefined, [["--dev", "plumetta://drafts/ü"]]]);
  release!();
  const next = await becomeOnlyInstance(folder, "app", [], () => {});
  expect(next).toBeDefined();
  next!();
  expect(readdirSync(folder)).toEqual([]);
});

test("of many launches after a kill one goes on", async () => {
  for (let round = 0; round < 20; round++) {
    const folder = newFolder();
    // A link to a socket that doesn't exist: every launch fails to connect and competes to replace
    // it.
    symlinkSync(join(folder, "app.killed"), join(folder, "app"));
    const launches = Array.from({ length: 8 }, () => becomeOnlyInstance(folder, "app", [], () => {}));
    const running = (await Promise.all(launches)).filter((release) => release !== undefined);
    expect(running).toHaveLength(1);
    running[0]!();
  }
});
