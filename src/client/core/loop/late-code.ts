// Whether the features' `late.ts` files are still on their way. `start/late-features.ts` brings them in.

import type { EventId } from "./events";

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

const questions = new Set<string>();

/**
 * Names events that open a field for a question, such as a search. Whoever closes it before it is there no longer needs
 * what they typed for it. All other words that were typed meanwhile are kept, whatever they were typed for.
 */
export function opensQuestion(...ids: readonly EventId[]): void {
  for (const id of ids) questions.add(id);
}

export const isQuestion = (id: string): boolean => questions.has(id);
