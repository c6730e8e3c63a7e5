/*
 * Asks the service to mail a link for a new password and reports the outcome. One value in the
 * state holds the loading flag, an error or nothing, and each step replaces it. A refusal by the
 * service can come back as a normal reply, so the success handler looks for an error before it
 * confirms.
 */
import { refusalText } from "@client/core/errors/refusal-text";
import { event, handle } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import { setAt } from "@client/core/state/set-at";
import { getIn } from "@model/data";
import { serviceFailure } from "./login";

export type PasswordReset = { readonly error?: string; readonly "loading?"?: boolean };

declare module "@client/core/state/state" {
  interface State {
    readonly "password-reset"?: PasswordReset;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":session/password-reset": { readonly email: string };
    ":session/password-reset-done": { readonly reply?: unknown };
    ":session/password-reset-failed": null;
  }
}

/**
 * Sets the whole value instead of merging: an old error or the loading flag disappears without
 * being named.
 */
const set = (value: PasswordReset) => ({ "apply-ops": [setAt([":password-reset"], value)] });

handle(":session/password-reset", ({ state }, { email }) => {
  if (state["password-reset"]?.["loading?"]) return;
  return {
    ...set({ "loading?": true }),
    http: {
      method: ":post",
      uri: "/password-reset",
      params: { email },
      then: event(":session/password-reset-done"),
      "on-error": event(":session/password-reset-failed"),
    },
  };
});

handle(":session/password-reset-failed", ({ text }) => set({ error: serviceFailure(text) }));

handle(":session/password-reset-done", ({ text }, { reply }) => {
  const error = getIn(reply, [":error"]);
  // Only a text counts as a refusal; any other reply leads to the confirmation.
  if (typeof error === "string") return set({ error: refusalText(text, error) });
  const message = text(
    "session/password-reset-sent",
    "If we recognized this email address, we have sent you a link for resetting your password. Please check your email (including spam). If you have not received an email, please try another address.",
  );
  // The visitor returns to the login page, so the message is shown as a notification, not on the
  // page that is left.
  return {
    ...set({}),
    dispatch: [
      event(":transition", { topic: topic(":login") }),
      event(":notifications/show", { kind: ":info", message }),
    ],
  };
});
