const inWords = (ms: number): string => (ms < 1 ? `${(ms * 1000).toFixed(1)} µs` : `${ms.toFixed(2)} ms`);

/**
 * Prints the median time of one run, and the slowest of twenty. `run` gets the number of the run, to work on
 * something new each time.
 */
export function measure(name: string, run: (index: number) => unknown, { ms = 500 } = {}): void {
  const warmUntil = performance.now() + ms / 5;
  let index = 0;
  do run(index++);
  while (performance.now() < warmUntil);

  globalThis.gc?.();
  const times: number[] = [];
  const until = performance.now() + ms;
  do {
    const start = performance.now();
    run(index++);
    times.push(performance.now() - start);
  } while (performance.now() < until || times.length < 5);
  report(name, times);
}

/** Prints the median of times in milliseconds, and the slowest of twenty. */
export function report(name: string, times: readonly number[]): void {
  const sorted = times.toSorted((a, b) => a - b);
  const at = (share: number) => inWords(sorted[Math.floor(sorted.length * share)] ?? Number.NaN);
  console.log(`  ${name.padEnd(56)} ${at(0.5).padStart(10)}   95 %: ${at(0.95)}`);
}
