import { log } from "@client/core/errors/log";
import { effect } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { minutes } from "@client/core/views/numbers";
import { type MuteLength, muteLength } from "@model/notifications/settings";
import { settingsOf } from "./settings-events";

declare module "@client/core/loop/events" {
  interface Events {
    ":notifications/set-mute": { readonly until: MuteLength | null };
    /** Ends a mute "until app is closed" unless it was set in this tab. */
    ":notifications/resume-mute": null;
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    readonly "notifications/tab-mark"?: ":leave" | ":look-for" | false;
  }
}

const TAB_MARK = "notifications-muted";

effect("notifications/tab-mark", (step, { platform, dispatch }) => {
  try {
    const tab = platform.window.sessionStorage;
    if (step === ":leave") tab.setItem(TAB_MARK, "true");
    else if (tab.getItem(TAB_MARK) === null) dispatch(event(":notifications/set-mute", { until: null }));
  } catch (error) {
    log.warn("editor.notifications", "The tab's storage can't be used", error);
  }
});

handle(":notifications/set-mute", ({ now }, { until }) => {
  const mute = { until, "expires-at": until === ":one-hour" ? new Date(now + minutes(60)) : null };
  return {
    "notifications/tab-mark": until === ":close-app" && ":leave",
    dispatch: [event(":settings/set", { p: [":notifications", ":mute"], v: mute })],
  };
});

handle(":notifications/resume-mute", ({ state }) => ({
  "notifications/tab-mark": muteLength(settingsOf(state)) === ":close-app" && ":look-for",
}));
