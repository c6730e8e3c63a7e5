/*
 * Keeps a value outside React and calls its watchers when it changes; `useCellValue` subscribes a
 * component to it.
 */
import type { Reference } from "@client/core/views/view";
import { useCallback, useSyncExternalStore } from "react";

/** A value that a view keeps for itself and hands to the controls inside it. */
export interface Cell<Value> extends Reference<Value> {
  set(value: Value): void;
}

export function cell<Value>(initial: Value): Cell<Value> {
  let value = initial;
  const watchers = new Set<() => void>();
  return {
    get: () => value,
    set(next) {
      // An object changed in place is still the same one and tells nobody.
      if (Object.is(next, value)) return;
      value = next;
      // Copied, so that watchers may come and go during the round.
      for (const changed of [...watchers]) changed();
    },
    watch(changed) {
      watchers.add(changed);
      return () => watchers.delete(changed);
    },
  };
}

export function useCellValue<Value>(of: Reference<Value>): Value {
  // Kept between renders, or React would subscribe anew each time.
  const watch = useCallback((changed: () => void) => of.watch(changed), [of]);
  return useSyncExternalStore(watch, () => of.get());
}
