// What one comes back to is where it was: views that are made anew, such as the board, begin where they were left.

import { useQuery } from "@client/core/views/view";
import { type RefCallback, useCallback } from "react";

type Place = {
  readonly left: number;
  readonly top: number;
  /** The first row that began in view, and how far from the top. What lies above may have another height next time. */
  readonly row: { readonly id: string; readonly top: number } | undefined;
};

const places = new Map<string, Place>();

const topOf = (element: Element) => element.getBoundingClientRect().top;

function placeIn(scroller: HTMLElement, rows: string | undefined): Place {
  const { scrollLeft: left, scrollTop: top } = scroller;
  const start = topOf(scroller);
  const first =
    rows && top > 0 ? [...scroller.querySelectorAll(rows)].find((row) => topOf(row) >= start) : undefined;
  return { left, top, row: first && { id: first.id, top: topOf(first) - start } };
}

/** More than fill a window. */
const MANY_ROWS = 30;

function bringBack(scroller: HTMLElement, { left, top, row }: Place, selector: string | undefined): void {
  scroller.scrollTo({ left, top, behavior: "instant" });
  if (!row || !selector) return;
  const rows = [...scroller.querySelectorAll<HTMLElement>(selector)];
  const index = rows.findIndex(({ id }) => id === row.id);
  if (index < 0) return;
  // Rows that get their heights only later would push the others away, or leave too little room to scroll that far.
  const near = rows.slice(Math.max(0, index - MANY_ROWS), index + MANY_ROWS);
  const measure = (how: string) => {
    for (const each of near) each.style.contentVisibility = how;
  };
  measure("visible");
  scroller.scrollTop += topOf(rows[index]!) - topOf(scroller) - row.top;
  // By then the browser knows them.
  requestAnimationFrame(() => requestAnimationFrame(() => measure("")));
}

/** One name in each draft. */
export const usePlaceName = (view: string): string => `${useQuery(":edited-draft/id")} ${view}`;

/** The id of the row at the top, which has to be drawn for the view to begin there. */
export const keptRow = (name: string): string | undefined => places.get(name)?.row?.id;

/**
 * For the element that scrolls. Its rows, if it has any of uncertain height, are found by a selector and have ids;
 * `onLeave` gets that of the one at the top.
 */
export const useKeptPlace = (
  name: string,
  rows?: string,
  onLeave?: (row: string | undefined) => void,
): RefCallback<HTMLElement> =>
  useCallback(
    (scroller) => {
      const place = places.get(name);
      if (scroller && place) bringBack(scroller, place, rows);
      return () => {
        if (!scroller) return;
        places.set(name, placeIn(scroller, rows));
        onLeave?.(keptRow(name));
      };
    },
    [name, rows, onLeave],
  );
