const HOUR = 60 * 60_000;

/** Lets something happen a number of times an hour under one key, such as mails to one address. */
export function hourlyLimit(most: number) {
  let counts = new Map<string, number>();
  let since = Date.now();
  return (key: string): boolean => {
    // The clock may also be set back.
    if (Math.abs(Date.now() - since) > HOUR) {
      counts = new Map();
      since = Date.now();
    }
    const count = (counts.get(key) ?? 0) + 1;
    counts.set(key, count);
    return count <= most;
  };
}
