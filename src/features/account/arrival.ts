import { component } from "@client/core/loop/components";
import { event, handle } from "@client/core/loop/events";
import { continueAt } from "@client/core/routes/addresses";
import { pageInputs } from "@client/core/start/page-inputs";
import { setAt } from "@client/core/state/set-at";
import type { Session } from "@client/core/state/state";
import { lookup } from "@model/data";
import { serviceFacts } from "@model/product/service-facts";

declare module "@client/core/loop/components" {
  interface Components {
    /** Reads what the page's address hands over for a login. */
    readonly ":login-hand-over": null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** The service has sent the visitor back from Apple or Google without a login. */
    ":login/provider-failed": null;
    ":login/hand-over": {
      readonly "continue-at": string | null;
      readonly token: string | null;
      readonly "own?"?: boolean;
      readonly "left-at"?: Session["left-at"];
    };
  }
}

declare module "@client/core/state/state" {
  interface Session {
    /** Signs this browser in once; one of our apps has made it. */
    readonly "login-token"?: string | null;
    /** This browser has set out for it, to Apple or Google. */
    readonly "own-login-token?"?: boolean;
  }
}

component(":login-hand-over", {
  uses: [":main-events", ":editor.system/storage", ":initial-account", ":editor.system/topic"],
  start(parts, { window }) {
    const stored = lookup(parts[":editor.system/storage"].startData, "continue-at");
    const isSignedIn = Boolean(parts[":initial-account"]);
    // A link to a script or project, as in a mail, that has to wait for the login.
    const isLink = /^\/(drafts|desk\/projects)\/./.test(window.location.pathname);
    const page = pageInputs(window);
    const address =
      continueAt(window.location, page.host) ??
      (serviceFacts(page.extraData)["from-app?"] ? page.url("/auth/open-app") : null) ??
      (isLink && parts[":editor.system/topic"]?.[0] === ":login" ? window.location.href : null) ??
      (!isSignedIn && typeof stored === "string" ? stored : null);
    const query = new URL(window.location.href).searchParams;
    const token = isSignedIn ? null : query.get("login-token");
    const isOwn = /(^|;\s*)own-sign-in=1/.test(window.document.cookie);
    // Safe: only `:login/oauth` writes it.
    const leftAt = lookup(parts[":editor.system/storage"].startData, "left-at") as Session["left-at"];
    if (address || token)
      parts[":main-events"].put(
        event(":login/hand-over", {
          "continue-at": address,
          token,
          "own?": isOwn,
          ...(isOwn && { "left-at": leftAt }),
        }),
      );
    if (!isSignedIn && query.has("sign-in-failed"))
      parts[":main-events"].put(event(":login/provider-failed"));
    return null;
  },
  resume: () => null,
});

handle(
  ":login/hand-over",
  (_, { "continue-at": address, token, "own?": isOwn = false, "left-at": left }) => ({
    "apply-ops": [
      setAt([":continue-at"], address),
      setAt([":session", ":login-token"], token),
      setAt([":session", ":own-login-token?"], isOwn),
      setAt([":session", ":left-at"], left ?? null),
    ],
  }),
);

handle(":login/provider-failed", ({ text }) => ({
  "apply-ops": [setAt([":login-form", ":error"], text("errors/login-failed", "Login failed."))],
}));
