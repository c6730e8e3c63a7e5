const HOUR = 60 * 60_000;

/** Counts what happens under each key, and forgets it after an hour. */
export function hourlyCounts() {
  let counts = new Map<string, number>();
  let since = Date.now();
  const of = (key: string): number => {
    // The clock may also be set back.
    if (Math.abs(Date.now() - since) > HOUR) {
      counts = new Map();
      since = Date.now();
    }
    return counts.get(key) ?? 0;
  };
  return {
    of,
    add(key: string): number {
      const count = of(key) + 1;
      counts.set(key, count);
      return count;
    },
  };
}

/** Lets something happen a number of times an hour under one key, such as mails to one address. */
export function hourlyLimit(most: number) {
  const counts = hourlyCounts();
  return (key: string): boolean => counts.add(key) <= most;
}
