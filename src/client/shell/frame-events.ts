import { eventList } from "@client/core/loop/event-list";
import { event, handle } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { isNarrowWindow, uiSetting } from "@client/core/state/accessors";

declare module "@client/core/loop/events" {
  interface Events {
    ":settings/toggle-popover": null;
    /** The same menu, or its like in a narrow window. */
    ":settings/show-popover": { readonly "close?"?: boolean };
    /** Page breaks as a thin line, in place of the pages' margins. */
    ":settings/set-condensed": { readonly "on?": boolean };
    ":dev/disconnect": null;
    /** Starts the page anew at the desk. */
    ":dev/refresh-desk": null;
  }
}

const flag = ":settings/popover-open?";

handle(":settings/toggle-popover", () => ({ dispatch: [event(":ui/toggle", { flag })] }));

handle(":settings/show-popover", ({ state }, how) => {
  const opens = !how?.["close?"];
  if (!isNarrowWindow(state))
    return { dispatch: [event(opens ? ":ui/toggle-on" : ":ui/toggle-off", { flag })] };
  // It hangs below the draft's own bar, which the other tabs replace.
  const tab = uiSetting(state, ":mobile/editor-tab") ?? ":document";
  const hasBar = tab === ":document" || tab === ":contents";
  return {
    dispatch: eventList(
      opens && !hasBar && event(":ui.mobile/set-editor-tab", { tab: ":document" }),
      event(":ui/set-value", { setting: ":top-menu/panel", value: opens ? ":view-menu" : null }),
    ),
  };
});

handle(":settings/set-condensed", (_, { "on?": isOn }) => ({
  dispatch: [event(":settings/set", { p: [":view", ":condensed?"], v: isOn })],
}));

handle(":dev/disconnect", () => ({ "disconnect-channel": true }));

// The draft is not left first: the reload could cut off the storing of its unsent edits, which a closing page
// finishes at once.
handle(":dev/refresh-desk", () => ({
  "set-browser-path": { path: "/desk", topic: topic(":desk") },
  reload: { "same-page?": true },
}));
