// Whether the features' `late.ts` files are still on their way. `start/late-features.ts` brings them in.

let isAwaited = false;
const watchers = new Set<() => void>();

export const awaitsLateCode = (): boolean => isAwaited;

export function setAwaitsLateCode(awaits: boolean): void {
  isAwaited = awaits;
  for (const changed of watchers) changed();
}

export function watchLateCode(changed: () => void): () => void {
  watchers.add(changed);
  return () => watchers.delete(changed);
}
