// Whether the features' `late.ts` files are still on their way. `start/late-features.ts` brings them in.
import type { Keyword } from "@model/data";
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

const keyboardMovers = new Set<Keyword>();

/** Names events that put the keyboard into another field. While they wait for the late code, the next keys wait too. */
export function declareKeyboardMovers(...ids: readonly EventId[]): void {
  for (const id of ids) keyboardMovers.add(id);
}

export const movesKeyboard = (id: Keyword): boolean => keyboardMovers.has(id);
