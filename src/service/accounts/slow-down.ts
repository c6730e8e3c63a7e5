import { Refusal } from "@service/requests/request-checks";

const FREE_FAILURES = 5;
const LONGEST_WAIT_MS = 15_000;
const FORGET_AFTER_MS = 15 * 60_000;
const MAX_WAITING = 20;

type Attempts = { failures: number; waiting: number; lastAt: number; queue: Promise<unknown> };

/**
 * Makes guessing slow: after a few failures each further attempt under the same key waits longer, and they
 * run one after the other, so that asking in parallel gains nothing.
 */
export function slowDown(
  wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms).unref()),
  freeFailures = FREE_FAILURES,
) {
  const attempts = new Map<string, Attempts>();

  const forgetOld = (now: number): void => {
    for (const [key, { lastAt, waiting }] of attempts) {
      if (waiting === 0 && now - lastAt > FORGET_AFTER_MS) attempts.delete(key);
    }
  };

  /** Runs the attempt; `undefined` or false as its result is a failure. */
  return async function attempt<Result>(key: string, run: () => Promise<Result>): Promise<Result> {
    const now = Date.now();
    if (attempts.size > 1000) forgetOld(now);
    let entry = attempts.get(key);
    if (!entry || (entry.waiting === 0 && now - entry.lastAt > FORGET_AFTER_MS)) {
      entry = { failures: 0, waiting: 0, lastAt: now, queue: Promise.resolve() };
      attempts.set(key, entry);
    }
    const own = entry;
    if (own.waiting >= MAX_WAITING) throw new Refusal(429, { error: "Too many attempts. Try again later." });
    own.waiting++;
    const turn = own.queue.then(async () => {
      if (own.failures >= freeFailures)
        await wait(Math.min(LONGEST_WAIT_MS, 500 * 2 ** (own.failures - freeFailures)));
      const result = await run();
      // Only time forgives: a guesser could put a right answer of their own between any two guesses.
      if (result === undefined || result === false) {
        own.failures++;
        own.lastAt = Date.now();
      }
      return result;
    });
    own.queue = turn.catch(() => undefined);
    try {
      return await turn;
    } finally {
      own.waiting--;
    }
  };
}
