import { getIn, type Path } from "@model/data";
import { type AppEvent, event } from "../loop/events";
import { type Action, action } from "../records/mutations";
import { UNSENT_TEXTS } from "../storage/local-storage";
import type { State } from "./state";

/** One setting of the account by its path inside the settings. */
export type SettingsChange = { readonly p: Path; readonly v: unknown };

declare module "../records/mutations" {
  interface Mutations {
    ":account/update-settings": (params: { readonly changes: readonly SettingsChange[] }) => object;
  }
}

declare module "../loop/events" {
  interface Events {
    /** Keeps the account, with its new settings, for the next start. */
    ":settings/store-account-locally": { readonly then?: AppEvent };
  }
}

/** The entries of the `mutate` effect that save the changes on the service. */
export const settingsAction = (
  changes: readonly SettingsChange[],
  { then }: { readonly then?: AppEvent } = {},
): readonly { readonly action: Action; readonly then: AppEvent }[] => [
  {
    action: action(":account/update-settings", { changes }),
    then: event(":settings/store-account-locally", then ? { then } : {}),
  },
];

export const accountSettingPath = (path: Path): Path => [":current-account", ":settings", ...path];

/** Of what an account has typed into a form and not sent. It outlasts a reload and a logout. */
export const unsentTextPath = (accountId: string | undefined, path: Path): Path => [
  ":env-info",
  ":storage",
  UNSENT_TEXTS,
  accountId ?? "",
  ...path,
];

/** Of a setting that stays on this device. It outlasts a reload, but no logout. */
export const deviceSettingPath = (path: Path): Path => [":env-info", ":storage", "local", ...path];

export const accountSetting = (state: State, path: Path): unknown => getIn(state, accountSettingPath(path));
