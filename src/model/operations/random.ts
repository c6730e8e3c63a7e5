/** Numbers that look random and repeat with their seed, for tests that print the seed which failed. */
export type Random = {
  /** A whole number from 0 up to, not including, the limit. */
  below(limit: number): number;
  /** True once in so many times. */
  once(inSoMany: number): boolean;
  pick<T>(items: readonly T[]): T;
};

export function randomOf(seed: number): Random {
  let state = (seed * 0x9e3779b1) >>> 0;
  const next = (): number => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
  const below = (limit: number) => Math.floor(next() * limit);
  return { below, once: (inSoMany) => below(inSoMany) === 0, pick: (items) => items[below(items.length)]! };
}
