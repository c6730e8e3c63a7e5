import { createContext, type RefObject, useLayoutEffect, useState } from "react";

/** The columns of days that rows draw, by their positions; the second is the first that they don't. */
type DaySpan = readonly [from: number, to: number];

const allDays: DaySpan = [0, Number.POSITIVE_INFINITY];

export const DaysInSight = createContext(allDays);

/** It moves a week at a time, so that scrolling sideways seldom draws the rows anew. */
const STEP = 7;

/** `lead` is the width of the columns before the days. */
export function useDaysInSight(
  scroller: RefObject<HTMLElement | null>,
  lead: number,
  dayWidth: number | undefined,
): DaySpan {
  const [span, setSpan] = useState<DaySpan>([0, 0]);
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element || !dayWidth) return;
    const stepAt = (x: number) => Math.floor((x - lead) / dayWidth / STEP);
    const follow = () => {
      const from = STEP * Math.max(0, stepAt(element.scrollLeft) - 1);
      const to = STEP * Math.max(0, stepAt(element.scrollLeft + element.clientWidth) + 2);
      setSpan((last) => (last[0] === from && last[1] === to ? last : [from, to]));
    };
    follow();
    const sizes = new ResizeObserver(follow);
    sizes.observe(element);
    element.addEventListener("scroll", follow);
    return () => {
      sizes.disconnect();
      element.removeEventListener("scroll", follow);
    };
  }, [scroller, lead, dayWidth]);
  return span;
}
