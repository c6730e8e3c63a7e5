import { isOnlyAway } from "@client/core/window/leaving";
import { useEffect, useRef, useState } from "react";

/**
 * What somebody types in a field, until the field is left and shows again what is stored. Who only looks at another window
 * goes on as they left it.
 */
export function useTyped(stored: string) {
  const [typed, setTyped] = useState<string>();
  const [handedOver, setHandedOver] = useState<string>();
  const keep = (text: string | undefined) => {
    setTyped(text);
    setHandedOver(text);
  };
  // Stored as it was typed, it follows co-writers again, however long its writer stays away.
  if (typed !== undefined && typed === handedOver && typed === stored) keep(undefined);
  return {
    typed,
    setTyped,
    /** For `onBlur`. Returns what was typed and is still to be stored. */
    handOver({ target }: { readonly target: EventTarget }): string | undefined {
      keep(isOnlyAway(target) ? typed : undefined);
      return typed === (handedOver ?? stored) ? undefined : typed;
    },
  };
}

/** For what is stored when a field is left, and also when it goes away before, as with a co-writer's move of its row. */
export function useUnstored() {
  const unstored = useRef<() => void>(undefined);
  const [store] = useState(() => () => {
    const pending = unstored.current;
    unstored.current = undefined;
    pending?.();
  });
  useEffect(() => store, [store]);
  return { unstored, store };
}
