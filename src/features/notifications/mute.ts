import { log } from "@client/core/errors/log";
import { effect } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { minutes } from "@client/core/views/numbers";
import { type MuteLength, muteLength } from "@model/notifications/settings";
import { settingsOf } from "./settings-events";

declare module "@client/core/loop/events" {
  interface Events {
    ":notifications/set-mute": { readonly until: MuteLength | null };
    /** Ends a mute "until app is closed" when this is the account's only window, and a new one. */
    ":notifications/resume-mute": null;
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    /** Marks this tab, also over reloads. One that had no mark may end the mute. */
    readonly "notifications/mark-tab"?: { readonly "ends-mute?": boolean };
  }
}

const TAB_MARK = "notifications-muted";

effect("notifications/mark-tab", ({ "ends-mute?": endsMute }, { platform, dispatch }) => {
  try {
    const tab = platform.window.sessionStorage;
    const isNew = tab.getItem(TAB_MARK) === null;
    tab.setItem(TAB_MARK, "true");
    if (isNew && endsMute) dispatch(event(":notifications/set-mute", { until: null }));
  } catch (error) {
    log.warn("editor.notifications", "The tab's storage can't be used", error);
  }
});

handle(":notifications/set-mute", ({ now }, { until }) => {
  const mute = { until, "expires-at": until === ":one-hour" ? new Date(now + minutes(60)) : null };
  return {
    "notifications/mark-tab": { "ends-mute?": false },
    dispatch: [event(":settings/set", { p: [":notifications", ":mute"], v: mute })],
  };
});

handle(":notifications/resume-mute", ({ state }) => {
  const isOnlyWindow = state["notifications/current"]?.["only-window?"] === true;
  const endsMute = isOnlyWindow && muteLength(settingsOf(state)) === ":close-app";
  return { "notifications/mark-tab": { "ends-mute?": endsMute } };
});
