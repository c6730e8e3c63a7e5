/**
 * What waits, in each account's own order. Whoever asks for much at once waits for it alone: after each of their
 * requests comes one of everybody else's.
 */
export function fairQueue<Item>() {
  const waiting = new Map<string, Item[]>();
  return {
    add(accountId: string, item: Item): void {
      const items = waiting.get(accountId);
      if (items) items.push(item);
      else waiting.set(accountId, [item]);
    },
    /** As the account's next. */
    putBack(accountId: string, item: Item): void {
      waiting.set(accountId, [item, ...(waiting.get(accountId) ?? [])]);
    },
    /**
     * Takes the first of the account that has used least, and among equals of the one that has waited longest for a turn.
     * Those that may not go are passed over.
     */
    next(mayGo: (accountId: string) => boolean = () => true, used: (accountId: string) => number = () => 0) {
      let best: string | undefined;
      let least = Number.POSITIVE_INFINITY;
      for (const accountId of waiting.keys()) {
        const own = used(accountId);
        if (own >= least || !mayGo(accountId)) continue;
        best = accountId;
        least = own;
      }
      if (best === undefined) return undefined;
      const items = waiting.get(best)!;
      const item = items.shift();
      waiting.delete(best);
      if (items.length > 0) waiting.set(best, items);
      return item;
    },
    count: (accountId: string): number => waiting.get(accountId)?.length ?? 0,
  };
}
