import type { Id } from "../data";
import { lookup } from "../data";
import { component } from "./components";
import { event } from "./events";

export type AccountId = Id<"account">;

/** The signed-in account as the service describes it. Features add the keys that they own. */
export interface Account {
  readonly id: AccountId;
  readonly "admin?"?: boolean;
  readonly info?: AccountInfo;
  readonly settings?: AccountSettings;
}

export interface AccountInfo {
  readonly "guest?"?: boolean;
}

export interface AccountSettings {
  readonly onboarding?: { readonly "completed?"?: boolean };
}

declare module "./state" {
  interface State {
    readonly "current-account"?: Account | null;
    readonly "auth-token"?: string | null;
  }
}

declare module "./components" {
  interface Components {
    /** The account that was signed in when the page started. */
    readonly ":initial-account": Account | null;
  }
}

declare module "./events" {
  interface Events {
    /** Fetches the account anew; `then` follows when it is there. */
    ":desk/refresh-current-account": { readonly then?: AppEvent };
    ":initial-account/refreshed": null;
  }
}

component(":initial-account", {
  uses: [":main-events", ":editor.system/storage"],
  start(parts) {
    const account = lookup(parts[":editor.system/storage"].startData, "current-account");
    if (!account) return null;
    const refresh = event(":desk/refresh-current-account", { then: event(":initial-account/refreshed") });
    parts[":main-events"].put(refresh);
    // Safe: only this client writes the key, with the account that the service sent.
    return account as Account;
  },
});
