// Texts beside the page stand in something that can be closed, such as a note. Whoever owns that says here how it opens.

import type { AppEvent } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import type { OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";

/** What opens the order with this paragraph for somebody who goes on there; nothing for an order of others. */
type Opening = (state: State, order: OrderPath, id?: ParagraphId) => readonly AppEvent[] | undefined;

const openings: Opening[] = [];

export const openHeldTexts = (opening: Opening): void => void openings.push(opening);

/** Nothing for the page and what else is always open. */
export function openingEvents(...held: Parameters<Opening>): readonly AppEvent[] {
  for (const opening of openings) {
    const events = opening(...held);
    if (events) return events;
  }
  return [];
}
