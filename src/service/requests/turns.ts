// Whoever asks for much at once waits for it alone: after each of their requests comes one of everybody else's.

/** What waits, in each account's own order. All visitors are one. */
export function fairQueue<Item>() {
  const waiting = new Map<string, Item[]>();
  return {
    add(accountId: string, item: Item): void {
      const items = waiting.get(accountId);
      if (items) items.push(item);
      else waiting.set(accountId, [item]);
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
  };
}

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
