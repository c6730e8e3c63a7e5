/*
 * Feeds the host with what happens outside its windows: links in launch arguments and theme
 * changes of the system. Links from the first launch and from later ones take the same path,
 * `openLinkAmong`, and end as `:deeplink` events. A theme change goes out through the broadcast
 * part instead.
 */
import type { HostEvents } from "@desktop-host/loop/host-events";
import { windowEvent } from "@desktop-host/loop/window-events";
import { flavourId } from "@model/product/build";
import { component } from "./components";
import { deepLinkAmong, readDeepLink } from "./deep-links";

declare module "./components" {
  interface Components {
    /** What reaches the host from elsewhere than its windows. The last one to start. */
    readonly ":app.system/main-dispatch": ":initialized";
  }
}

/** A further launch of the application: it comes forward, and goes where the launch's link leads. */
export function heardLaunch(events: HostEvents, args: readonly string[]): void {
  // Focus is queued before the link's event, and also when the arguments hold no link.
  events.put({ payload: [":windows/focus"] });
  openLinkAmong(events, args);
}

function openLinkAmong(events: HostEvents, args: readonly string[]): void {
  const link = deepLinkAmong(args);
  if (link) events.put({ payload: [":deeplink", readDeepLink(link)] });
}

component(":app.system/main-dispatch", {
  uses: [":app.system/broadcast", ":app.system/events"],
  after: [":app.system/event-loop"],
  start(parts, { log, shell, args }) {
    log.info("booting :app.system/main-dispatch");
    try {
      log.info("Setting up default protocol client");
      // A failure here is only logged, so the start goes on and a link among the arguments is
      // still opened.
      shell.registerScheme(flavourId);
    } catch (error) {
      log.error("Error default protocol client", error);
    }
    openLinkAmong(parts[":app.system/events"], args);
    shell.onThemeChange(() =>
      parts[":app.system/broadcast"]([
        windowEvent(":app/theme-changed", { theme: shell.isDark() ? "night" : "day" }),
      ]),
    );
    log.info("booted :app.system/main-dispatch");
    return ":initialized";
  },
});
