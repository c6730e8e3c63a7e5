import { spawn } from "node:child_process";
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { type Connection, connect } from "./connection";

export type BrowserOptions = {
  readonly program: string;
  /** What the windows keep: the writer's work on this machine. */
  readonly profile: string;
  /** The name under which the system knows the windows. */
  readonly windowClass: string;
  readonly isHeadless: boolean;
};

/** Bubbles and services of the browser that a writer would not look for here. */
const preferences = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  browser: { enable_spellchecking: false, has_seen_welcome_page: true },
  credentials_enable_service: false,
  profile: { password_manager_enabled: false, exit_type: "Normal" },
  translate: { enabled: false },
  spellcheck: { dictionaries: [], dictionary: "" },
};

function prepareProfile(profile: string): void {
  const file = join(profile, "Default/Preferences");
  if (existsSync(file)) return;
  mkdirSync(join(profile, "Default"), { recursive: true, mode: 0o700 });
  writeFileSync(file, JSON.stringify(preferences));
}

const argumentsFor = ({ profile, windowClass, isHeadless }: BrowserOptions, page: string) => [
  `--user-data-dir=${profile}`,
  `--class=${windowClass}`,
  `--app=${page}`,
  "--no-first-run",
  "--no-default-browser-check",
  "--hide-crash-restore-bubble",
  "--disable-sync",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-features=Translate,MediaRouter,GlobalMediaControls",
  // Typing goes on in a window that another one covers, and its work is stored.
  "--disable-backgrounding-occluded-windows",
  "--password-store=basic",
  ...(isHeadless ? ["--headless"] : []),
  // It has no way to keep pages apart when everything runs as root.
  ...(process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []),
];

/** Starts the browser with its first window, which shows `page`. Closing the connection ends it. */
export function startBrowser(options: BrowserOptions, page: string): Connection {
  prepareProfile(options.profile);
  // A connection by descriptors: a port would hand the writer's login to every program on this machine.
  const child = spawn(options.program, ["--remote-debugging-pipe", ...argumentsFor(options, page)], {
    stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
    // In a group of its own: Ctrl+C in the terminal would end it before the windows have kept their words.
    detached: true,
  });
  child.on("error", () => child.stdio[4]?.destroy());
  // Safe: both were asked for as pipes.
  return connect(child.stdio[3] as Writable, child.stdio[4] as Readable);
}

/** A further start with the same profile asks the running browser for one more window, without bars as well. */
export function askForWindow(options: BrowserOptions, page: string): void {
  spawn(options.program, argumentsFor(options, page), { stdio: "ignore", detached: true }).on(
    "error",
    () => {},
  );
}
