import { appendFileSync, mkdirSync, renameSync, statSync } from "node:fs";
import { dirname } from "node:path";

/** Lines for whoever looks for a fault. Never hand it tokens, addresses with one, or what people wrote. */
export interface Log {
  debug(...message: readonly unknown[]): void;
  info(...message: readonly unknown[]): void;
  warn(...message: readonly unknown[]): void;
  error(...message: readonly unknown[]): void;
}

const levels = ["debug", "info", "warn", "error"] as const;
const LARGE = 5_000_000;

const textOf = (part: unknown): string =>
  part instanceof Error ? (part.stack ?? part.message) : String(part);

const discardOldLines = (file: string): void => {
  if ((statSync(file, { throwIfNoEntry: false })?.size ?? 0) > LARGE) renameSync(file, `${file}.old`);
};

/** Writes into the file from level info on; in development everything is on the console too. */
export function openLog(file: string, isDevelopment: boolean): Log {
  mkdirSync(dirname(file), { recursive: true });
  discardOldLines(file);
  const write =
    (level: (typeof levels)[number]) =>
    (...message: readonly unknown[]): void => {
      const line = message.map(textOf).join(" ");
      if (isDevelopment) console[level](line);
      if (level === "debug") return;
      try {
        appendFileSync(file, `${new Date().toISOString()} ${level} ${line}\n`);
      } catch {
        // A full disk must not stop what is being logged.
      }
    };
  return { debug: write("debug"), info: write("info"), warn: write("warn"), error: write("error") };
}

export const silentLog: Log = { debug() {}, info() {}, warn() {}, error() {} };
