// One thread answers everybody. What it does in somebody's name is measured and added up: whoever has kept it for long
// lately comes behind all others, and after a long step rests as long.

/** After so long, half of what was counted is forgotten. */
const LATELY_MS = 1000;
/** Whose step takes longer than this rests as long before the next. */
const LONG_MS = 50;

let spent = new Map<string, number>();
let since = performance.now();
const resting = new Set<string>();
const wakers = new Set<() => void>();

/** `wake` is called whenever somebody may go on, until what this gives is called. */
export function onRested(wake: () => void): () => void {
  wakers.add(wake);
  return () => void wakers.delete(wake);
}

export const isResting = (id: string): boolean => resting.has(id);

export const spentLately = (id: string): number => spent.get(id) ?? 0;

export function countTime(id: string, milliseconds: number): void {
  const now = performance.now();
  if (now - since > LATELY_MS) {
    spent = new Map([...spent].flatMap(([each, sum]) => (sum > 1 ? [[each, sum / 2]] : [])));
    since = now;
  }
  spent.set(id, spentLately(id) + milliseconds);
  if (milliseconds <= LONG_MS) return;
  resting.add(id);
  setTimeout(() => {
    resting.delete(id);
    for (const wake of wakers) wake();
  }, milliseconds);
}
