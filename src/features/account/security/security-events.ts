import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { textSetting } from "@client/core/state/accessors";
import { query, question } from "@client/core/views/queries";
import type { PromptInput } from "@client/ui/overlays/prompt";
import type { Dict } from "@model/data";
import { accountChange, doneNotice, failureNotice } from "../profile/account-changes";

export type OtherLogin = {
  readonly "session-id": string;
  readonly "inserted-at": Date;
  readonly "last-used-at": Date;
};

type OfLogin = Pick<OtherLogin, "session-id">;

declare module "@client/core/loop/events" {
  interface Events {
    ":desk.account/password-prompt": null;
    ":desk.account/set-password": null;
    ":desk.session/revoke": OfLogin;
    ":desk.session/revoked": OfLogin;
    ":desk.session/refresh": null;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":accounts/revoke-session": (params: OfLogin) => object;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    /** By their ids, beside the fetch's own keys. */
    ":desk/all-sessions": () => Dict<string, unknown> | undefined;
  }
}

const OLD = ":desk.account/old-pw";
const NEW = ":desk.account/new-pw";

query(":desk/all-sessions", () => ({
  remote: question(":desk/all-sessions"),
  path: [":desk/all-sessions"],
  "max-age": 5000,
}));

handle(":desk.account/password-prompt", ({ state, text }) => {
  const hasPassword = state["current-account"]?.["set-up?"];
  const old: PromptInput = {
    "value-key": OLD,
    type: "password",
    caption: text("account/old-password", "Old password"),
  };
  const next: PromptInput = {
    "value-key": NEW,
    type: "password",
    "new-password?": true,
    caption: text("account/new-password", "New password"),
    hint: text("account/password-hint", "minimum 8 characters"),
  };
  const prompt = event(":ui.prompt/open", {
    message: hasPassword
      ? text("account/change-password-title", "Change your password")
      : text("account/set-password-title", "Set your password"),
    inputs: hasPassword ? [old, next] : [next],
    then: event(":desk.account/set-password"),
    "closed-by": ":accounts/edit",
  });
  return { "dispatch-after": [prompt] };
});

handle(":desk.account/set-password", ({ state, text }) => {
  const passwords = { "old-password": textSetting(state, OLD), password: textSetting(state, NEW) };
  const done = doneNotice(text("account/password-saved", "Password saved"));
  // A new password ends the other logins.
  return {
    mutate: [accountChange(text, action(":accounts/edit", passwords), done, event(":desk.session/refresh"))],
  };
});

handle(":desk.session/refresh", () => ({
  subscribe: [{ route: question(":desk/all-sessions"), "force?": true }],
}));

export const revokingKey = (sessionId: string) => [":accounts/revoke-session", sessionId] as const;

handle(":desk.session/revoke", ({ text }, login) => ({
  mutate: [
    {
      action: action(":accounts/revoke-session", login),
      key: revokingKey(login["session-id"]),
      then: event(":desk.session/revoked", login),
      "error-notice": failureNotice(text),
    },
  ],
}));

handle(":desk.session/revoked", (_, { "session-id": id }) => ({
  "apply-ops": [{ p: [":desk/all-sessions"], unset: id }],
}));
