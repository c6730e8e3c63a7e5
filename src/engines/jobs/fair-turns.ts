import { fairQueue } from "./fair-queue";

/**
 * Lets so much work go on at once, and of one account less. Those whose work waits take turns, the lowest `rank` first.
 */
export function fairTurns(mostAtOnce: number, mostOfOne = mostAtOnce, rank?: (accountId: string) => number) {
  const waiting = fairQueue<() => void>();
  const running = new Map<string, number>();
  let all = 0;
  const mayGo = (accountId: string): boolean => (running.get(accountId) ?? 0) < mostOfOne;
  const begin = (accountId: string): void => {
    all++;
    running.set(accountId, (running.get(accountId) ?? 0) + 1);
  };
  function end(accountId: string): void {
    all--;
    const rest = running.get(accountId)! - 1;
    if (rest > 0) running.set(accountId, rest);
    else running.delete(accountId);
    waiting.next(mayGo, rank)?.();
  }
  return {
    async run<Result>(accountId: string, work: () => Promise<Result>): Promise<Result> {
      if (all < mostAtOnce && mayGo(accountId)) begin(accountId);
      else
        await new Promise<void>((resolve) =>
          waiting.add(accountId, () => {
            begin(accountId);
            resolve();
          }),
        );
      try {
        return await work();
      } finally {
        end(accountId);
      }
    },
    countWaiting: waiting.count,
  };
}
