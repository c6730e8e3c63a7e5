// A narrow window shows one of the draft's texts at a time, each in a tab of its own.
import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { isNarrowWindow, uiSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import type { MobileTab } from "@client/ui/interface-state";
import { type ContainerKind, containerKind } from "@model/document/containers";
import { currentOrder, focusedId, focusPosition } from "./focus-ops";

const setting = ":mobile/editor-tab";

/** Nothing where the tab is in sight already. The comments lie over the script. */
export function showNarrowTab(state: State, tab: MobileTab): AppEvent | undefined {
  const shown = uiSetting(state, setting) ?? ":document";
  const isShown = shown === tab || (shown === ":comments" && tab === ":document");
  return isNarrowWindow(state) && !isShown ? event(":ui/set-value", { setting, value: tab }) : undefined;
}

const tabs: Partial<Record<ContainerKind, MobileTab>> = {
  ":document": ":document",
  ":note": ":notes",
  ":source-content": ":notes",
  ":stash": ":stash",
  ":board-beats": ":contents",
};

/** The event that shows the text in which the caret is, or was last. */
export function showTextOfCaret(state: State): AppEvent | undefined {
  const tab = tabs[containerKind(state, currentOrder(state))];
  return tab && showNarrowTab(state, tab);
}

afterChangesOf(
  [
    [":edit", ":selection", ":focus-id"],
    [":edit", ":selection", ":order-path"],
    [":env-info", ":window", ":narrow?"],
  ],
  event(":focus/show-tab"),
);

// An undo may take the caret into another tab's text, as may a co-writer who returns a stashed line, and the window may
// become narrow while one writes beside what the tab shows. What is typed next would be lost.
handle(":focus/show-tab", ({ state }) => {
  const id = focusedId(state);
  const show = id && showTextOfCaret(state);
  const field = id && focusPosition(state, id)?.field;
  return show && { "dispatch-after": [show], "focus-field": { "paragraph-id": id, field } };
});

afterChangesOf([[":edit", ":ui", ":settings", setting]], event(":focus/leave-tab"));

handle(":focus/leave-tab", ({ state }) => {
  const isHidden = focusedId(state) && showTextOfCaret(state);
  // It would lie over the next tab as well.
  const hasPanel = isNarrowWindow(state) && state.edit?.["history/paragraph"]?.["paragraph-id"];
  return {
    "dispatch-after": eventList(
      isHidden && event(":focus/blur"),
      hasPanel && event(":history/open", { "close?": true }),
    ),
  };
});
