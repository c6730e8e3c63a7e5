// A card or an alternate beside the page can close or go while its writer types in it. Writing then goes on in the text.

import { type AppEvent, event } from "@client/core/loop/events";
import { editorView } from "@client/core/state/editor-view";
import type { State } from "@client/core/state/state";
import { mainOrder, type OrderPath, orderIds } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { linkedParagraph } from "@model/outline/outline";
import type { CaretLeft } from "../state";
import { currentOrder, focusedId, isBehindView, leftBehind } from "./focus-ops";
import { showTextOfCaret } from "./narrow-tab";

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

/** Where the writer is, best first: at the caret, or where it was if they still look there, and at the top of the page. */
export function writersPlaces(state: State): readonly CaretLeft[] {
  const { "rendered-ids": drawn, "top-paragraph-id": top } = state.edit?.["page/window"] ?? {};
  const left = leftBehind(state) ?? state.edit?.selection?.blurred;
  const isScrolledAway = left?.["scrolled?"] && drawn && !drawn.includes(left["paragraph-id"]);
  // From a card beside the page, the next one would put the board in front of it.
  const isBesidePage = holdsCards(currentOrder(state)) && editorView(state) === ":script";
  const isAway = isScrolledAway || isBesidePage || isBehindView(state) || showTextOfCaret(state);
  const onPage = top && !isBehindView(state, mainOrder) ? [{ "paragraph-id": top }] : [];
  return left && !isAway ? [left, ...onPage] : onPage;
}

/** Does nothing while the caret has a place. */
export function backToText(state: State): AppEvent {
  const near = textBeside(state, focusedId(state));
  const index = near ? orderIds(state).indexOf(near) : 0;
  return event(":focus/regain", { "order-path": mainOrder, index: Math.max(0, index) });
}
