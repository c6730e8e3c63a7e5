import type { Box } from "@client/core/window/sight";
import { equal } from "@model/data";
import { useEffect, useState } from "react";

const PAUSE_MS = 150;

/** An id may leave out the paragraph at its end: only the one with the caret has such an element. */
const elementOf = (id: string): Element | null =>
  document.getElementById(id) ?? document.querySelector(`[id^="${CSS.escape(id)}-"]`);

function boxOf(id: string): Box | undefined {
  const element = elementOf(id);
  if (
    !element ||
    element.closest("[inert]") ||
    element.checkVisibility?.({ opacityProperty: true }) === false
  )
    return undefined;
  const { left, top, right, bottom, width } = element.getBoundingClientRect();
  const isInside = right > 0 && bottom > 0 && left < innerWidth && top < innerHeight;
  return width > 0 && isInside ? { left, top, right, bottom } : undefined;
}

/** Where an element is, as long as it can be seen. It may come, move and go at any time, and nothing tells of that. */
export function useTarget(id: string | undefined): Box | undefined {
  const [box, setBox] = useState<Box>();
  useEffect(() => {
    if (!id) return;
    const measure = () => {
      const now = boxOf(id);
      setBox((before) => (equal(before, now) ? before : now));
    };
    measure();
    const timer = setInterval(measure, PAUSE_MS);
    window.addEventListener("resize", measure);
    return () => {
      clearInterval(timer);
      window.removeEventListener("resize", measure);
      setBox(undefined);
    };
  }, [id]);
  return box;
}
