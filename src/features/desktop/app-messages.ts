import { component } from "@client/core/loop/components";
import { event, handle, receivedEvent } from "@client/core/loop/events";
import { pageInputs } from "@client/core/start/page-inputs";
import { decode } from "@model/data";

declare module "@client/core/loop/components" {
  interface Components {
    /** Hears what the desktop host says; in a browser there is none. */
    readonly ":editor.system/app-messages": null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Events from the host, as the text that it sent. */
    ":app/dispatch": string;
  }
}

component(":editor.system/app-messages", {
  uses: [":main-events"],
  start(parts, { window }) {
    const host = pageInputs(window).isDesktop ? window.desktopHost : undefined;
    const { put } = parts[":main-events"];
    host?.receive("app-dispatch", (_, text) => put(event(":app/dispatch", String(text))));
    host?.receive("focused", () => put(event(":window/focused")));
    host?.receive("blured", () => put(event(":window/blurred")));
    host?.receive("will-quit", () => put(event(":app/will-quit", {})));
    return null;
  },
  // The page's receivers stay through a development reload.
  resume: (previous) => previous,
});

handle(":app/dispatch", (_, text) => {
  const events = decode(text);
  const received = Array.isArray(events) ? events.map(receivedEvent) : [];
  return { dispatch: received.filter((each) => each !== undefined) };
});
