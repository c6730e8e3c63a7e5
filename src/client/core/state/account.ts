import type { Id } from "@model/data";
import { lookup } from "@model/data";
import { component } from "../loop/components";
import { event } from "../loop/events";
import type { State } from "./state";

export type AccountId = Id<"account">;

/** The signed-in account as the service describes it. Features add the keys that they own. */
export interface Account {
  readonly id: AccountId;
  readonly name?: string;
  readonly email?: string;
  readonly "image-id"?: string | null;
  /** Missing until the writer has shown that the address is theirs. */
  readonly "confirmed-at"?: Date | null;
  readonly "set-up?"?: boolean;
  readonly "has-password?"?: boolean;
  readonly "guest?"?: boolean;
  readonly "admin?"?: boolean;
  readonly info?: AccountInfo;
  readonly settings?: AccountSettings;
}

export interface AccountInfo {
  readonly "guest?"?: boolean;
  readonly "showrunner?"?: boolean;
}

export interface AccountSettings {
  readonly onboarding?: Onboarding;
}

export interface Onboarding {
  readonly "completed?"?: boolean;
}

export const isGuest = (account: Account | null | undefined): boolean =>
  Boolean(account?.["guest?"] || account?.info?.["guest?"]);

export type WorkOwner = {
  readonly "account-id"?: string | undefined;
  readonly "account-email"?: string | undefined;
};

/**
 * Whose the work is that a browser keeps. After a backup was restored, the account may be gone; who shows again that the
 * address is theirs gets the work.
 */
export const workOwner = (account: Account | null | undefined): WorkOwner => ({
  "account-id": account?.id,
  ...(account?.["confirmed-at"] && { "account-email": account.email?.toLowerCase() }),
});

export const isOnboarded = (account: Account | null | undefined): boolean =>
  Boolean(account?.settings?.onboarding?.["completed?"]);

/**
 * Who is signed in. Ask here, and in a view the query of this name: what a visitor has set stands at the account's
 * place as well.
 */
export const signedInAccount = (state: State): Account | undefined =>
  state["current-account"]?.id ? state["current-account"] : undefined;

declare module "./state" {
  interface State {
    /** Without an id it holds only the settings of a visitor. */
    readonly "current-account"?: Account | null;
    readonly "auth-token"?: string | null;
  }
}

declare module "../loop/components" {
  interface Components {
    /** The account that was signed in when the page started. */
    readonly ":initial-account": Account | null;
  }
}

declare module "../loop/events" {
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
