// A card or an alternate beside the page can close or go while its writer types in it. Writing then goes on in the text.

import { type AppEvent, event } from "@client/core/loop/events";
import { editorView } from "@client/core/state/editor-view";
import type { State } from "@client/core/state/state";
import { mainOrder, type OrderPath, orderIds } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { linkedParagraph } from "@model/outline/outline";
import { currentOrder, focusedId } from "./focus-ops";

export const holdsCards = (path: OrderPath | undefined): boolean => path?.[1] === ":outline";

export const holdsAlternates = (path: OrderPath): boolean =>
  path[3] === ":alts" || path[3] === ":session-alts";

/** Or in an alternate there. On the board the cards themselves are what one writes in. */
export function isInCardBesidePage(state: State): boolean {
  const path = currentOrder(state);
  const isInCard = focusedId(state) !== undefined && (holdsCards(path) || holdsAlternates(path));
  return isInCard && editorView(state) === ":script";
}

/** The paragraph that the beat begins at; for other cards, the first one in view. */
export const textBeside = (state: State, cardId: ParagraphId | undefined): ParagraphId | undefined =>
  linkedParagraph(state, cardId)?.id ??
  state.edit?.["page/window"]?.["top-paragraph-id"] ??
  orderIds(state)[0];

/** Does nothing while the caret has a place. */
export function backToText(state: State): AppEvent {
  const near = textBeside(state, focusedId(state));
  const index = near ? orderIds(state).indexOf(near) : 0;
  return event(":focus/regain", { "order-path": mainOrder, index: Math.max(0, index) });
}
