import { type ChildProcess, execFile, execFileSync, spawn } from "node:child_process";
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { type AddressInfo, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Readable } from "node:stream";
import { promisify } from "node:util";
import { vi } from "vitest";
import { chromiumWithoutSandbox } from "./without-sandbox";

const run = promisify(execFile);

const isInstalled = (program: string): boolean => {
  try {
    execFileSync("which", [program], { stdio: "ignore" });
    return true;
  } catch {
    return false;
  }
};

/** Whether this machine can show and use windows that nobody looks at. */
export const hasScreen = ["Xvfb", "openbox", "xdotool"].every(isInstalled);

const freePort = (): Promise<number> =>
  new Promise((resolve) => {
    const server = createServer().listen(0, "127.0.0.1", () => {
      const { port } = server.address() as AddressInfo;
      server.close(() => resolve(port));
    });
  });

/** The processes that have all these words in their command line or environment. */
export const processesWith = (...words: readonly string[]): number[] =>
  readdirSync("/proc")
    .map(Number)
    .filter((id) => {
      if (!id) return false;
      try {
        const text = ["cmdline", "environ"]
          .map((name) => readFileSync(`/proc/${id}/${name}`, "utf8"))
          .join("");
        return words.every((word) => text.includes(word));
      } catch {
        return false; // It is somebody else's, or has just ended.
      }
    });

/** A screen with a window manager and a home of its own, so that nothing is registered for the person here. */
export async function openScreen(windowClass: string) {
  const home = mkdtempSync(join(tmpdir(), "screen-"));
  const server = spawn("Xvfb", ["-displayfd", "3", "-screen", "0", "1400x900x24"], {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
  });
  const number = await new Promise<string>((resolve, reject) => {
    server.once("exit", () => reject(new Error("Xvfb has ended")));
    // Safe: it was asked for as a pipe.
    (server.stdio[3] as Readable).once("data", (text) => resolve(String(text).trim()));
  });
  const environment = {
    ...process.env,
    DISPLAY: `:${number}`,
    HOME: home,
    XDG_DATA_HOME: join(home, "data"),
    XDG_CONFIG_HOME: join(home, "config"),
    XDG_CACHE_HOME: join(home, "cache"),
    XDG_RUNTIME_DIR: home,
    PORT: String(await freePort()),
    CHROMIUM_PATH: chromiumWithoutSandbox(home),
  };
  const manager: ChildProcess = spawn("openbox", [], { env: environment, stdio: "ignore" });
  const windows = ["search", "--onlyvisible", "--class", windowClass];
  const xdotool = async (...args: readonly string[]): Promise<string> =>
    (await run("xdotool", args, { env: environment })).stdout;
  return {
    home,
    environment,
    press: (...keys: readonly string[]) => xdotool("key", "--delay", "60", ...keys),
    type: (text: string) => xdotool("type", "--delay", "30", text),
    /** The titles of the open windows. */
    titles: async (): Promise<string> => {
      try {
        return await xdotool(...windows, "getwindowname", "%@");
      } catch {
        return ""; // It fails when there is none.
      }
    },
    activate: (title: string) =>
      xdotool("search", "--onlyvisible", "--name", title, "windowactivate", "--sync"),
    /** At a place of the active window. */
    async click(x: number, y: number, held?: "shift") {
      const window = (await xdotool("getactivewindow")).trim();
      await xdotool("mousemove", "--window", window, String(x), String(y));
      const click = ["click", "1"];
      await xdotool(...(held ? ["keydown", held, ...click, "keyup", held] : click));
    },
    async close() {
      manager.kill();
      server.kill();
      // A browser goes on writing into its profile for a while after its windows are gone.
      const isQuiet = () => processesWith(`--user-data-dir=${home}`).length === 0;
      await vi.waitUntil(isQuiet, { timeout: 60_000, interval: 100 });
      // So does the engine of Safari into its caches, on a busy machine for seconds.
      await vi.waitFor(() => rmSync(home, { recursive: true, force: true }), {
        timeout: 60_000,
        interval: 200,
      });
    },
  };
}
