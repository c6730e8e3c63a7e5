// Loaded by the panel's view: menus offer the history as soon as these events have handlers.
import { event, handle } from "../core/events";
import type { Dict } from "../data";
import { childOrder } from "../document/paragraph";
import type { ParagraphId } from "../document/rich-text";
import { closeParagraphPanelOps } from "../operations/path-operations";

declare module "../core/state" {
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
  const isShown = state.edit?.["history/paragraph"]?.["paragraph-id"] === id;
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
      { p: [...panel, ":paragraph-id"], set: id },
      { p: [...panel, ":open?", id], set: true },
      { p: [...panel, ":tab"], set: tab },
    ],
    dispatch: tab === ":alts" ? [event(":analyzer/init-order-path", alternates)] : [],
    "dispatch-after": [event(":aux-view/set-mode", { mode: ":history" })],
  };
});

handle(":history/close", ({ state }) => ({
  "apply-ops": closeParagraphPanelOps(panel, state),
  dispatch: [event(":aux-view/set-mode", { mode: ":history", "close?": true })],
}));
