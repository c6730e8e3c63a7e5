import { fairTurns } from "@engines/jobs/fair-turns";
import { Refusal } from "@service/requests/request-checks";

const FREE_FAILURES = 5;
const LONGEST_WAIT_MS = 15_000;
const FORGET_AFTER_MS = 15 * 60_000;
const MAX_WAITING = 20;

const pause = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms).unref());

const waitAfter = (failures: number, free: number): number =>
  failures < free ? 0 : Math.min(LONGEST_WAIT_MS, 500 * 2 ** (failures - free));

const tooMany = () => new Refusal(429, { error: "Too many attempts. Try again later." });

/** More would only stand in front of other networks' guesses: passwords are checked two at a time. */
const MOST_AT_ONCE = 2;
const MOST_IN_LINE = 500;

type Network = { asking: number; readonly turns: ReturnType<typeof fairTurns> };

/**
 * For the guesses of a whole network, such as a school's, where most who ask are right: only the answer to a wrong one
 * comes later, and nobody else waits for that. Its browsers take turns, and those that were wrong have one turn
 * together. So many at most are in line or wait for their answer, which limits a guesser who asks for more meanwhile.
 */
export function slowFailures(wait: (ms: number) => Promise<unknown> = pause, freeFailures = 50) {
  const networks = new Map<string, Network>();
  let failures = new Map<string, number>();
  const guessers = new Set<string>();
  let since = Date.now();
  return async <Result>(key: string, run: () => Promise<Result>, browser = ""): Promise<Result> => {
    const network = networks.get(key) ?? { asking: 0, turns: fairTurns(MOST_AT_ONCE) };
    if (network.asking >= MOST_IN_LINE) throw tooMany();
    networks.set(key, network);
    network.asking++;
    try {
      const result = await network.turns.run(guessers.has(browser) ? "" : browser, run);
      if (result !== undefined && result !== false) return result;
      if (Math.abs(Date.now() - since) > FORGET_AFTER_MS) {
        [failures, since] = [new Map(), Date.now()];
        guessers.clear();
      }
      guessers.add(browser);
      const before = failures.get(key) ?? 0;
      failures.set(key, before + 1);
      await wait(waitAfter(before, freeFailures));
      return result;
    } finally {
      if (--network.asking === 0) networks.delete(key);
    }
  };
}

type Attempts = { failures: number; waiting: number; lastAt: number; queue: Promise<unknown> };

/**
 * Makes guessing slow: after a few failures each further attempt under the same key waits longer, and they
 * run one after the other, so that asking in parallel gains nothing.
 */
export function slowDown(wait: (ms: number) => Promise<unknown> = pause) {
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
    if (own.waiting >= MAX_WAITING) throw tooMany();
    own.waiting++;
    const turn = own.queue.then(async () => {
      if (own.failures >= FREE_FAILURES) await wait(waitAfter(own.failures, FREE_FAILURES));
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
