import { continueAt } from "../core/addresses";
import { component } from "../core/components";
import { event, handle } from "../core/events";
import { pageInputs } from "../core/page-inputs";
import { lookup } from "../data";

declare module "../core/components" {
  interface Components {
    /** Reads what the page's address hands over for a login. */
    readonly ":login-hand-over": null;
  }
}

declare module "../core/events" {
  interface Events {
    ":login/hand-over": { readonly "continue-at": string | null; readonly token: string | null };
  }
}

declare module "../core/state" {
  interface Session {
    /** Signs this browser in once; one of our apps has made it. */
    readonly "login-token"?: string | null;
  }
}

component(":login-hand-over", {
  uses: [":main-events", ":editor.system/storage", ":initial-account"],
  start(parts, { window }) {
    const stored = lookup(parts[":editor.system/storage"].startData, "continue-at");
    const isSignedIn = Boolean(parts[":initial-account"]);
    const address =
      continueAt(window.location, pageInputs(window).host) ??
      (!isSignedIn && typeof stored === "string" ? stored : null);
    const token = isSignedIn ? null : new URL(window.location.href).searchParams.get("login-token");
    if (address || token)
      parts[":main-events"].put(event(":login/hand-over", { "continue-at": address, token }));
    return null;
  },
  resume: () => null,
});

handle(":login/hand-over", (_, { "continue-at": address, token }) => ({
  "apply-ops": [
    { p: [":continue-at"], set: address },
    { p: [":session", ":login-token"], set: token },
  ],
}));
