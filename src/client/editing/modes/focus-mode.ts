import { event, handle } from "@client/core/loop/events";
import { isNarrowWindow, isUiToggled } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";

declare module "@client/core/state/state" {
  interface EditState {
    readonly view?: { readonly "focus-mode?"?: boolean };
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Hides what stands around the page, or brings it back. */
    ":focus-mode/toggle": { readonly "enter?"?: boolean; readonly "turn-off?"?: boolean };
  }
}

const path = [":edit", ":view", ":focus-mode?"] as const;

handle(":focus-mode/toggle", ({ state }, asked) => {
  const wasOn = Boolean(state.edit?.view?.["focus-mode?"]);
  const isOn = !asked?.["turn-off?"] && (asked?.["enter?"] ?? !wasOn);
  if (isOn === wasOn) return;
  return {
    "apply-ops": [
      setAt(path, isOn),
      // The bar at the top leaves too, but a narrow window has no other way back.
      setAt([":edit", ":top-menu", ":show?"], isNarrowWindow(state)),
      // Choosing a tab has marked a pinned sidebar as open, which would now float over the text.
      ...([":sidebar", ":sidebar-right"] as const).map((side) => setAt([":edit", side, ":open?"], false)),
    ],
    "host/events": state["env-info"]?.["ios?"] &&
      !isNarrowWindow(state) && [[":ios/hide-bars", { hide: isOn }]],
    metrics: isOn ? [["target-mode-focus-mode-started"]] : [],
    dispatch: [
      event(":settings/set", { p: [":view", ":focus-mode?"], v: isOn }),
      event(":layout/recalculate-format"),
      ...(!isOn && isUiToggled(state, ":drunk-mode") ? [event(":drunk-mode/exit")] : []),
    ],
  };
});
