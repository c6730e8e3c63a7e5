import { url as debuggerAddress } from "node:inspector";
import { Worker } from "node:worker_threads";
import { jobFile } from "@engines/jobs/heavy-job";
import { ASK_FOR_NAME, hungWorkFile } from "./hung-work";
import { log } from "./log";

/** What the watcher's thread is told at its start. */
export type Watch = {
  readonly roundMs: number;
  readonly rounds: number;
  readonly askForName: string;
  /** Takes the name of what the thread hangs over. */
  readonly file: string;
};

/**
 * One thread answers everybody. When it hasn't come round for a minute, the process writes where it hangs and ends, so
 * that whoever has started it can start it again.
 */
export async function watchThread(dataDir: string, { roundMs = 1000, rounds = 60 } = {}): Promise<void> {
  // Whoever debugs it stops it for as long as they like.
  if (debuggerAddress()) return;
  const watch: Watch = { roundMs, rounds, askForName: ASK_FOR_NAME, file: hungWorkFile(dataDir) };
  // Without what is preloaded into the service, such as a monitor: its faults would end the watcher.
  const options = { workerData: watch, env: {}, execArgv: [] };
  const watcher = new Worker(await jobFile("service/watcher"), options);
  watcher.on("error", (error) => log.error("Nobody watches over the service any more", error));
  watcher.unref();
  setInterval(() => watcher.postMessage("here"), roundMs).unref();
}
