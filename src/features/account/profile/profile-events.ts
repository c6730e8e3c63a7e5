import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { textSetting } from "@client/core/state/accessors";
import { serviceFacts } from "@model/product/service-facts";
import { localMailTexts } from "../sign-in/local-mail";
import { accountChange, doneNotice } from "./account-changes";

type NewEmail = { readonly "new-email": string };
type Refused = { readonly "mutation/error"?: string | null };

declare module "@client/core/loop/events" {
  interface Events {
    ":desk.account/name-prompt": null;
    ":desk.account/edit-name": null;
    ":desk.account/email-prompt": null;
    ":desk/change-email": null;
    /** After a refusal it asks again, and says why. */
    ":desk.account/email-codes-prompt": NewEmail & Refused & { readonly "again?"?: boolean };
    ":desk.account/confirm-email-change": NewEmail;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    /** Without a file it removes the picture. */
    ":accounts/set-avatar": () => object;
    ":account/change-email": (params: NewEmail) => object;
    ":account/confirm-email-change": (
      params: NewEmail & { readonly "old-code": string; readonly "new-code": string },
    ) => object;
  }
}

const NAME = ":desk.account/new-name";
const EMAIL = ":desk.account/new-email";
const OLD_CODE = ":change-email-confirmation-token-old";
const NEW_CODE = ":change-email-confirmation-token-new";

handle(":desk.account/name-prompt", ({ state, text }) => {
  const prompt = event(":ui.prompt/open", {
    message: text("account/new-name", "New display name"),
    inputs: [
      { "value-key": NAME, placeholder: "Alex Morgan", "default-value": state["current-account"]?.name },
    ],
    then: event(":desk.account/edit-name"),
    "closed-by": ":accounts/edit",
  });
  return { "dispatch-after": [prompt] };
});

handle(":desk.account/edit-name", ({ state, text }) => ({
  mutate: [accountChange(text, action(":accounts/edit", { name: textSetting(state, NAME) }))],
}));

handle(":desk.account/email-prompt", ({ text }) => {
  const prompt = event(":ui.prompt/open", {
    message: text("account/new-email", "New email"),
    inputs: [{ "value-key": EMAIL, type: "email", placeholder: "alex@example.com" }],
    then: event(":desk/change-email"),
    "closed-by": ":account/change-email",
  });
  return { "dispatch-after": [prompt] };
});

handle(":desk/change-email", ({ state, text }) => {
  const change = { "new-email": textSetting(state, EMAIL) };
  return {
    mutate: [
      {
        action: action(":account/change-email", change),
        then: event(":desk.account/email-codes-prompt", change),
        "error-notice": {
          "default-message": text("account/email-change-failed", "Error trying to change your email address"),
          "disappear-after": 3000,
        },
      },
    ],
  };
});

handle(":desk.account/email-codes-prompt", ({ state, text }, payload) => {
  const placeholder = "crane-marble-fox-tulip";
  const info = text(
    "account/confirm-email-info",
    "We sent confirmation tokens to your old and your new email address. Enter both below.",
  );
  const isMailLocal = serviceFacts(state["extra-data"])["local-mail?"];
  const prompt = event(":ui.prompt/open", {
    message: text("account/confirm-email", "Confirm your new email address"),
    info: isMailLocal ? [info, localMailTexts(text).join(" ")] : info,
    inputs: [
      {
        "value-key": OLD_CODE,
        caption: text("account/old-code", "Confirmation code – old email"),
        placeholder,
      },
      {
        "value-key": NEW_CODE,
        caption: text("account/new-code", "Confirmation code – new email"),
        placeholder,
      },
    ],
    then: event(":desk.account/confirm-email-change", { "new-email": payload["new-email"] }),
    "closed-by": ":account/confirm-email-change",
  });
  return { "dispatch-after": [prompt] };
});

handle(":desk.account/confirm-email-change", ({ state, text }, change) => {
  const codes = { "old-code": textSetting(state, OLD_CODE), "new-code": textSetting(state, NEW_CODE) };
  const done = doneNotice(text("account/email-changed", "Email address changed"));
  return {
    mutate: [accountChange(text, action(":account/confirm-email-change", { ...change, ...codes }), done)],
  };
});
