/*
 * Checks that the settings store keeps working in memory while its file can't be written.
 */
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { silentLog } from "./log";
import { openSettingsStore } from "./settings-store";

test("a setting that the disk refuses stops nobody, and is stored with the next one", () => {
  const root = mkdtempSync(join(tmpdir(), "settings-"));
  onTestFinished(() => rmSync(root, { recursive: true }));
  const folder = join(root, "app");
  const file = join(folder, "settings.json");
  const store = openSettingsStore(file, silentLog);
  // Opening the store made this folder; without it the next write fails.
  rmSync(folder, { recursive: true });
  store.set("theme", "dark");
  expect(store.get("theme")).toBe("dark");
  mkdirSync(folder);
  // Each write holds all values, so this one also stores the theme refused before.
  store.set("locale", "fr");
  expect(openSettingsStore(file, silentLog).get("theme")).toBe("dark");
});
