const median = (sorted: readonly number[]): number => sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;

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

  times.sort((a, b) => a - b);
  const slow = times[Math.floor(times.length * 0.95)] ?? Number.NaN;
  console.log(`  ${name.padEnd(56)} ${inWords(median(times)).padStart(10)}   95 %: ${inWords(slow)}`);
}
