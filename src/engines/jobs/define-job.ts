import { parentPort, workerData } from "node:worker_threads";

export type Job<Input, Output> = (input: Input) => Output | Promise<Output>;

export type JobReply = { readonly output: unknown } | { readonly error: unknown };

export const JOB_THREAD = "job thread";

/** Makes the default export of a "*.job.ts" file. In a job's thread it answers `heavyJob`; elsewhere it is the function. */
export function defineJob<Input, Output>(job: Job<Input, Output>): Job<Input, Output> {
  const port = workerData === JOB_THREAD ? parentPort : null;
  port?.on("message", async (input: Input) => {
    try {
      port.postMessage({ output: await job(input) } satisfies JobReply);
    } catch (error) {
      port.postMessage({ error: error instanceof Error ? error : String(error) } satisfies JobReply);
    }
  });
  return job;
}
