import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { setAt } from "@client/core/state/set-at";
import { query } from "@client/core/views/queries";
import { getIn } from "@model/data";
import { accountChange, doneNotice, failureNotice } from "../profile/account-changes";

type Secrets = { readonly "qr-code"?: string; readonly "reset-token"?: string };

export type TwoFactorStep = Secrets & { readonly op: ":confirm-reset-token" | ":confirm-2fa" | ":cancel" };

declare module "@client/core/state/account" {
  interface Account {
    readonly "tfa?"?: boolean;
  }
}

declare module "@client/core/state/state" {
  interface EditState {
    readonly "two-factor"?: TwoFactorStep | null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Turns the codes on, or off when they are on. */
    ":desk/tfa!": null;
    ":desk/started-2fa": Secrets;
    /** The phrase is written down. */
    ":desk/confirm-2fa": null;
    ":desk/send-2fa-code": { readonly otp: string };
    ":desk/finish-2fa": null;
    ":desk/removed-2fa": null;
    ":desk/forget-2fa": null;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":accounts/start-2fa": () => Secrets;
    ":accounts/confirm-2fa": (params: { readonly otp: string }) => object;
    ":accounts/remove-2fa": (params: { readonly otp: string }) => object;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":two-factor/setup": () => TwoFactorStep | null | undefined;
  }
}

const path = [":edit", ":two-factor"] as const;
const START = ":accounts/start-2fa";

export const twoFactorModal = ":two-factor-setup";
export const closeTwoFactor = event(":main-modal/close", { component: twoFactorModal });

query(":two-factor/setup", () => path);

const show = (step: TwoFactorStep, ...more: readonly AppEvent[]): Effects => ({
  "apply-ops": [setAt(path, step)],
  dispatch: [event(":main-modal/open", { component: twoFactorModal, "shadow?": true }), ...more],
});

handle(":desk/tfa!", ({ state, text }) => {
  if (state["current-account"]?.["tfa?"]) return show({ op: ":cancel" });
  // A second start would replace the secret that the first answer shows.
  if (getIn(state.edit?.mutations, [START, ":pending?"])) return undefined;
  return {
    mutate: [
      { action: action(START), then: event(":desk/started-2fa", {}), "error-notice": failureNotice(text) },
    ],
  };
});

// The action's status holds a copy of the answer.
handle(":desk/started-2fa", (_, { "qr-code": picture, "reset-token": phrase }) =>
  show(
    { op: ":confirm-reset-token", "qr-code": picture, "reset-token": phrase },
    event(":mutate/clear", { key: START }),
  ),
);

handle(":desk/confirm-2fa", () => ({ "apply-ops": [setAt([...path, ":op"], ":confirm-2fa")] }));

handle(":desk/send-2fa-code", ({ state, text }, code) => {
  const request =
    state.edit?.["two-factor"]?.op === ":cancel"
      ? accountChange(text, action(":accounts/remove-2fa", code), event(":desk/removed-2fa"))
      : accountChange(text, action(":accounts/confirm-2fa", code), event(":desk/finish-2fa"));
  const message = text("errors/wrong-otp", "Wrong one-time-password");
  const warning = event(":notifications/show", { kind: ":warn", message, "disappear-after": 3000 });
  return { mutate: [{ ...request, "on-error": warning }] };
});

handle(":desk/finish-2fa", ({ text }) => ({
  dispatch: [closeTwoFactor, doneNotice(text("desk.2fa/on", "Two-factor authentication is on"))],
}));

handle(":desk/removed-2fa", ({ text }) => ({
  dispatch: [closeTwoFactor, doneNotice(text("desk.2fa/off", "Two-factor authentication is off"))],
}));

handle(":desk/forget-2fa", () => ({ "apply-ops": [setAt(path, null)] }));
