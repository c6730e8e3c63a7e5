import { type ChildProcess, execFile, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import type { BrowserContextOptions, Page } from "playwright-core";
import type { Flavour } from "../scripts/flavours.js";

export type PageOptions = BrowserContextOptions & {
  /** Only on a disk does the browser keep long texts apart from their records, and reads them later. */
  readonly onDisk?: boolean;
};

export interface Product {
  /** The service's address, without a slash at the end. */
  readonly url: string;
  readonly dataDir: string;
  /** Of the service's process. */
  readonly pid: number;
  /**
   * Opens an address in a browser of its own, as a further writer would. A second tab of the same writer is
   * `page.context().newPage()`.
   */
  open(path?: string, options?: PageOptions): Promise<Page>;
  /** Ends the service as a crash would, with no time to say goodbye. */
  kill(): Promise<void>;
  /** Starts the service again at the same address with the same data. */
  restart(): Promise<void>;
  /** Ends the service and deletes its data. */
  close(): Promise<void>;
}

/** By the command itself: in the caller's process the bundler would take the variables of a test run. */
export async function buildProduct(flavour: Flavour, folder: string): Promise<string> {
  const command = ["scripts/run.cjs", "build", "--flavour", flavour, "--folder", folder];
  await promisify(execFile)(process.execPath, command);
  return folder;
}

/** Starts the product that was built into a folder, with data of its own. */
export async function runProduct(
  folder: string,
  newPage: (options: PageOptions) => Promise<Page>,
  environment: Readonly<Record<string, string>> = {},
): Promise<Product> {
  const dataDir = mkdtempSync(join(tmpdir(), "data-"));
  let child: ChildProcess | undefined;

  const start = async (port: string): Promise<string> => {
    const started = spawn(process.execPath, ["--enable-source-maps", join(folder, "service/main.js")], {
      env: { ...process.env, DATA_DIR: dataDir, PORT: port, ...environment },
      stdio: ["ignore", "pipe", "inherit"],
    });
    child = started;
    return new Promise((resolve, reject) => {
      let output = "";
      started.stdout.setEncoding("utf8").on("data", (text: string) => {
        output += text;
        const address = /https?:\/\/\S+/.exec(output)?.[0];
        if (address && output.includes("\n")) resolve(address.replace(/\/$/, ""));
      });
      started.once("exit", (code) => reject(new Error(`The service ended with ${code}: ${output}`)));
    });
  };
  const end = async (signal: NodeJS.Signals) => {
    if (!child || child.exitCode !== null || child.signalCode !== null) return;
    const ended = once(child, "exit");
    child.kill(signal);
    await ended;
  };

  const url = await start("0");
  return {
    url,
    dataDir,
    get pid() {
      return child!.pid!;
    },
    open: async (path = "/", options = {}) => {
      const page = await newPage({ baseURL: url, ...options });
      await page.goto(path);
      return page;
    },
    kill: () => end("SIGKILL"),
    restart: async () => {
      await end("SIGTERM");
      await start(new URL(url).port);
    },
    close: async () => {
      await end("SIGKILL");
      rmSync(dataDir, { recursive: true, force: true });
    },
  };
}
