import { fairQueue } from "@engines/jobs/fair-queue";

/** Settles when the account's next request may go on. Between any two, messages and new requests are taken in. */
export function openTurns(): (accountId: string) => Promise<void> {
  const queue = fairQueue<() => void>();
  let open = 0;
  const goOn = (): void => {
    queue.next()?.();
    if (--open > 0) setImmediate(goOn);
  };
  return (accountId) =>
    new Promise((resolve) => {
      queue.add(accountId, resolve);
      if (++open === 1) setImmediate(goOn);
    });
}
