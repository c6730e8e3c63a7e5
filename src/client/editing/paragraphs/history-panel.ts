// Loaded by the panel's view: menus offer the history as soon as these events have handlers.

import { event, handle } from "@client/core/loop/events";
import { isNarrowWindow } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { Dict } from "@model/data";
import { childOrder } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { closeParagraphPanelOps } from "@model/operations/path-operations";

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

handle(":history/open", ({ state }, payload = {}) => {
  const { "paragraph-id": id = state.edit?.selection?.["focus-id"], tab = ":history" } = payload;
  const shown = state.edit?.["history/paragraph"];
  const isShown = shown?.["paragraph-id"] === id && (shown?.tab ?? ":history") === tab;
  const closing = closeParagraphPanelOps(panel, state);
  if (!id || payload["close?"] || (isShown && !payload["open?"]))
    return {
      "apply-ops": closing,
      "dispatch-after": [event(":aux-view/set-mode", { mode: ":history", "close?": true })],
    };
  const alternates = { "order-path": childOrder(id, ":alts"), "editor-info": {} };
  return {
    "apply-ops": [
      ...closing,
      setAt([...panel, ":paragraph-id"], id),
      setAt([...panel, ":open?", id], true),
      setAt([...panel, ":tab"], tab),
    ],
    dispatch: tab === ":alts" ? [event(":analyzer/init-order-path", alternates)] : [],
    // There the panel lies over the lower part of the page.
    ...(isNarrowWindow(state) && { "scroll-into-view": { "paragraph-id": id, block: "start" } }),
    "dispatch-after": [event(":aux-view/set-mode", { mode: ":history" })],
  };
});

handle(":history/close", ({ state }) => ({
  "apply-ops": closeParagraphPanelOps(panel, state),
  dispatch: [event(":aux-view/set-mode", { mode: ":history", "close?": true })],
}));
