import { fork } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { createServer } from "node:net";
import { join } from "node:path";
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

/** The service of the data folder: the one that runs there already, else one that ends with this process. */
export async function localService(program: string, dataFolder: string): Promise<LocalService> {
  const port = (await isFree(USUAL_PORT)) ? USUAL_PORT : 0;
  const environment = { PORT: String(port), ...process.env, DATA_DIR: dataFolder };
  // Its messages are for whoever has started this: without a mail program they hold the sign-up's words.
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
  const ended = new Promise<void>((resolve) => child.once("exit", () => resolve()));
  const url = await new Promise<string | undefined>((resolve) => {
    child.once("message", (message) => resolve(String(message)));
    void ended.then(() => resolve(undefined));
  });
  if (url) {
    child.stderr?.off("data", listen).pipe(process.stderr);
    return {
      url,
      stop() {
        if (child.exitCode === null) child.kill("SIGTERM");
        return ended;
      },
    };
  }
  const running = runningAddress(dataFolder);
  if (running && complaint.includes("already uses the data folder")) return { url: running, async stop() {} };
  throw new Message(`The service could not start. ${complaint.trim()}`);
}
