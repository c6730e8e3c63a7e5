import { fairQueue } from "./fair-queue";

/**
 * Lets so much work go on at once, and of one account less. Those whose work waits take turns, the lowest `rank` first.
 * Those who are slow never take the last place, and while they have all there is one more for others.
 */
export function fairTurns(
  mostAtOnce: number,
  mostOfOne = mostAtOnce,
  rank?: (accountId: string) => number,
  isSlow: (accountId: string) => boolean = () => false,
) {
  const waiting = fairQueue<() => void>();
  const running = new Map<string, number>();
  let all = 0;
  function mayGo(accountId: string): boolean {
    if ((running.get(accountId) ?? 0) >= mostOfOne) return false;
    const slow = [...running].reduce((sum, [id, count]) => (isSlow(id) ? sum + count : sum), 0);
    if (isSlow(accountId)) return all < mostAtOnce && slow < mostAtOnce - 1;
    return all < mostAtOnce || (all === mostAtOnce && slow === all);
  }
  const begin = (accountId: string): void => {
    all++;
    running.set(accountId, (running.get(accountId) ?? 0) + 1);
  };
  function end(accountId: string): void {
    all--;
    const rest = running.get(accountId)! - 1;
    if (rest > 0) running.set(accountId, rest);
    else running.delete(accountId);
    goOn();
  }
  /** Begins what may go by now, also after somebody has become slow. */
  function goOn(): void {
    for (let next = waiting.next(mayGo, rank); next; next = waiting.next(mayGo, rank)) next();
  }
  return {
    goOn,
    async run<Result>(accountId: string, work: () => Promise<Result>): Promise<Result> {
      if (mayGo(accountId)) begin(accountId);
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
