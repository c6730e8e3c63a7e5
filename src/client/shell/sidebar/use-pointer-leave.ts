import { type PointerEvent, useEffect, useRef } from "react";

/**
 * Handlers for an element that tell when the pointer has left it and the menus that it opened. A menu that closes
 * under the pointer reports no leaving, so arriving anywhere else counts too. A finger that is lifted hasn't left.
 */
export function usePointerLeave(onLeave: () => void) {
  const lastInside = useRef<globalThis.PointerEvent>(null);
  const leave = () => {
    if (!lastInside.current) return;
    lastInside.current = null;
    onLeave();
  };
  const latest = useRef(leave);
  latest.current = leave;
  useEffect(() => {
    // The element's own handler has seen the event by the time it reaches the document.
    const arrive = (over: globalThis.PointerEvent) => {
      const inside = lastInside.current;
      // A mouse that rests elsewhere arrives at whatever moves under it.
      const isResting = over.pointerType === "mouse" && inside?.pointerType === "touch";
      if (over !== inside && !isResting) latest.current();
    };
    document.addEventListener("pointerover", arrive);
    return () => document.removeEventListener("pointerover", arrive);
  }, []);
  return {
    onPointerOver: ({ nativeEvent }: PointerEvent) => {
      lastInside.current = nativeEvent;
    },
    onPointerLeave: ({ pointerType }: PointerEvent) => pointerType === "touch" || leave(),
  };
}
