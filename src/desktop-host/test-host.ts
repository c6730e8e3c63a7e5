import "./components";
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { decode, encode } from "@model/data";
import { type MemoryShell, memoryShell } from "./shell/memory-shell";
import { startComponents } from "./start/components";
import type { Host } from "./start/host";
import { silentLog } from "./start/log";
import { settingsInMemory } from "./start/settings-store";

/** The running host without a screen. */
export function testHost(given: Partial<Host> = {}) {
  const shell = memoryShell();
  const host: Host & { readonly shell: MemoryShell } = {
    log: silentLog,
    store: settingsInMemory(),
    args: [],
    osInfo: undefined,
    isDevelopment: false,
    isReset: false,
    isAppStore: false,
    platform: "linux",
    appName: "Plumetta",
    version: "1.2.3",
    applicationFolder: "/application",
    userFolder: given.userFolder ?? mkdtempSync(join(tmpdir(), "desktop-host-")),
    service: "http://127.0.0.1:9",
    environment: {},
    ...given,
    shell,
  };
  const parts = startComponents(host);
  const windowAt = (index: number) => {
    const window = shell.windows[index];
    if (!window) throw new Error(`No window was opened at ${index}`);
    return window;
  };
  /** Lets the loop handle what is waiting, and short work in the background end. */
  const settle = () => new Promise<void>((resolve) => setTimeout(resolve));
  return {
    host,
    shell,
    parts,
    settle,
    /** Sends a message as the page of a window does, and waits until it is handled. */
    async say(message: readonly [topic: string, payload?: unknown], index = 0) {
      windowAt(index).options.listeners.message(encode(message));
      await settle();
    },
    /** The events that a window has got, in their order. */
    events: (index = 0): readonly (readonly [id: string, payload?: unknown])[] =>
      windowAt(index).sent.flatMap(([channel, content]) =>
        channel === "app-dispatch" ? (decode(content!) as [string, unknown?][]) : [],
      ),
  };
}
