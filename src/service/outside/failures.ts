import { log } from "@service/log";

const PAUSE_MS = 60_000;
const toldAt = new Map<string, number>();

/**
 * Tells whoever runs the service why another one doesn't do its work; its users only read that it doesn't. Once a
 * minute is enough. Of the address only the host is named: the rest may hold a key.
 */
export function logFailure(who: string, address: string, failure: unknown): void {
  // What `fetch` throws has the reason as its cause.
  const { code, message } = ((failure as Error).cause ?? failure) as { code?: string; message?: string };
  const reason =
    failure instanceof Response ? `answered with ${failure.status}` : `can't be reached: ${code ?? message}`;
  const sentence = `${who} at ${new URL(address).host} ${reason}`;
  const now = performance.now();
  if (now - (toldAt.get(sentence) ?? Number.NEGATIVE_INFINITY) < PAUSE_MS) return;
  toldAt.set(sentence, now);
  log.error(sentence);
}
