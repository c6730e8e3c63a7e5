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
    /** Takes the first of the account that has waited longest for a turn, among those that may have one. */
    next(mayGo: (accountId: string) => boolean = () => true): Item | undefined {
      for (const [accountId, items] of waiting) {
        if (!mayGo(accountId)) continue;
        const item = items.shift();
        waiting.delete(accountId);
        if (items.length > 0) waiting.set(accountId, items);
        return item;
      }
      return undefined;
    },
    count: (accountId: string): number => waiting.get(accountId)?.length ?? 0,
  };
}
