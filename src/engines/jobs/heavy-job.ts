// One process acknowledges everybody's typing, and one serves all windows, so whatever takes long runs in a thread of
// its own.
import { existsSync } from "node:fs";
import { dirname, join } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import { Worker } from "node:worker_threads";
import { JOB_THREAD, type Job, type JobReply } from "./define-job";
import { fairTurns } from "./fair-turns";

type JobLimits = { readonly seconds: number; readonly megabytes: number };

/** The job was ended by a limit, or never begun since too many wait. What a job throws itself arrives as it is. */
export class JobLimitError extends Error {
  constructor(readonly limit: "time" | "memory" | "queue") {
    super(`The job was beyond the limit of its ${limit}`);
  }
}

const MOST_AT_ONCE = 3;
/** So that a file that takes a minute never holds up everybody else's. */
const MOST_OF_ONE = 2;
/** Of one account. */
const MOST_WAITING = 200;
/** A thread that has loaded its libraries is kept this long for the next job of its kind. */
const IDLE_MS = 120_000;
const MB = 1024 * 1024;

/** A build has the job beside the process. Run from the source, as in tests, it is bundled now. */
export async function jobFile(name: string): Promise<string> {
  // In a build this file is part of service/main.js, of desktop-host/main.js or of a chunk in shared/.
  const here = dirname(fileURLToPath(import.meta.url));
  const built = join(here, "..", "jobs", `${name}.js`);
  if (existsSync(built)) return built;
  const bundler = pathToFileURL(join(here, "../../../scripts/from-source.js")).href;
  const { bundleOf }: typeof import("../../../scripts/from-source.js") = await import(
    /* @vite-ignore */ bundler
  );
  const bundle = await bundleOf(`src/${name}.job.ts`);
  process.once("exit", bundle.remove);
  return bundle.file;
}

/** Most jobs are done by then. Whose job isn't comes last until it has ended. */
const LONG_MS = 5000;
/** So long also after one that ran out of time. */
const REMEMBERED_MS = 600_000;

/** How many reasons there are to let each account come last. */
const slow = new Map<string, number>();
const isSlow = (accountId: string): boolean => slow.has(accountId);
const turns = fairTurns(MOST_AT_ONCE, MOST_OF_ONE, (id) => Number(isSlow(id)), isSlow);

/** Gives what ends it. */
function comesLast(accountId: string): () => void {
  slow.set(accountId, (slow.get(accountId) ?? 0) + 1);
  turns.goOn();
  return () => {
    const rest = slow.get(accountId)! - 1;
    if (rest > 0) slow.set(accountId, rest);
    else slow.delete(accountId);
    turns.goOn();
  };
}

async function inTurn<Result>(accountId: string, work: () => Promise<Result>): Promise<Result> {
  if (turns.countWaiting(accountId) >= MOST_WAITING) throw new JobLimitError("queue");
  return turns.run(accountId, async () => {
    let end = () => {};
    const watch = setTimeout(() => {
      end = comesLast(accountId);
    }, LONG_MS);
    try {
      return await work();
    } catch (error) {
      if (error instanceof JobLimitError && error.limit === "time")
        setTimeout(comesLast(accountId), REMEMBERED_MS).unref();
      throw error;
    } finally {
      clearTimeout(watch);
      end();
    }
  });
}

/** Rejects when the thread has failed or must be ended. */
function ask(thread: Worker, input: unknown, limits: JobLimits): Promise<JobReply> {
  const { promise, resolve, reject } = deferred<JobReply>();
  const deadline = setTimeout(() => reject(new JobLimitError("time")), limits.seconds * 1000);
  // The thread's own limit leaves out buffers. Only the whole process can be measured, other jobs included.
  const mostBytes = process.memoryUsage.rss() + Math.max(2 * limits.megabytes, 1024) * MB;
  const watch = setInterval(() => {
    if (process.memoryUsage.rss() > mostBytes) reject(new JobLimitError("memory"));
  }, 100);
  const failed = (error: Error & { code?: string }) =>
    reject(error.code === "ERR_WORKER_OUT_OF_MEMORY" ? new JobLimitError("memory") : error);
  const ended = () => reject(new Error("The job's thread ended without an answer"));
  thread.once("message", resolve).once("error", failed).once("exit", ended);
  try {
    thread.postMessage(input);
  } catch (error) {
    reject(error);
  }
  return promise.finally(() => {
    clearTimeout(deadline);
    clearInterval(watch);
    thread.off("message", resolve).off("error", failed).off("exit", ended);
  });
}

function deferred<Value>() {
  let resolve!: (value: Value) => void;
  let reject!: (reason: unknown) => void;
  const promise = new Promise<Value>((...settle) => {
    [resolve, reject] = settle;
  });
  return { promise, resolve, reject };
}

/**
 * The function that runs `src/<name>.job.ts` in a thread:
 *
 *     const convert = heavyJob<typeof convertJob>("service/imports/convert", { seconds: 60, megabytes: 1024 });
 *
 * Import only the type of the job. Input and output are copied as `structuredClone` does: a Buffer arrives as a
 * Uint8Array, and whatever holds a `Dict` or a set must travel through `encode`. Accounts that are named take turns.
 */
export function heavyJob<Run extends Job<never, unknown>>(
  name: string,
  limits: JobLimits,
): (input: Parameters<Run>[0], accountId?: string) => Promise<Awaited<ReturnType<Run>>> {
  let idle: { readonly thread: Worker; readonly timer: NodeJS.Timeout } | undefined;

  let file: Promise<string> | undefined;

  function takeThread(path: string): Worker {
    const kept = idle;
    idle = undefined;
    clearTimeout(kept?.timer);
    if (kept) return kept.thread;
    const thread = new Worker(path, {
      workerData: JOB_THREAD,
      resourceLimits: { maxOldGenerationSizeMb: limits.megabytes },
    });
    const forget = () => {
      if (idle?.thread !== thread) return;
      clearTimeout(idle.timer);
      idle = undefined;
    };
    return thread.on("error", forget).on("exit", forget);
  }

  function keep(thread: Worker): void {
    if (idle) return void thread.terminate();
    thread.unref();
    const end = () => {
      idle = undefined;
      void thread.terminate();
    };
    idle = { thread, timer: setTimeout(end, IDLE_MS).unref() };
  }

  return (input, accountId = "") =>
    inTurn(accountId, async (): Promise<Awaited<ReturnType<Run>>> => {
      file ??= jobFile(name);
      const thread = takeThread(await file);
      const reply = await ask(thread, input, limits).catch((error: unknown) => {
        void thread.terminate();
        throw error;
      });
      keep(thread);
      if ("error" in reply) throw reply.error;
      // What the job of this name returned.
      return reply.output as Awaited<ReturnType<Run>>;
    });
}
