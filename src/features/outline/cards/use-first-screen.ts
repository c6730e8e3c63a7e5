import type { Ids } from "@model/outline/outline";
import { useDeferredValue } from "react";

/** As many cards as fill a tall window. */
const FIRST_SCREEN = 16;

/** A list's first cards while it is drawn for the first time, and all of them right after. */
export function useFirstScreen(ids: Ids): Ids {
  return useDeferredValue(true, false) ? ids : ids.slice(0, FIRST_SCREEN);
}
