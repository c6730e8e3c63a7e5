import type { AppMenu } from "@model/desktop/app-menu";

// What the client asks of the desktop or iOS app around its page.
declare module "@client/core/loop/events" {
  interface Events {
    /** Opens the login, or the sign-up, in the system's browser. */
    ":app/open-auth": { readonly "signup?"?: boolean };
    /** The writer has set out for the system's browser, so the link that comes back is wanted. */
    ":app/expect-signin": null;
    ":app/request-signin": { readonly provider: string };
    /** Gives the app the login as a cookie, for addresses that it opens by itself. */
    ":app/set-auth-token": null;
    ":app/remove-auth-token": null;
    /** From the desktop host: it has told the window all that it needs to start. */
    ":app/after-ready": null;
    ":app.updates/check": null;
    ":app.updates/hide-ready": null;
    ":app.updates/show-dialog": null;
    /** What the shell around the page knows about the system; a plain browser tells that there is none. */
    ":app/system-config": {
      readonly "app-store?"?: boolean;
      readonly "reset?"?: boolean;
      readonly "tablet?"?: boolean;
      readonly theme?: "night" | "day";
      readonly "os-info"?: object;
    };
    /** A link of our scheme, opened somewhere else on this machine. */
    ":app/deeplink": { readonly path: string | null; readonly params: unknown };
    /** The menu for what this window shows. */
    ":app/menu": { readonly menu: AppMenu };
    /** What another window wants to have in everybody's log. */
    ":app/log": unknown;
    /** The host asks the window to close, as its own button does. */
    ":window/close-from-host": null;
    /** The system, or the setting for our windows, went from light to dark or back. */
    ":app/theme-changed": { readonly theme: "night" | "day" };
    /** Something failed in the desktop host; `event` is what it was doing. */
    ":app/error": {
      readonly error: { readonly message: string; readonly stack?: string | undefined };
      readonly event?: unknown;
    };
    /** Half a minute after the start, when the writer no longer waits for anything. */
    ":after-init": null;
  }
}
