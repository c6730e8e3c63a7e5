// Whether the features' `late.ts` files are still on their way. `start/late-features.ts` brings them in.
import type { Keyword } from "@model/data";
import { handlerOf } from "./events";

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

/** True also while the event's handler may yet come: the event would wait for it. */
export const willBeHandled = (id: Keyword): boolean => isAwaited || handlerOf(id) !== undefined;
