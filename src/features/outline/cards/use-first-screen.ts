import { answerNow, useApp } from "@client/core/views/view";
import { keptRow } from "@client/ui/kept-places";
import type { ParagraphId } from "@model/document/rich-text";
import type { Ids } from "@model/outline/outline";
import { useDeferredValue } from "react";
import { cardElementId } from "./card-events";

/** As many cards as fill a tall window. */
const FIRST_SCREEN = 16;

/**
 * A list's first cards while it is drawn for the first time, down to where it was left under this name and to the last
 * open one, which may have been asked for, and all of them right after.
 */
export function useFirstScreen(ids: Ids, placeName: string): Ids {
  const app = useApp();
  const isDrawn = useDeferredValue(true, false);
  if (isDrawn) return ids;
  const top = keptRow(placeName);
  const isReached = (id: ParagraphId) =>
    cardElementId(id) === top || answerNow(app, ":paragraph/edit-info", id)?.["card-open?"];
  return ids.slice(0, Math.max(0, ids.findLastIndex(isReached)) + FIRST_SCREEN);
}
