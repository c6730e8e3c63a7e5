import { type ChildProcess, fork } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { createServer } from "node:net";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { Message } from "./launch";

const USUAL_PORT = 4230;

const isFree = (port: number): Promise<boolean> =>
  new Promise((resolve) => {
    const probe = createServer();
    probe.once("error", () => resolve(false));
    probe.listen(port, "127.0.0.1", () => probe.close(() => resolve(true)));
  });

export interface LocalService {
  /** Its address, without a slash at the end. */
  readonly url: string;
  /** Ends the service if this process has started it. */
  stop(): Promise<void>;
}

/** The address of the service that holds the data folder. */
const runningAddress = (dataFolder: string): string | undefined => {
  const file = join(dataFolder, "address");
  return existsSync(file) ? readFileSync(file, "utf8").trim() : undefined;
};

type Running = { readonly child: ChildProcess; readonly url: string };
type Started = Running | { readonly complaint: string };

/** Starts the service and waits until it listens, or has said why it can't. */
async function start(program: string, dataFolder: string, port: number): Promise<Started> {
  const environment = { PORT: String(port), ...process.env, DATA_DIR: dataFolder };
  // Its messages are for whoever has started this: without a mail program they hold the sign-up's words. In a group
  // of its own it stays until the windows are closed, also after Ctrl+C.
  const child = fork(program, {
    env: environment,
    stdio: ["ignore", "inherit", "pipe", "ipc"],
    detached: true,
  });
  let complaint = "";
  const listen = (text: string) => {
    complaint += text;
  };
  child.stderr?.setEncoding("utf8").on("data", listen);
  const url = await new Promise<string | undefined>((resolve) => {
    child.once("message", (message) => resolve(String(message)));
    child.once("close", () => resolve(undefined));
  });
  if (!url) return { complaint: complaint.trim() };
  child.stderr?.off("data", listen).pipe(process.stderr);
  return { child, url };
}

const answers = (url: string): Promise<boolean> =>
  fetch(`${url}/hello`, { signal: AbortSignal.timeout(5000) }).then(
    ({ ok }) => ok,
    () => false,
  );

/** How long another service may take to end. */
const PATIENCE_MS = 10_000;
const TRY_AGAIN_MS = 500;

/** Starts the service, or gives the address of the one that has the data folder already. */
async function startOrJoin(program: string, dataFolder: string): Promise<Running | { joined: string }> {
  let port = (await isFree(USUAL_PORT)) ? USUAL_PORT : 0;
  const since = Date.now();
  for (;;) {
    const started = await start(program, dataFolder, port);
    if (!("complaint" in started)) return started;
    const { complaint } = started;
    const isInUse = complaint.includes("already uses the data folder");
    const running = isInUse ? runningAddress(dataFolder) : undefined;
    if (running && (await answers(running))) return { joined: running };
    // Another program was faster to take the port.
    const isTaken = port !== 0 && complaint.includes(`Port ${port} is taken`);
    if (isTaken) port = 0;
    // The service of an application that was killed needs a moment to end.
    else if (isInUse && Date.now() - since < PATIENCE_MS) await pause(TRY_AGAIN_MS);
    else throw new Message(`The service could not start. ${complaint}`);
  }
}

const PAUSE_MS = 2000;

/**
 * The service of the data folder: the one that runs there already, else one that ends with this process. Should
 * that one crash, it starts again.
 */
export async function localService(program: string, dataFolder: string): Promise<LocalService> {
  const first = await startOrJoin(program, dataFolder);
  if ("joined" in first) return { url: first.joined, stop: async () => {} };
  const port = Number(new URL(first.url).port);
  let { child } = first;
  let isWanted = true;
  const startAgain = async () => {
    const again = isWanted ? await start(program, dataFolder, port) : undefined;
    if (!again) return;
    // Something else may hold its port for a while.
    if ("complaint" in again) return void setTimeout(startAgain, PAUSE_MS);
    child = again.child;
    keep();
  };
  const keep = () => child.once("exit", () => setTimeout(startAgain, PAUSE_MS));
  keep();
  return {
    url: first.url,
    stop: () =>
      new Promise((resolve) => {
        isWanted = false;
        if (child.exitCode !== null || child.signalCode !== null) return resolve();
        child.once("exit", () => resolve());
        child.kill("SIGTERM");
      }),
  };
}
