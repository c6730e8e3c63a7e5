import { mkdirSync, readFileSync, renameSync } from "node:fs";
import { dirname } from "node:path";
import { replaceFile } from "@desktop-host/files/replace-file";
import type { Theme } from "@desktop-host/shell/shell";
import { isRecord } from "@model/data";
import type { Log } from "./log";

export interface SettingsStore {
  get(name: string): unknown;
  /** Nothing as the value removes the setting. What a full disk refuses holds until the end of the process. */
  set(name: string, value: unknown): void;
}

function stored(file: string, log: Log): Record<string, unknown> {
  let text: string;
  try {
    text = readFileSync(file, "utf8");
  } catch {
    return {}; // The first start.
  }
  try {
    const values: unknown = JSON.parse(text);
    if (isRecord(values)) return { ...values };
  } catch {
    // Told below.
  }
  log.warn("The settings are damaged; they are set aside and the defaults hold");
  renameSync(file, `${file}.damaged`);
  return {};
}

export function openSettingsStore(file: string, log: Log): SettingsStore {
  mkdirSync(dirname(file), { recursive: true });
  const values = stored(file, log);
  return {
    get: (name) => values[name],
    set(name, value) {
      if (value === undefined) delete values[name];
      else values[name] = value;
      try {
        replaceFile(file, JSON.stringify(values, null, 2));
      } catch (error) {
        log.warn("A setting couldn't be stored", name, error);
      }
    },
  };
}

export function settingsInMemory(values: Record<string, unknown> = {}): SettingsStore {
  const kept = new Map(Object.entries(values));
  return {
    get: (name) => kept.get(name),
    set: (name, value) => void (value === undefined ? kept.delete(name) : kept.set(name, value)),
  };
}

/** The last choice of the writer, with which the first window starts: a dark one must not begin with a flash. */
export function storedTheme(store: SettingsStore): Theme {
  const theme = store.get("theme");
  return theme === "light" || theme === "dark" ? theme : "system";
}
