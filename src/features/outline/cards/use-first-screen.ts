import { keptRow } from "@client/ui/kept-places";
import type { Ids } from "@model/outline/outline";
import { useDeferredValue } from "react";
import { cardElementId } from "./card-events";

/** As many cards as fill a tall window. */
const FIRST_SCREEN = 16;

/**
 * A list's first cards while it is drawn for the first time, down to where it was left under this name, and all of them
 * right after.
 */
export function useFirstScreen(ids: Ids, placeName: string): Ids {
  const isDrawn = useDeferredValue(true, false);
  if (isDrawn) return ids;
  const top = keptRow(placeName);
  const before = top ? ids.findIndex((id) => cardElementId(id) === top) : 0;
  return ids.slice(0, Math.max(0, before) + FIRST_SCREEN);
}
