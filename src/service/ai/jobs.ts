// Everything that asks the model is a job of this one runner.
import { setTimeout as pause } from "node:timers/promises";
import type { Account } from "@service/accounts/records";
import { tellFacts } from "@service/requests/facts";
import { hourlyLimit } from "@service/requests/limits";
import { onDisconnect } from "@service/requests/registry";
import { type Model, ModelFailure, type ModelRequest } from "./model";

export type Job = {
  readonly account: Account;
  /** Of many calls, each of which lets the short requests go first. */
  readonly isBulk?: boolean;
  /** The window that it answers, if it does nothing else: it ends with that window. */
  readonly connectionId?: string;
  /** False once its target is deleted or the right is lost. Asked while it runs, and after every answer. */
  isWanted?(): boolean;
  readonly signal?: AbortSignal;
};

/** Gets a model whose calls wait their turn, and the signal to pass to them. */
export type Work<Value> = (model: Model, signal: AbortSignal) => Promise<Value>;

const JOBS_AN_HOUR = 200;
const CALLS_AT_ONCE = 4;
const CHECK_MS = 1000;

/**
 * Bulk work outlasts a provider's limit per minute, but not one per day. Others have somebody who waits for them, and
 * try once more if the model says that it will be free soon.
 */
const patience = { bulk: { tries: 5, pauseMs: 120_000 }, short: { tries: 2, pauseMs: 15_000 } } as const;
const BUSY_PAUSE_MS = 20_000;

/** Lets a few calls run at once. */
function turns() {
  let free = CALLS_AT_ONCE;
  const short: (() => void)[] = [];
  const bulk: (() => void)[] = [];
  return {
    take: (isBulk: boolean, signal: AbortSignal) =>
      new Promise<void>((resolve, reject) => {
        if (signal.aborted) return reject(new ModelFailure("cancelled"));
        if (free > 0) {
          free -= 1;
          return resolve();
        }
        const queue = isBulk ? bulk : short;
        const leave = () => {
          queue.splice(queue.indexOf(start), 1);
          reject(new ModelFailure("cancelled"));
        };
        const start = () => {
          signal.removeEventListener("abort", leave);
          resolve();
        };
        queue.push(start);
        signal.addEventListener("abort", leave, { once: true });
      }),
    give(): void {
      const next = short.shift() ?? bulk.shift();
      if (next) next();
      else free += 1;
    },
  };
}

export function openJobs(model: Model | undefined) {
  const isWithinLimit = hourlyLimit(JOBS_AN_HOUR);
  const calls = turns();
  const running = new Map<AbortController, { readonly job: Job; readonly ended: Promise<unknown> }>();

  async function askInTurn(given: Model, job: Job, request: ModelRequest): Promise<string> {
    await calls.take(Boolean(job.isBulk), request.signal);
    try {
      const answer = await given.ask(request);
      if (request.signal.aborted || job.isWanted?.() === false) throw new ModelFailure("cancelled");
      return answer;
    } finally {
      calls.give();
    }
  }

  const inTurn = (given: Model, job: Job, jobSignal: AbortSignal): Model => ({
    contextCharacters: given.contextCharacters,
    async ask(request) {
      const signal = AbortSignal.any([jobSignal, request.signal]);
      const { tries, pauseMs } = patience[job.isBulk ? "bulk" : "short"];
      for (let left = tries; ; left--) {
        try {
          return await askInTurn(given, job, { ...request, signal });
        } catch (error) {
          if (!(error instanceof ModelFailure) || error.reason !== "busy" || left <= 1) throw error;
          const { retryAfterMs = BUSY_PAUSE_MS } = error;
          if (retryAfterMs > pauseMs) throw error;
          // Others have their turn meanwhile.
          await pause(retryAfterMs, undefined, { signal }).catch(() => {
            throw new ModelFailure("cancelled");
          });
        }
      }
    },
  });

  return {
    hasModel: model !== undefined,

    /**
     * Runs the work after the present transaction. Throws a `ModelFailure`, whose message can be shown, also
     * when there is no model or the account has AI turned off.
     */
    async run<Value>(job: Job, work: Work<Value>): Promise<Value> {
      if (!model) throw new ModelFailure("absent");
      if (!job.account.settings?.["ai-features?"]) throw new ModelFailure("off");
      if (!isWithinLimit(job.account.id)) throw new ModelFailure("limited");
      const stop = new AbortController();
      const signal = job.signal ? AbortSignal.any([stop.signal, job.signal]) : stop.signal;
      const check = setInterval(() => job.isWanted?.() === false && stop.abort(), CHECK_MS);
      const ended = Promise.resolve().then(() => work(inTurn(model, job, signal), signal));
      running.set(stop, { job, ended });
      try {
        return await ended;
      } finally {
        clearInterval(check);
        running.delete(stop);
        // Calls that it made side by side end with it.
        stop.abort();
      }
    },

    cancelOf(connectionId: string): void {
      for (const [stop, { job }] of running) if (job.connectionId === connectionId) stop.abort();
    },

    /** Cancels all, and gives each the time to record its failure. */
    async close(): Promise<void> {
      const ends = [...running.values()].map(({ ended }) => ended);
      for (const stop of running.keys()) stop.abort();
      await Promise.allSettled(ends);
      await new Promise(setImmediate);
    },
  };
}

export type Jobs = ReturnType<typeof openJobs>;

tellFacts(({ ai }) => ({ "model?": ai.hasModel }));
onDisconnect(({ ai }, connection) => ai.cancelOf(connection.id));
