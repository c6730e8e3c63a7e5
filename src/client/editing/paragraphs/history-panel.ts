// Loaded by the panel's view: menus offer the history as soon as these events have handlers.

import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { followEdits } from "@client/core/loop/guards";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { isNarrowWindow } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { closeOnEscape } from "@client/core/window/escape";
import { type Dict, equal } from "@model/data";
import { childOrder, type OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { closeParagraphPanelOps } from "@model/operations/applying/path-operations";
import { holdsAlternates } from "../focus/back-to-text";
import { backToPage, currentOrder, focusedId } from "../focus/focus-ops";
import { openHeldTexts, openingEvents } from "../focus/holders";
import { orderHolding } from "../focus/text-place";

declare module "@client/core/state/state" {
  interface EditState {
    readonly "history/paragraph"?: {
      readonly "paragraph-id"?: ParagraphId | null;
      readonly "open?"?: Dict<ParagraphId, boolean>;
      readonly tab?: ":history" | ":alts";
    };
  }
}

const panel = [":edit", ":history/paragraph"] as const;

/** The caret leaves the alternates unless the panel shows these next. */
function closing(state: State, shown?: OrderPath): Effects {
  const order = currentOrder(state);
  return mergeEffects(holdsAlternates(order) && !equal(order, shown) ? backToPage(state) : {}, {
    "apply-ops": closeParagraphPanelOps(panel, state),
  });
}

handle(":history/open", ({ state }, payload = {}) => {
  const { "paragraph-id": id = state.edit?.selection?.["focus-id"], tab = ":history" } = payload;
  const shown = state.edit?.["history/paragraph"];
  const isShown = shown?.["paragraph-id"] === id && (shown?.tab ?? ":history") === tab;
  if (!id || payload["close?"] || (isShown && !payload["open?"]))
    return mergeEffects(closing(state), {
      "dispatch-after": [event(":aux-view/set-mode", { mode: ":history", "close?": true })],
    });
  const order = childOrder(id, ":alts");
  const alternates = { "order-path": order, "editor-info": {} };
  return mergeEffects(isShown ? {} : closing(state, tab === ":alts" ? order : undefined), {
    "apply-ops": [
      setAt([...panel, ":paragraph-id"], id),
      setAt([...panel, ":open?", id], true),
      setAt([...panel, ":tab"], tab),
    ],
    dispatch: tab === ":alts" ? [event(":analyzer/init-order-path", alternates)] : [],
    // There the panel lies over the lower part of the page.
    ...(isNarrowWindow(state) && { "scroll-into-view": { "paragraph-id": id, block: "start" } }),
    "dispatch-after": [event(":aux-view/set-mode", { mode: ":history" })],
  });
});

openHeldTexts(({ edit }, order) => {
  if (!holdsAlternates(order)) return undefined;
  const { "paragraph-id": shown, tab } = edit?.["history/paragraph"] ?? {};
  const id = order[2] as ParagraphId; // that place holds an id
  const isOpen = shown === id && tab === ":alts";
  return isOpen ? [] : [event(":history/open", { "paragraph-id": id, tab: ":alts", "open?": true })];
});

// Joining two lines, or undoing that, gives the alternates to another one.
followEdits(({ state }, operations) => {
  const shown = state.edit?.["history/paragraph"]?.["paragraph-id"];
  const isFollowed = (ids: readonly ParagraphId[]) => ids.some((id) => id === focusedId(state));
  const holder = operations.reduce((id, [kind, params]) => {
    if (kind === ":merge") return params.paragraph.id === id ? params["base-id"] : id;
    const to = kind === ":paragraphs/move" && isFollowed(params["paragraph-ids"]) && params["to-path"];
    return to && holdsAlternates(to) ? (to[2] as ParagraphId) : id; // that place holds an id
  }, shown);
  return holder && holder !== shown
    ? { "apply-ops": [setAt([...panel, ":paragraph-id"], holder), setAt([...panel, ":open?", holder], true)] }
    : undefined;
});

/** The panel has taken the place of the note or stash item that its line stands in. */
handle(":history/close", ({ state }) => {
  const shown = state.edit?.["history/paragraph"]?.["paragraph-id"];
  const order = shown && orderHolding(state, shown);
  return mergeEffects(closing(state), {
    dispatch: [
      event(":aux-view/set-mode", { mode: ":history", "close?": true }),
      ...(order ? openingEvents(state, order, shown) : []),
    ],
  });
});

closeOnEscape("aux-view", event(":history/close"));
