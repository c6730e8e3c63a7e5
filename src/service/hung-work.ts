// Whoever gets no answer asks again by themselves. So what the thread hung over when it was ended is noted, and isn't
// done another time.
import { AsyncLocalStorage } from "node:async_hooks";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { encode } from "@model/data";
import { log } from "./log";
import { onStart } from "./requests/registry";
import { hashToken } from "./storage/secrets";

/** Something that is being answered. Its name is the same when it comes again. */
export type Work = { name?: () => string };

const doing = new AsyncLocalStorage<Work>();

export const during = <Result>(work: Work, run: () => Result): Result => doing.run(work, run);

/** When the thread hung over it, by its name. */
const hung = new Map<string, number>();
let lastAt = Number.NEGATIVE_INFINITY;

/** Names what is being answered. False when the thread has hung over it before, and it must not go on. */
export function mayGoOn(name: () => string, refusedMs = Number.POSITIVE_INFINITY): boolean {
  const work = doing.getStore();
  if (work) work.name = name;
  const isRefused = (at: number | undefined) => at !== undefined && Date.now() - at < refusedMs;
  // To name a long message takes a moment.
  if (!isRefused(lastAt) || !isRefused(hung.get(name()))) return true;
  log.error("The service has hung over this before, and doesn't do it again");
  return false;
}

export const nameOfCall = (accountId: string, call: unknown): string => hashToken(encode([accountId, call]));

/** What has no id of its own is the same whenever somebody wants it, and the machine may have been at fault. */
const CALL_REFUSED_MS = 3600 * 1000;

export const mayAnswer = (accountId: string, call: unknown): boolean =>
  mayGoOn(() => nameOfCall(accountId, call), CALL_REFUSED_MS);

export const HUNG_BEFORE =
  "The service stopped over this. Please don't try it again, and tell whoever runs it.";

/** Each line has the time and the name. */
export const hungWorkFile = (dataDir: string): string => join(dataDir, "hung-work");

onStart(({ settings }) => {
  const file = hungWorkFile(settings.dataDir);
  const lines = existsSync(file) ? readFileSync(file, "utf8").trim().split("\n") : [];
  for (const [at, name] of lines.map((line) => line.split(" "))) if (name) hung.set(name, Number(at));
  lastAt = Math.max(lastAt, ...hung.values());
});

/** The watcher's thread asks for it in this one while it hangs, also in the middle of a regular expression. */
export const ASK_FOR_NAME = "globalThis.nameOfWork?.()";
Object.assign(globalThis, { nameOfWork: () => doing.getStore()?.name?.() });
