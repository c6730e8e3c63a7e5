import { url as debuggerAddress } from "node:inspector";
import { Worker } from "node:worker_threads";
import { jobFile } from "@engines/jobs/heavy-job";
import { log } from "./log";

export type Watch = { readonly roundMs: number; readonly rounds: number };

/**
 * One thread answers everybody. When it hasn't come round for a minute, the process writes where it hangs and ends, so
 * that whoever has started it can start it again.
 */
export async function watchThread(watch: Watch = { roundMs: 1000, rounds: 60 }): Promise<void> {
  // Whoever debugs it stops it for as long as they like.
  if (debuggerAddress()) return;
  const watcher = new Worker(await jobFile("service/watcher"), { workerData: watch });
  watcher.on("error", (error) => log.error("Nobody watches over the service any more", error));
  watcher.unref();
  setInterval(() => watcher.postMessage("here"), watch.roundMs).unref();
}
