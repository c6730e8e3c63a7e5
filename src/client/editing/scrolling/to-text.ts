import { type AppEvent, type Events, event } from "@client/core/loop/events";
import { isMergeTopic } from "@client/core/state/accessors";
import { editorView } from "@client/core/state/editor-view";
import type { State } from "@client/core/state/state";
import { showNarrowTab } from "../focus/narrow-tab";

/**
 * Brings the text to the front from whatever view or tab; nothing while it is there. Whoever leads to a paragraph of it
 * needs only `:focus/scroll-to`.
 */
export function toText(state: State, how?: Events[":outline/hide-board"]): AppEvent | undefined {
  // Its one sheet may show a note or the board.
  if (isMergeTopic(state))
    return state.edit?.merge?.["subdoc-id"]
      ? event(":merge/set-active-subdoc", { "subdoc-id": null })
      : undefined;
  const view = editorView(state);
  if (!view) return showNarrowTab(state, ":document");
  return view === ":script" ? undefined : event(":nav-bar/set-view", { ...how, view: ":script" });
}
